// Anybody can send a submission, so nothing here trusts its shape, depth or keys.
import { isRecordObject, listOf, numberOrNull, recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

/** Real answers nest five levels at most. Far deeper ones would overflow the stack of whatever reads them. */
const MAX_DEPTH = 32

export type Fields = Record<string, unknown>
export type LabelMap = Record<string, string>
export type OptionMap = Record<string, LabelMap>

export interface SubmissionPayload {
  fields: Fields
  form_id?: unknown
  submitted_at?: unknown
}

/**
 * A decoded payload together with the words needed to show it: field labels, and per field the
 * labels of its option values.
 */
export interface StoredSubmission {
  payload: SubmissionPayload
  labels: LabelMap
  /** Absent until they are known: an older envelope came without them. */
  options?: OptionMap | undefined
}

export interface InboxEnvelope {
  envelope_id: string
  ciphertext_b64: string
  key_version: number | null
  created_at: number | null
  meta: unknown
}

export const trimmed = (value: unknown): string => textOf(value).trim()

/** A field may be named "constructor". */
export const own = <Value>(map: Record<string, Value> | undefined, key: string): Value | undefined =>
  map && Object.hasOwn(map, key) ? map[key] : undefined

/**
 * The outermost object is checked with 32 left and each level inside it with one less, so 32
 * nested objects or arrays pass and a 33rd fails, even an empty one. Plain values cost nothing.
 * The recursion stops at the limit, so the check itself can't overflow on deep input.
 */
const fitsDepth = (value: unknown, left = MAX_DEPTH): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (left > 0 && Object.values(value).every((inner) => fitsDepth(inner, left - 1)))

/**
 * Vouches for the record in `fields` and for the depth alone. `form_id` and `submitted_at` stay
 * unknown, so readers must check them before use.
 */
export const isSubmissionPayload = (payload: unknown): payload is SubmissionPayload =>
  isRecordObject(recordOf(payload).fields) && fitsDepth(payload)

/** Null for what is no submission; the inbox also carries other envelopes. */
export function envelopeFromApi(value: unknown): InboxEnvelope | null {
  const { envelope_id: id, ciphertext_b64, key_version, content_type, created_at, meta } = recordOf(value)
  const envelope_id = textOrNull(id)
  if (!envelope_id || typeof ciphertext_b64 !== 'string') return null
  // An envelope without a content type passes; one that states a type must begin with "inquiry".
  if (content_type && !textOf(content_type).startsWith('inquiry')) return null
  // Meta that is nested too deep becomes null and doesn't cost the envelope, whose content can
  // still be opened.
  return {
    envelope_id,
    ciphertext_b64,
    key_version: numberOrNull(key_version),
    created_at: timeOrNull(created_at),
    meta: meta && fitsDepth(meta) ? meta : null,
  }
}

/**
 * Labels that are blank after trimming drop out, so a lookup finds nothing instead of an empty
 * text: { a: ' Name ', b: ' ' } gives { a: 'Name' }.
 */
const normalizeLabels = (value: unknown): LabelMap =>
  Object.fromEntries(
    Object.entries(recordOf(value))
      .map(([id, label]) => [id, trimmed(label)] as const)
      .filter(([, label]) => label),
  )

const normalizeOptions = (value: unknown): OptionMap =>
  Object.fromEntries(Object.entries(recordOf(value)).map(([id, labels]) => [id, normalizeLabels(labels)]))

export interface FormWords {
  labels: LabelMap
  options: OptionMap
}

/**
 * Elements without a string id are skipped, as are options without a string value. When an id or
 * value occurs twice, the later label wins. An element { id: 'q', label: 'Pet', options: [{ value:
 * 'c', label: 'Cat' }] } gives labels { q: 'Pet' } and options { q: { c: 'Cat' } }.
 */
export function wordsFromSpec(spec: unknown): FormWords {
  const labelsOf = (options: unknown) =>
    Object.fromEntries(
      listOf(options)
        .map(recordOf)
        .flatMap(({ value, label }) => (typeof value === 'string' ? [[value, label]] : [])),
    )
  const elements = listOf(recordOf(spec).elements)
    .map(recordOf)
    .flatMap(({ id, label, options }) => (typeof id === 'string' ? { id, label, options } : []))
  return {
    labels: normalizeLabels(Object.fromEntries(elements.map(({ id, label }) => [id, label]))),
    options: normalizeOptions(
      Object.fromEntries(
        elements.flatMap(({ id, options }) => (Array.isArray(options) ? [[id, labelsOf(options)]] : [])),
      ),
    ),
  }
}

/**
 * The snapshot goes before the outer meta, and a blank text counts as missing: a snapshot title of
 * ' ' falls back to `form_title`, then to null. `options` stays undefined without `field_options`,
 * which keeps "not known" apart from an empty map.
 */
export function metaInfo(value: unknown) {
  const meta = recordOf(value)
  const snapshot = recordOf(meta.form_snapshot)
  const text = (first: unknown, fallback?: unknown) => trimmed(first) || trimmed(fallback) || null
  return {
    submissionId: text(meta.submission_id),
    formId: text(snapshot.form_id, meta.form_id),
    formTitle: text(snapshot.title, meta.form_title),
    formMode: text(snapshot.mode, meta.form_mode),
    labels: normalizeLabels(snapshot.field_labels),
    options: snapshot.field_options ? normalizeOptions(snapshot.field_options) : undefined,
    packetId: text(meta.bundle_id),
    packetSessionId: text(meta.bundle_session_id),
    packetIndex: numberOrNull(meta.bundle_item_index),
    packetTotal: numberOrNull(meta.bundle_items_total),
    packetTitle: text(meta.bundle_title),
  }
}
