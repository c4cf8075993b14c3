/*
 * Turns refusals from the payments service into the failure codes and details that the app works
 * with. mapApiError looks the given code up in a table whose entries also read the details, and
 * falls back on status and path if the code isn't there. Each detail goes through a reader of its
 * own, so odd data costs that detail and not the whole failure. Refusals about the payout account
 * have a separate table, with the caller's general failure as the fallback.
 */
import { PAYMENTS_CHANNELS, type PaymentsFailure, type PaymentsFailureDetails } from '#shared/practice/payments.ts'
import { HHMM } from '#shared/time/day.ts'
import { countOrNull, errorIn, matching, oneOf, RECORD_ID, recordOf, textOrNull } from '#shared/values/read.ts'

import { isoOrNull, PAYMENTS_SUB_RE, staffNameOf, textUpTo, timeTextOrNull } from './paymentsReaders.ts'

const PAYMENTS_NOT_READY_REASONS = [
  'not_set_up',
  'paused_by_stripe',
  'payments_paused',
  'disconnected',
  'no_permission',
] as const
const PAYMENTS_CHANNEL_REASONS = [
  'no_texts',
  'no_email',
  'secure_only',
  'opted_out',
  'sms_not_enabled',
  'email_unavailable',
] as const
const CAPS = ['per_request', 'daily_count', 'hold'] as const

/** A request's own route: there a 404 says that this person may not see it, elsewhere that Payments is off. */
export const ID_ROUTE = /^\/payments\/requests\/[A-Za-z0-9_-]{1,128}(\/|$)/

type Details = Record<string, unknown>
/**
 * Without the second entry, failure falls back on its default of no details.
 */
type Mapped = [code: string, details?: PaymentsFailureDetails]

/** Drops what couldn't be read. */
function kept(details: Record<string, unknown>): PaymentsFailureDetails {
  // Only undefined is dropped. Null stays, because for a time it is an answer in itself; that is
  // why the callers turn a reader's null into undefined with "??".
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value !== undefined))
}

/**
 * Undefined without a list, but an empty list stays empty, which says that no channel is open.
 * Filtering the known channels drops strange ones: ['email', 'fax'] gives ['email'].
 */
function openChannels({ allowed_channels: listed }: Details) {
  return Array.isArray(listed) ? PAYMENTS_CHANNELS.filter((channel) => listed.includes(channel)) : undefined
}

/**
 * Null if the value is no text or is longer than 40 characters, undefined if it is a text but no
 * time. So a missing lifts_at is reported as null, while "soon" disappears.
 */
function liftsAt({ lifts_at: value }: Details): string | null | undefined {
  const text = textUpTo(value, 40)
  return text === null ? null : (timeTextOrNull(text) ?? undefined)
}

function notReady(details: Details): Mapped {
  // An unknown reason is dropped and the code stays PAYMENTS_OFF. Only no_permission concerns the
  // person and changes the code.
  const reason = oneOf(PAYMENTS_NOT_READY_REASONS, details.reason) ?? undefined
  return [reason === 'no_permission' ? 'NOT_ALLOWED' : 'PAYMENTS_OFF', kept({ reason })]
}

function duplicate({ previous_request_id, created_by_sub, minutes_ago }: Details): Mapped {
  return [
    'DUPLICATE_RECENT',
    kept({
      previous_request_id: matching(previous_request_id, RECORD_ID) ?? undefined,
      created_by_sub: matching(created_by_sub, PAYMENTS_SUB_RE) ?? undefined,
      minutes_ago: countOrNull(minutes_ago) ?? undefined,
    }),
  ]
}

/**
 * A cap of "hold" becomes the reason "cap_hold". With an unknown cap the reason is left out, but
 * the time and the amount are still read.
 */
function capReached(details: Details): Mapped {
  const cap = oneOf(CAPS, details.cap)
  return [
    'NOT_ALLOWED',
    kept({
      reason: cap ? `cap_${cap}` : undefined,
      lifts_at: liftsAt(details),
      cap_cents: countOrNull(details.cap_cents) ?? undefined,
    }),
  ]
}

/**
 * A null time is kept, an unreadable one is dropped, and a valid one is rewritten as UTC.
 */
function quietHours({ scheduled_for, client_local_time }: Details): Mapped {
  return [
    'QUIET_HOURS',
    kept({
      scheduled_for: scheduled_for === null ? null : (isoOrNull(scheduled_for) ?? undefined),
      client_local_time: matching(client_local_time, HHMM) ?? undefined,
    }),
  ]
}

/**
 * A fixed reason wins over the one in the details: OPTED_OUT sent with "no_texts" still reads as
 * opted_out. Without a fixed reason, the details decide.
 */
const channelBlocked =
  (reason?: (typeof PAYMENTS_CHANNEL_REASONS)[number]) =>
  (details: Details): Mapped => [
    'CHANNEL_BLOCKED',
    kept({
      channel_reason: reason ?? oneOf(PAYMENTS_CHANNEL_REASONS, details.reason) ?? undefined,
      allowed_channels: openChannels(details),
    }),
  ]

const plain = (code: string) => (): Mapped => [code]

/**
 * The key type allows null so that the result of textOrNull can be looked up directly. No entry
 * has that key, so an unreadable code finds nothing and the status decides.
 */
