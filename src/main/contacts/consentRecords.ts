import { normalizePhone, type ContactPayload } from '#shared/clients/contacts.ts'
import {
  asConsentRecord,
  CLOCK_SLACK_MS,
  consentRecordOn,
  coversPayments,
  isWordingId,
  type TextingConsentRecord,
  wordingCoversPayments,
} from '#shared/lines/textingConsent.ts'
import { isRecordObject, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** Keys that would reach an object's prototype. */
export const NEVER_CARRIED = ['__proto__', 'constructor', 'prototype']

type ConsentRefusal = 'bad_number' | 'no_script' | 'script_not_payments' | 'no_member' | 'bad_date' | 'future_date'

class ConsentRecordError extends Error {
  override readonly name = 'ConsentRecordError'
  readonly code: ConsentRefusal

  constructor(code: ConsentRefusal) {
    super(code)
    this.code = code
  }
}

/** A date means local noon, but never a time in the future. */
export function attestDate(raw: string, now: number): string {
  const isDay = /^\d{4}-\d{2}-\d{2}$/.test(raw)
  const at = isDay ? Date.parse(`${raw}T12:00:00`) : Date.parse(raw)
  // Date rolls 30 February over into March.
  if (Number.isNaN(at) || (isDay && new Date(at).getDate() !== Number(raw.slice(8))))
    throw new ConsentRecordError('bad_date')
  const isFuture = isDay ? Date.parse(`${raw}T00:00:00`) > now : at > now + CLOCK_SLACK_MS
  if (isFuture) throw new ConsentRecordError('future_date')
  return new Date(Math.min(at, now)).toISOString()
}

export interface VerbalConsent {
  number: string
  scriptVersion: string
  /** The member affirms it. */
  scriptCoversPayments: boolean
  date: string
  /** Who read the script to the client. */
  sub: string | null
}

export function verbalConsentRecord(
  { number, scriptVersion, scriptCoversPayments, date, sub }: VerbalConsent,
  now = Date.now(),
): TextingConsentRecord {
  const phone = normalizePhone(number)
  if (!phone) throw new ConsentRecordError('bad_number')
  if (!isWordingId(scriptVersion)) throw new ConsentRecordError('no_script')
  if (scriptCoversPayments !== true || !wordingCoversPayments(scriptVersion))
    throw new ConsentRecordError('script_not_payments')
  if (!sub) throw new ConsentRecordError('no_member')
  return {
    v: 1,
    number: phone,
    kind: 'staff_attested_verbal',
    wording_version: scriptVersion,
    date: attestDate(date, now),
    source: 'verbal',
    attested_by_sub: sub,
    script_version: scriptVersion,
  }
}

/** A client answered "yes" to the practice's question; `meta` is what the service noted about the reply. */
export function yesReplyConsentRecord(number: string, meta: unknown, envelopeId: string): TextingConsentRecord | null {
  const phone = normalizePhone(number)
  const { wording_version, recorded_at, ask_id } = recordOf(meta)
  const date = Date.parse(textOf(recorded_at))
  if (!phone || !envelopeId || !isWordingId(wording_version) || !textOrNull(ask_id) || Number.isNaN(date)) return null
  return {
    v: 1,
    number: phone,
    kind: 'recorded_consent',
    wording_version,
    date: new Date(date).toISOString(),
    source: 'yes_reply',
    source_ref: envelopeId,
  }
}

function recordsByNumber(kept: unknown): Record<string, unknown> {
  if (isRecordObject(kept))
    return Object.fromEntries(Object.entries(kept).filter(([key]) => !NEVER_CARRIED.includes(key)))
  const records = listOf(kept).flatMap((entry) => asConsentRecord(entry) ?? [])
  return Object.fromEntries(records.map((record) => [record.number, record]))
}

/** Consent given by the client is never replaced by a weaker kind. */
function staysAs(known: TextingConsentRecord, given: TextingConsentRecord): boolean {
  if (known.source === given.source && known.source_ref && known.source_ref === given.source_ref) return true
  if (!coversPayments(known)) return false
  if (given.kind === 'staff_attested_verbal') return true
  return known.kind === 'recorded_consent' && !wordingCoversPayments(given.wording_version)
}

/** The contact with the consent noted for its number; null when nothing changes. */
export function withTextingConsent<P extends ContactPayload>(contact: P, given: TextingConsentRecord): P | null {
  if (!contact.phones.some((phone) => normalizePhone(phone) === given.number)) return null
  const known = consentRecordOn(contact, given.number)
  if (known && staysAs(known, given)) return null
  return { ...contact, texting_consent: { ...recordsByNumber(contact.texting_consent), [given.number]: given } }
}

/** The consents of two contacts that become one. Where both have one for a number, the stronger stays. */
export function joinedConsents(kept: unknown, dropped: unknown): unknown {
  if (!kept || !dropped) return kept || dropped
  const [own, others] = [recordsByNumber(kept), recordsByNumber(dropped)]
  const stronger = Object.entries(others).filter(([number, raw]) => {
    const [known, given] = [asConsentRecord(raw), asConsentRecord(own[number])]
    return !given || (known && staysAs(known, given))
  })
  return { ...own, ...Object.fromEntries(stronger) }
}
