import { isDay } from '#shared/time/day.ts'
import { oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

// A contact's payment and language settings. A stored value that fails its check reads as absent.
import { normalizeEmail, normalizePhone, type ContactPayload, type PersonRecord } from './contacts.ts'
import { E164_RE } from './phone.ts'

export const PAYER_NAME_MAX = 80
export const PAYER_RELATIONS = ['Parent', 'Spouse or partner', 'Child', 'Guardian', 'Other'] as const
export const CHANNEL_PREF_VALUES = ['none', 'no_texts', 'no_email', 'secure_only'] as const
export type ChannelPref = (typeof CHANNEL_PREF_VALUES)[number]

export const CHANNEL_PREF_HINT: Record<ChannelPref, string | null> = {
  none: null,
  no_texts: 'This client asked for no texts.',
  no_email: 'This client asked for no email.',
  secure_only: 'This client asked for secure messages only.',
}
/** For a phone or an address that several clients share: nobody's wish is lost. */
export function joinedPref(prefs: readonly ChannelPref[]): ChannelPref {
  const [wish, ...others] = new Set(prefs.filter((pref) => pref !== 'none'))
  return others.length > 0 ? 'secure_only' : (wish ?? 'none')
}

export const BCP47_RE = /^[A-Za-z]{2,3}(-[A-Za-z0-9]{2,8}){0,3}$/
const MEMBER_ID_RE = /^[A-Za-z0-9_.:@|-]{1,128}$/

export interface Payer {
  name: string
  relation: (typeof PAYER_RELATIONS)[number]
  phone?: string | undefined
  email?: string | undefined
}

export interface LanguageAccess {
  preferred_language: string | null
  needs_communication_aids: boolean
  /** The calendar day on which the client asked to stop language notices. */
  notices_opt_out_at: string | null
  notices_opt_out_by_sub: string | null
}

export interface LanguageChoice {
  preferredLanguage: string | null
  needsCommunicationAids: boolean
}

export interface ContactPaymentsContext {
  /** Whether the language-access duties of Section 1557 apply; null when that couldn't be read. */
  needs1557: boolean | null
  missedVisitPolicyOn: boolean
}

export type ContactPaymentsCode =
  | 'INVALID'
  | 'NOT_FOUND'
  | 'NOT_ALLOWED'
  | 'OFFLINE'
  | 'RATE_LIMITED'
  | 'UNAVAILABLE'
  | 'FAILED'
  /** The contact may have been saved. */
  | 'UNKNOWN'
  /** The service enforces it for some of the client's numbers and addresses only. */
  | 'PARTLY'

/** Set while the service may not know the client's preferences for newly added numbers and addresses. */
export interface HandedOver {
  handover_failed?: true
}

export type ContactPaymentsResult =
  | ({ ok: true; contact: PersonRecord } & HandedOver)
  | { error: { code: ContactPaymentsCode } }

export function tidyPayer(raw: unknown): Payer | null {
  const record = recordOf(raw)
  const name = textOf(record.name).trim().replaceAll(/\s+/g, ' ')
  const relation = oneOf(PAYER_RELATIONS, record.relation)
  if (!name || name.length > PAYER_NAME_MAX || !relation) return null
  const phone = normalizePhone(textOf(record.phone))
  const email = normalizeEmail(textOf(record.email))
  if (record.phone && !E164_RE.test(phone ?? '')) return null
  if ((record.email && !email) || (!phone && !email)) return null
  return { name, relation, ...(phone && { phone }), ...(email && { email }) }
}

function isStamped(raw: unknown): boolean {
  const { set_by_sub, set_at } = recordOf(raw)
  const at = textOf(set_at)
  return MEMBER_ID_RE.test(textOf(set_by_sub)) && at.length <= 40 && !Number.isNaN(Date.parse(at))
}

export const channelPrefValueOf = ({ channel_pref: stored }: Pick<ContactPayload, 'channel_pref'>): ChannelPref =>
  (isStamped(stored) && oneOf(CHANNEL_PREF_VALUES, recordOf(stored).value)) || 'none'

export const feesOffOf = (contact: ContactPayload): boolean => isStamped(contact.missed_visit_fees_off)

export function languageAccessOf(contact: Pick<ContactPayload, 'language_access'>): LanguageAccess | null {
  const {
    preferred_language: language = null,
    needs_communication_aids,
    notices_opt_out_at: day = null,
    notices_opt_out_by_sub: by = null,
  } = recordOf(contact.language_access)
  const soundLanguage = language === null || BCP47_RE.test(textOf(language))
  const soundOptOut = (day === null && by === null) || (isDay(textOf(day)) && MEMBER_ID_RE.test(textOf(by)))
  if (typeof needs_communication_aids !== 'boolean' || !soundLanguage || !soundOptOut) return null
  return {
    preferred_language: textOrNull(language),
    needs_communication_aids,
    notices_opt_out_at: textOrNull(day),
    notices_opt_out_by_sub: textOrNull(by),
  }
}
