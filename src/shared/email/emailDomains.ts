// A practice's own sending domain: the DNS records it needs and what connecting it can answer.

import { DOMAIN_LABEL } from '#shared/values/links.ts'

export const DNS_PURPOSES = ['claim', 'ownership', 'dkim', 'spf', 'return_path_spf', 'dmarc'] as const
export const DNS_STATES = ['found', 'looking', 'not_yet', 'wrong_value'] as const
export const DNS_MISTAKES = [
  'doubled_domain',
  'missing_underscore',
  'extra_underscore',
  'two_spf',
  'dkim_mismatch',
  'two_dmarc',
  'telnyx_default_rua',
  'spf_plus_all',
  'spf_too_many_lookups',
  'spf_missing_include',
  'other_value',
  'dns_unreachable',
  'oversized_record',
] as const

export type DnsPurpose = (typeof DNS_PURPOSES)[number]
export type DnsMistake = (typeof DNS_MISTAKES)[number]

export const DOMAIN_STATUSES = [
  'claimed',
  'unavailable',
  'bound',
  'verifying',
  'connected',
  'needs_attention',
  'disconnecting',
] as const

export const CONNECT_TEMPLATES = ['sending', 'dmarc'] as const
export type ConnectTemplate = (typeof CONNECT_TEMPLATES)[number]

export const CONNECT_STATES = ['waiting', 'returned', 'expired'] as const

/** A domain name in lower case, of two or more labels. */
export const DOMAIN = new RegExp(`^(?=.{4,253}$)(?:${DOMAIN_LABEL}\\.)+${DOMAIN_LABEL}$`)

/** An IPv4 address is written like a domain name, too. */
export const isDomainName = (host: string): boolean => DOMAIN.test(host) && !/^\d+(?:\.\d+){3}$/.test(host)

export const DOMAIN_ID_PATTERN = /^d_[0-9a-f]{40}$/

/** Lengths of the note and the address that the steps are sent with. */
export const STEPS_NOTE_MAX = 280
export const STEPS_ADDRESS_MAX = 254

export interface DomainRecord {
  purpose: DnsPurpose
  type: 'TXT'
  name: string
  /** Null while the service is still preparing it. */
  value: string | null
  state: (typeof DNS_STATES)[number]
  required: boolean
  mistake: DnsMistake | null
  /** The domain already has records at this name. */
  existing: boolean
}

export interface DomainCheck {
  domain_id: string
  domain: string
  status: (typeof DOMAIN_STATUSES)[number]
  ready: boolean
  /** The company that runs the domain's DNS. */
  host: { key: string; name: string | null }
  connect_automatically: boolean
  /** Of the required records. */
  found: number
  required: number
  /** The last sign-in at the DNS host. */
  attempt: { template: ConnectTemplate; state: (typeof CONNECT_STATES)[number]; host_error: boolean } | null
  records: DomainRecord[]
}

/** The service's own codes. */
export const DOMAINS_CODES = [
  'DOMAIN_REFUSED',
  'DOMAIN_UNAVAILABLE',
  'DOMAIN_ALREADY_CONNECTED',
  'DOMAIN_CONNECT_NOT_OFFERED',
  'DOMAIN_CONNECT_UNAVAILABLE',
  'DOMAIN_RECORDS_NOT_READY',
  'DMARC_EXISTS',
  'PRACTICE_NOT_READY',
  'PRACTICE_CHECK_UNAVAILABLE',
  'FRESH_SIGN_IN_REQUIRED',
  'RATE_LIMITED',
  'EMAIL_FORBIDDEN',
] as const

export const STEPS_SERVER_CODES = [
  'INVALID_ADDRESS',
  'RECIPIENT_REFUSED',
  'DOMAIN_ALREADY_CONNECTED',
  'PRACTICE_NAME_UNVERIFIED',
  'PRACTICE_HELD',
  'STEPS_UNAVAILABLE',
  'STEPS_SEND_FAILED',
  'RATE_LIMITED',
] as const

type SharedCode = 'signed_out' | 'not_found' | 'forbidden' | 'offline' | 'failed'
export type NoteCode = 'note_too_long' | 'note_link' | 'note_html'
export type DomainsCode = (typeof DOMAINS_CODES)[number] | SharedCode | 'malformed' | 'blocked' | 'no_url'
/** "unknown": the e-mail may have gone out. */
export type StepsCode = (typeof STEPS_SERVER_CODES)[number] | SharedCode | NoteCode | 'unknown'

export interface Failed<Code> {
  ok: false
  code: Code
  /** In whole seconds. */
  retry_after?: number
}

export type DomainsFailure = Failed<DomainsCode>

export type ClaimAnswer = { ok: true; domain_id: string; domain: string } | DomainsFailure
export type CheckAnswer = { ok: true; check: DomainCheck } | DomainsFailure

/** The link itself never reaches the screens. */
export interface ConnectUrlView {
  template: ConnectTemplate
  expires_at: string
  /** Kivo can also add a first DMARC record. */
  dmarc_starter_available: boolean
}

export type ConnectUrlAnswer = ({ ok: true } & ConnectUrlView) | DomainsFailure
export type OpenConnectAnswer = { ok: true } | DomainsFailure
export type SendStepsAnswer = { ok: true; expires_at: string } | Failed<StepsCode>

export interface ConnectInput {
  domain_id: string
  template: ConnectTemplate
}

export interface SendStepsInput {
  domain_id: string
  to: string
  note: string | null
}

export const TEST_TEXT = {
  noTemplate: 'Add a regular template in Settings › Email › Templates, then send yourself a test.',
  offline: 'You’re offline. Send the test when you’re back online.',
  failed: 'The test didn’t send. Try again in a minute.',
}
