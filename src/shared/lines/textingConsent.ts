import { normalizePhone, type ContactPayload } from '#shared/clients/contacts.ts'
import { isRecordObject, listOf, oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

export const TEXTING_CONSENT_KINDS = ['recorded_consent', 'staff_attested_verbal'] as const
export const TEXTING_CONSENT_SOURCES = ['opt_in_page', 'consent_form', 'yes_reply', 'verbal'] as const

/** A client's consent to be texted at one number. */
export interface TextingConsentRecord {
  v: 1
  number: string
  kind: (typeof TEXTING_CONSENT_KINDS)[number]
  wording_version: string
  date: string
  source: (typeof TEXTING_CONSENT_SOURCES)[number]
  /** For a reply: the item that carried it. */
  source_ref?: string
  /** Who heard the client agree, and what they read to them. */
  attested_by_sub?: string
  script_version?: string
}

/** What clients have agreed to so far. The first wording says nothing of payments. */
const CONSENT_WORDING_VERSIONS = [
  { id: 'consent_text_v1', kind: 'consent_text', covers_payments: false },
  { id: 'consent_text_v2', kind: 'consent_text', covers_payments: true },
  { id: 'ask_text_v1', kind: 'ask_text', covers_payments: true },
  { id: 'verbal_script_v1', kind: 'verbal_script', covers_payments: true },
] as const

/** How far a computer's clock may be ahead of another's. */
export const CLOCK_SLACK_MS = 5 * 60_000

export const isWordingId = (id: unknown): id is string => typeof id === 'string' && /^[a-z0-9_]{1,40}$/.test(id)

const wordingOf = (id: unknown) => CONSENT_WORDING_VERSIONS.find((wording) => wording.id === id)

/** A wording that this version doesn't know is a newer one, and those cover payments. */
export const wordingCoversPayments = (id: unknown): boolean =>
  isWordingId(id) && (wordingOf(id)?.covers_payments ?? true)

export function asConsentRecord(raw: unknown): TextingConsentRecord | null {
  const record = recordOf(raw)
  const number = textOrNull(record.number)
  const kind = oneOf(TEXTING_CONSENT_KINDS, record.kind)
  const source = oneOf(TEXTING_CONSENT_SOURCES, record.source)
  const wording_version = textOrNull(record.wording_version)
  const date = textOrNull(record.date)
  if (record.v !== 1 || !number || normalizePhone(number) !== number) return null
  if (!kind || !source || !wording_version || !date || Number.isNaN(Date.parse(date))) return null
  const more = (['source_ref', 'attested_by_sub', 'script_version'] as const).flatMap((key) => {
    const text = textOrNull(record[key])
    return text ? [[key, text]] : []
  })
  return { v: 1, number, kind, wording_version, date, source, ...Object.fromEntries(more) }
}

type WithConsent = Pick<ContactPayload, 'texting_consent'>

export function consentRecordOn(
  { texting_consent: kept }: WithConsent,
  number: string | null,
): TextingConsentRecord | null {
  const wanted = normalizePhone(number)
  const records = isRecordObject(kept) ? Object.values(kept) : listOf(kept)
  return (wanted && records.map(asConsentRecord).find((record) => record?.number === wanted)) || null
}

/** Whether the client agreed to texts about payments, in a way that holds. */
export function coversPayments(record: TextingConsentRecord): boolean {
  const { kind, source, wording_version, attested_by_sub, script_version } = record
  if (!wordingCoversPayments(wording_version)) return false
  if (kind === 'recorded_consent') return source !== 'verbal'
  const isScript = (wordingOf(script_version)?.kind ?? 'verbal_script') === 'verbal_script'
  return source === 'verbal' && !!attested_by_sub && isScript && wordingCoversPayments(script_version)
}

/** The consent that payment texts to a number may rely on. */
export function consentBasisFor(
  contact: WithConsent,
  number: string | null,
  now = Date.now(),
): TextingConsentRecord | null {
  const record = consentRecordOn(contact, number)
  return record && Date.parse(record.date) <= now + CLOCK_SLACK_MS && coversPayments(record) ? record : null
}

export type TextingConsentState =
  | { kind: 'recorded' | 'attested' | 'older_wording'; record: TextingConsentRecord }
  | { kind: 'texted_first' | 'none' }

export function textingConsentState(
  contact: WithConsent,
  number: string,
  textedFirst: boolean,
  now = Date.now(),
): TextingConsentState {
  const basis = consentBasisFor(contact, number, now)
  if (basis) return { kind: basis.kind === 'staff_attested_verbal' ? 'attested' : 'recorded', record: basis }
  const record = consentRecordOn(contact, number)
  if (record) return { kind: 'older_wording', record }
  return { kind: textedFirst ? 'texted_first' : 'none' }
}