const BY_CODE = new Map<string | null, (details: Details) => Mapped>([
  ['PAYMENTS_NOT_READY', notReady],
  ['DUPLICATE_RECENT', duplicate],
  ['CONSENT_REQUIRED', (details) => ['NO_CONSENT_BASIS', kept({ allowed_channels: openChannels(details) })]],
  ['CAP_REACHED', capReached],
  ['PAYING_NOW', plain('PAYING_NOW')],
  ['ALREADY_PAID', plain('ALREADY_PAID')],
  ['QUIET_HOURS', quietHours],
  ['OUTSIDE_CLIENT_HOURS', quietHours],
  ['TOO_LATE', plain('TOO_LATE')],
  ['LINE_NOT_READY', channelBlocked()],
  ['CHANNEL_BLOCKED', channelBlocked()],
  ['OPTED_OUT', channelBlocked('opted_out')],
  ['EMAIL_UNAVAILABLE', channelBlocked('email_unavailable')],
  ['PRACTICE_NOT_READY', plain('NOT_ALLOWED')],
  ['PAYMENTS_FORBIDDEN', plain('NOT_ALLOWED')],
  ['TIP_FOR_NOT_MEMBER', plain('NOT_ALLOWED')],
  ['FEE_KIND_NOT_ALLOWED', plain('NOT_ALLOWED')],
  ['STEP_UP_REQUIRED', plain('STEP_UP_REQUIRED')],
  ['FRESH_SIGN_IN_REQUIRED', plain('STEP_UP_REQUIRED')],
])

/** Codes that the service has given: with a 429 or 5xx they are its decision, not an outage. */
export const PAYMENTS_REFUSALS = [...BY_CODE.keys()].flatMap((code) => code ?? [])

/**
 * With a 404, "/payments/requests/r_1/cancel" gives NOT_ALLOWED, but "/payments/requests" gives
 * PAYMENTS_OFF, as it has no id for ID_ROUTE to match.
 */
function byStatus(status: number, path: string): string {
  if (status === 404) return ID_ROUTE.test(path) ? 'NOT_ALLOWED' : 'PAYMENTS_OFF'
  if (status === 401 || status === 403) return 'NOT_ALLOWED'
  return [502, 503, 504].includes(status) ? 'STRIPE_SLOW' : 'FAILED'
}

/**
 * Empty details are left out altogether, so callers can pass on whatever kept returns and needn't
 * check it.
 */
export function failure(code: string, details: PaymentsFailureDetails = {}): PaymentsFailure {
  return { error: { code, ...(Object.keys(details).length > 0 && { details }) } }
}

export function mapApiError(status: number, body: unknown, path: string): PaymentsFailure {
  const { code, details } = errorIn(body)
  // Within this function, kept is the details of the mapped refusal and hides the function of the
  // same name.
  const [mapped, kept] = BY_CODE.get(textOrNull(code))?.(recordOf(details)) ?? [byStatus(status, path)]
  return failure(mapped, kept)
}

/**
 * Here both sign-in codes become FRESH_SIGN_IN_REQUIRED, whereas BY_CODE turns them into
 * STEP_UP_REQUIRED. The two tables therefore can't be merged as they are.
 */
const ACCOUNT_CODES: Record<string, string> = {
  FRESH_SIGN_IN_REQUIRED: 'FRESH_SIGN_IN_REQUIRED',
  STEP_UP_REQUIRED: 'FRESH_SIGN_IN_REQUIRED',
  OWNER_SETS_UP_PAYOUTS: 'OWNER_SETS_UP_PAYOUTS',
  OWNER_CONTINUES_WITH_STRIPE: 'OWNER_CONTINUES_WITH_STRIPE',
  STRIPE_REPRESENTATIVE_ONLY: 'STRIPE_REPRESENTATIVE_ONLY',
  YOU_SET_UP_PAYOUTS: 'YOU_SET_UP_PAYOUTS',
  ALREADY_IN_PROGRESS: 'ALREADY_IN_PROGRESS',
  PAYMENTS_ACCOUNT_NOT_SET_UP: 'NOT_SET_UP',
  REMIND_UNAVAILABLE: 'REMIND_UNAVAILABLE',
  PAYMENTS_NOT_AVAILABLE: 'NOT_ALLOWED',
  RATE_LIMITED: 'RATE_LIMITED',
}
export const ACCOUNT_REFUSALS = Object.keys(ACCOUNT_CODES)

/** The same for the payout account, whose refusals may name the person who can go on. */
export function accountRefusalOf(status: number, body: unknown, general: PaymentsFailure): PaymentsFailure {
  const { code: given, details } = errorIn(body)
  // Looks at own keys only, because a plain object also inherits names: a code of "toString" would
  // otherwise find a function.
  const code = Object.hasOwn(ACCOUNT_CODES, String(given)) ? ACCOUNT_CODES[String(given)] : undefined
  // Takes only the code of the general failure and leaves its details behind.
  if (!code) return failure(status === 429 ? 'RATE_LIMITED' : general.error.code)
  const { owner_first_name, representative_name } = recordOf(details)
  // A name that staffNameOf refuses is left out, and the code is still returned. An owner's first
  // name may have 60 characters, a representative's name the default of 120.
  if (code.startsWith('OWNER_'))
    return failure(code, kept({ owner_first_name: staffNameOf(owner_first_name, 60) ?? undefined }))
  if (code === 'STRIPE_REPRESENTATIVE_ONLY')
    return failure(code, kept({ representative_name: staffNameOf(representative_name) ?? undefined }))
  return failure(code)
}
