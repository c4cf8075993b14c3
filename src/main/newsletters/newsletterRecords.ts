// Shapes what the service sends about newsletters.
import type { EmailBlockSpec } from '#shared/email/email.ts'
import { IMPORTED_VALUE_MAX } from '#shared/newsletters/designImports.ts'
import {
  AVAILABILITY_REASONS,
  NEWSLETTER_STATUSES,
  NOTE_IDS,
  NOTE_WORDING,
  TEMPLATE_ORIGINS,
  WORD_SETS,
  type DraftInput,
  type FooterView,
  type NewsletterDesign,
  type NewsletterDraft,
  type NewsletterList,
  type NewsletterPreview,
  type NewsletterState,
  type NewsletterSummary,
  type NewsletterTemplate,
  type NotesAnswer,
} from '#shared/newsletters/newsletters.ts'
import {
  countOf,
  isRecordId,
  isRecordObject,
  listOf,
  nonBlankOrNull,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

export const NEWSLETTERS_OFF: NewsletterState = { enabled: false }

/** A version that can be sent with the next save. */
export const versionIn = (value: unknown): number | null =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 ? value : null

/**
 * Reads two kinds of answer: one that carries a newsletters array, even an empty one, and one that
 * only says available: true. With neither, newsletters count as off.
 */
export function toNewsletterState(data: unknown): NewsletterState {
  const { newsletters, available } = recordOf(data)
  return { enabled: Array.isArray(newsletters) || available === true }
}

/**
 * Only a bad id or an unknown status makes this null, which lets toNewsletterList drop the row.
 * Other fields fall back instead. The version is raised to at least 1, because the channels in
 * newslettersIpc refuse anything lower: a row with version 0 comes out as 1.
 */
export function toNewsletterSummary(value: unknown): NewsletterSummary | null {
  const row = recordOf(value)
  const status = oneOf(NEWSLETTER_STATUSES, row.status)
  if (!isRecordId(row.id) || !status) return null
  const { sent, delivered, didnt_arrive, unsubscribed, replies } = recordOf(row.results)
  return {
    id: row.id,
    name: textOf(row.name),
    subject: textOf(row.subject),
    status,
    held_reason: textOrNull(row.held_reason),
    list_count: countOf(row.list_count),
    send_at: textOrNull(row.send_at),
    sent_at: textOrNull(row.sent_at),
    updated_at: textOrNull(row.updated_at),
    version: Math.max(1, countOf(row.version)),
    results: {
      sent: countOf(sent),
      delivered: countOf(delivered),
      didnt_arrive: countOf(didnt_arrive),
      unsubscribed: countOf(unsubscribed),
      replies: countOf(replies),
    },
  }
}

export function toNewsletterList(data: unknown, timeZone: string): NewsletterList {
  if (!toNewsletterState(data).enabled) return { enabled: false }
  const { newsletters, availability } = recordOf(data)
  const { available, reasons: given } = recordOf(availability)
  const reasons = listOf(given).flatMap((reason) => oneOf(AVAILABILITY_REASONS, reason) ?? [])
  // A known reason outweighs the service's own flag: available: true together with trust_level
  // comes out as not available.
  return {
    enabled: true,
    newsletters: listOf(newsletters).flatMap((row) => toNewsletterSummary(row) ?? []),
    availability: { available: available === true && reasons.length === 0, reasons },
    timeZone,
  }
}

export function toDesigns(rows: unknown): NewsletterDesign[] {
  return listOf(rows).flatMap((value) => {
    const row = recordOf(value)
    const { design_id } = row
    const name = textOrNull(row.name)
    const word_set = oneOf(WORD_SETS, row.word_set)
    const thumbnail_html = textOrNull(row.thumbnail_html)
    // A row lacking one of these four is left out. An empty name or thumbnail counts as lacking.
    if (!isRecordId(design_id) || !name || !word_set || !thumbnail_html) return []
    // Without an object this is false, and spreading false adds nothing, so the spec key is absent
    // rather than undefined. The cast checks nothing inside the object.
    const spec = isRecordObject(row.spec) && { spec: row.spec as EmailBlockSpec }
    return { design_id, name, offer: row.offer === true, word_set, thumbnail_html, ...spec }
  })
}

/**
 * Null makes templates skip the row, and makes templateAnswer treat a write as refused. The spec
 * is passed on unchecked, as null when there is none.
 */
export function toTemplate(value: unknown): NewsletterTemplate | null {
  const row = recordOf(value)
  const name = textOrNull(row.name)
  const origin = oneOf(TEMPLATE_ORIGINS, row.origin)
  if (!isRecordId(row.id) || !name || !origin) return null
  return {
    id: row.id,
    name,
    origin,
    spec: row.spec ?? null,
    version: Math.max(1, countOf(row.version)),
    updated_at: textOrNull(row.updated_at),
  }
}

/**
 * Turns "kivo_design:spring-1" into "spring-1". An origin with another prefix, or with an id over
 * 128 characters, gives null.
 */
const designIdFromOrigin = (origin: unknown): string | null =>
  /^kivo_design:([A-Za-z0-9_-]{1,128})$/.exec(textOf(origin))?.[1] ?? null

/**
 * newslettersIpc checks incoming keys with the same pattern, so a change here affects both what is
 * read and what may be saved.
 */
export const VALUE_KEY = /^[a-z0-9_-]{1,64}$/

/**
 * Drops odd keys and values that aren't text, and cuts long ones to the limit that newslettersIpc
 * enforces, so a value read here isn't refused for its length when it is saved again. The double
 * brackets are needed because flatMap removes one level and fromEntries needs the pair.
 */
export function importedValues(value: unknown): Record<string, string> {
  return Object.fromEntries(
    Object.entries(recordOf(value)).flatMap(([key, words]) =>
      VALUE_KEY.test(key) && typeof words === 'string' ? [[key, words.slice(0, IMPORTED_VALUE_MAX)]] : [],
    ),
  )
}

/**
 * Only a bad id gives null; an unreadable version becomes 1 and an unreadable status "draft". At
 * most one of spec and importedContent is filled, depending on the content type. An imported draft
 * without a usable template id keeps imported true with importedContent null.
 */
export function toNewsletterDraft(value: unknown): NewsletterDraft | null {
  const row = recordOf(value)
  if (!isRecordId(row.id)) return null
  const { type, spec, template_id, values } = recordOf(row.content)
  const imported = type === 'imported'
  return {
    id: row.id,
    name: textOf(row.name),
    subject: textOf(row.subject),
    status: typeof row.status === 'string' ? row.status : 'draft',
    version: versionIn(row.version) ?? 1,
    spec: type === 'blocks' && isRecordObject(spec) ? (spec as EmailBlockSpec) : null,
    imported,
    importedContent:
      imported && isRecordId(template_id) ? { templateId: template_id, values: importedValues(values) } : null,
    designId: designIdFromOrigin(row.origin),
  }
}

/**
 * Null leaves the preview without a footer but doesn't spoil it. Links after the fourth are
 * dropped.
 */
function toFooterView(value: unknown): FooterView | null {
  const { practice_name, postal_address, reason_line, links } = recordOf(value)
  if (typeof practice_name !== 'string' || typeof reason_line !== 'string') return null
  return {
    practiceName: practice_name,
    postalAddress: nonBlankOrNull(postal_address),
    reasonLine: reason_line,
    links: textsIn(links).slice(0, 4),
  }
}

/**
 * Empty html or text is accepted; anything that isn't a string gives null, and preview then
 * throws.
 */
export function toNewsletterPreview(value: unknown): NewsletterPreview | null {
  const { html, text, missing_fields, footer } = recordOf(value)
  if (typeof html !== 'string' || typeof text !== 'string') return null
  return { html, text, missingFields: textsIn(missing_fields), footer: toFooterView(footer) }
}

export function toNewsletterNotes(data: unknown): NotesAnswer {
  const { notes } = recordOf(data)
  if (!Array.isArray(notes)) return { ok: false }
  const rows = notes
    .map(recordOf)
    .filter(({ applies, due }) => typeof applies === 'boolean' && typeof due === 'boolean')
  return {
    ok: true,
    notes: NOTE_IDS.flatMap((id) => {
      // Going through NOTE_IDS sets the order and drops unknown ids. If an id comes twice, the
      // first row with readable flags decides.
      const row = rows.find((one) => one.id === id)
      if (!row) return []
      const applies = row.applies === true
      return { id, ...NOTE_WORDING[id], applies, due: applies && row.due === true }
    }),
  }
}

/** The request body of a new newsletter. */
export function draftBody({ name, source, listIds = [] }: DraftInput) {
  // The Set keeps the first of each id in order, so a, b, a is sent as a, b. With no lists the
  // list_ids key is left out altogether.
  return { name, source, ...(listIds.length > 0 && { list_ids: [...new Set(listIds)] }) }
}
