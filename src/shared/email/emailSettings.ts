// The practice's e-mail settings, its terms, and the set-up of its first address.

/** What may stand before the "@" of an address that the practice chooses. */
export const LOCAL_PART_RE = /^(?=.{3,32}$)[a-z0-9]+(?:[.-][a-z0-9]+)*$/

export const EMAIL_STATUSES = ['not_set_up', 'ready', 'needs_attention', 'paused_by_kivo'] as const
export const EMAIL_DOMAIN_SETTINGS = ['ownership', 'sending', 'signing', 'dmarc'] as const

export type EmailDomainSetting = (typeof EMAIL_DOMAIN_SETTINGS)[number]

export interface EmailDomainSummary {
  id: string
  name: string
  status: 'connected' | 'needs_attention' | 'verifying' | 'checking'
  /** How many of the domain's settings were found; null unless `total` is known too. */
  found: number | null
  total: number | null
  /** The one setting that is missing. */
  missing: EmailDomainSetting | null
  checked_at: string | null
}

export interface EmailSettings {
  status: (typeof EMAIL_STATUSES)[number]
  /** The address on the shared sending domain. */
  address: string | null
  /** The name clients see. */
  from_name: string | null
  team_regular_allowed: boolean
  sending_paused: boolean
  trust_limits: { emails_per_day: number } | null
  domain: EmailDomainSummary | null
  suggested_local_part: string | null
  /** Whether the practice agreed to the current terms; null when the service doesn't tell. */
  terms_current: boolean | null
}

/** Nothing goes out until Kivo's team has cleared it. */
export const isEmailPaused = ({ status, sending_paused }: Pick<EmailSettings, 'status' | 'sending_paused'>): boolean =>
  status === 'paused_by_kivo' || (sending_paused && status !== 'not_set_up')

export interface EmailUsage {
  period_start: string
  period_end: string
  sent: number
  didnt_arrive: number | null
  marked_spam: number | null
}

/** "off": the practice isn't offered e-mail. */
export type EmailSettingsAnswer =
  | { state: 'ok'; access: 'full' | 'read_only'; settings: EmailSettings }
  | { state: 'off' }
  | { state: 'offline' }
  | { state: 'error'; code: string }

export type EmailUsageAnswer =
  | { state: 'ok'; usage: EmailUsage }
  | { state: 'off' }
  | { state: 'forbidden' }
  | { state: 'offline' }
  | { state: 'error'; code: string }

export interface EmailTermsVersions {
  terms_version: string
  aup_version: string
}

export interface EmailTerms extends EmailTermsVersions {
  terms_url: string
  aup_url: string
  accepted: boolean
}

/** The service's own codes. */
export const SETUP_CODES = [
  'EMAIL_TERMS_REQUIRED',
  'EMAIL_TERMS_OUTDATED',
  'LOCAL_PART_TAKEN',
  'LOCAL_PART_INVALID',
  'LOCAL_PART_RESERVED',
  'LOCAL_PART_HELD',
  'NAME_INVALID',
  'NAME_NEEDS_ATTESTATION',
  'NAME_REFUSED',
  'PART2_NAME_NOT_NEUTRAL',
  'EMAIL_ALREADY_SET_UP',
  'PRACTICE_NOT_READY',
  'PRACTICE_CHECK_UNAVAILABLE',
  'FRESH_SIGN_IN_REQUIRED',
  'RATE_LIMITED',
] as const

/** "unknown": the address may exist now; the same request key finds out. */
export type EmailSetupCode =
  | (typeof SETUP_CODES)[number]
  | 'signed_out'
  | 'off'
  | 'forbidden'
  | 'failed'
  | 'offline'
  | 'malformed'
  | 'unknown'

export interface EmailSetupFailure {
  ok: false
  code: EmailSetupCode
}

export type EmailTermsAnswer = { ok: true; terms: EmailTerms } | EmailSetupFailure

export interface EmailSetupInput {
  local_part: string
  display_name: string
  /** The same for every attempt of one run of the wizard, so that a repeated request makes no second address. */
  request_key: string
}

export interface EmailSetupDone {
  address: string | null
  /** The service checks the name before clients see it. */
  name_held: boolean
  created: boolean
}

export type EmailSetupAnswer = ({ ok: true } & EmailSetupDone) | EmailSetupFailure
