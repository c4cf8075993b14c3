/*
 * Puts a payment request into the words that its row shows: status, offered action, client,
 * purpose, amount and date. The functions are pure: the caller passes the time as asOf, so a list
 * read earlier can be told from its own time. Times arrive as text and go through timeIn, which
 * turns missing or unreadable ones into null, and each caller then has a fallback. The status
 * groups at the top steer both the look of a status and the action beside it.
 */
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { OPEN_STATUSES, PAID_STATUSES, type PaymentRequestRow } from '#shared/practice/payments.ts'
import { DAY_MS, dayOffset, formatDate, HOUR_MS, MINUTE_MS, shortDate, timeLabel } from '#shared/time/day.ts'
import { capitalize } from '#shared/values/words.ts'

import { REQUESTS_COPY } from './requestsCopy.ts'

const AMBER_STATUSES = ['not_sent', 'refund_pending', 'refund_failed', 'inquiry', 'disputed']
/**
 * These statuses get the detailed waiting words in statusLook and may get the reminder button in
 * rowAction, so a status added here changes both.
 */
const REMINDABLE = ['sent', 'opened', 'waiting']
const EXPIRES_SOON_DAYS = 2
const REMINDED_QUIET_HOURS = 24

/**
 * Paid, scheduled and remindable statuses have no entry because statusLook returns before it looks
 * here.
 */
const STATUS_WORDS: Readonly<Record<string, string>> = {
  sending: 'Sending',
  paying: 'Paying',
  refund_pending: 'Refund pending',
  refund_failed: 'Refund failed',
  partly_refunded: 'Partly refunded',
  refunded: 'Refunded',
  expired: 'Expired',
  canceled: 'Canceled',
  inquiry: 'Bank question',
  disputed: 'Disputed',
  dispute_lost: 'Dispute lost',
  not_sent: 'Not sent',
}

const has = (statuses: readonly string[], { status }: PaymentRequestRow) => statuses.includes(status)
export const isOpen = (record: PaymentRequestRow) => has(OPEN_STATUSES, record)
export const isPaid = (record: PaymentRequestRow) => has(PAID_STATUSES, record)

/**
 * Date.parse gives NaN for text it can't read. Turning that into null lets callers use ?? for a
 * fallback, which NaN would slip through.
 */
export function timeIn(text: string | null | undefined): number | null {
  const at = text ? Date.parse(text) : NaN
  return Number.isNaN(at) ? null : at
}

const shortWeekday = (at: number) => formatDate(at, 'shortWeekday')

function pastWhen(at: number, asOf: number): string {
  // A time later than asOf, as from a clock that runs ahead, is told as asOf itself: opened at 1
  // pm but seen from noon reads 12:00 pm.
  const past = Math.min(at, asOf)
  const days = -dayOffset(past, asOf)
  if (days === 0) return timeLabel(past)
  if (days === 1) return 'yesterday'
  // Weekday names stop at six days, because the seventh day back has the same name as today.
  return days <= 6 ? shortWeekday(past) : shortDate(past, asOf)
}

function agoWords(at: number, asOf: number): string {
  // A reminder stamped in the future counts as zero time ago and reads "just now". Both units
  // round down, so 23 hours and 59 minutes reads "23 h ago".
  const since = Math.max(0, asOf - at)
  if (since < MINUTE_MS) return 'just now'
  return since < HOUR_MS ? `${Math.floor(since / MINUTE_MS)} min ago` : `${Math.floor(since / HOUR_MS)} h ago`
}

function sendsAtWords(time: string | null | undefined, asOf: number): string {
  const at = timeIn(time)
  if (at === null) return 'Scheduled'
  const days = dayOffset(at, asOf)
  // A sending time that has already passed also lands here and shows its time of day without a
  // date.
  if (days <= 0) return `Sends at ${timeLabel(at)}`
  if (days === 1) return `Sends tomorrow at ${timeLabel(at)}`
  return `Sends ${days <= 6 ? shortWeekday(at) : shortDate(at, asOf)} at ${timeLabel(at)}`
}

/** In how many days the request expires, if that is soon. */
function expiresSoon({ expires_at, sub_state }: PaymentRequestRow, asOf: number): number | null {
  const at = timeIn(expires_at)
  // A readable expires_at settles the matter, even when it gives null; the day count in sub_state
  // is used just without one. A time in the past passes the comparison, and max turns its negative
  // offset into 0, which reads "Expires today".
  if (at !== null) return at - asOf <= EXPIRES_SOON_DAYS * DAY_MS ? Math.max(0, dayOffset(at, asOf)) : null
  const days = sub_state?.expires_in_days ?? null
  return days !== null && days <= EXPIRES_SOON_DAYS ? days : null
}

function expiresWords(days: number, { expires_at }: PaymentRequestRow): string {
  if (days <= 0) return 'Expires today'
  if (days === 1) return 'Expires tomorrow'
  const at = timeIn(expires_at)
  // With only a day count there is no moment to name a weekday from, so the number itself is
  // shown.
  return at === null ? `Expires in ${days} days` : `Expires ${shortWeekday(at)}`
}

export interface StatusLook {
  words: string
  dot?: 'attention'
  check?: true
}

/**
 * The order is the priority, and the first match wins. A request that was opened an hour ago but
 * expires tomorrow reads "Expires tomorrow", and one that wasn't delivered says so before anything
 * about its expiry.
 */
function waitingLook(record: PaymentRequestRow, asOf: number): StatusLook {
  const { sub_state: state, channel } = record
  if (state?.not_delivered) return { words: 'Not delivered', dot: 'attention' }
  const days = expiresSoon(record, asOf)
  if (days !== null) return { words: expiresWords(days, record), dot: 'attention' }
  const opened = timeIn(state?.opened_at)
  if (opened !== null) return { words: `Opened ${pastWhen(opened, asOf)}` }
  if (state?.shared_by_link) return { words: 'Shared by link' }
  const unopened = state?.not_opened_days ?? 0
  if (unopened >= 1) return { words: `Not opened · ${unopened} ${unopened === 1 ? 'day' : 'days'}` }
  if (channel === 'email') return { words: 'Emailed' }
  return { words: channel === 'qr' ? 'Shown as a QR code' : 'Sent' }
}

export function statusLook(record: PaymentRequestRow, asOf: number): StatusLook {
  const { status, method, paid_twice, sub_state } = record
  if (status === 'paid' || status === 'paid_other_way') {
    if (paid_twice) return { words: 'Paid twice', dot: 'attention' }
    // The method is named just for cash, check and other. A request paid another way by card reads
    // plain "Paid".
    const byHand = status === 'paid_other_way' && (method === 'cash' || method === 'check' || method === 'other')
    return { words: byHand ? `Paid · ${method}` : 'Paid', check: true }
  }
  if (status === 'scheduled') return { words: sendsAtWords(sub_state?.scheduled_for, asOf) }
  if (has(REMINDABLE, record)) return waitingLook(record, asOf)
  // The hasOwn check keeps a status such as "constructor" from finding an inherited property of
  // the object; it reads "Unknown" instead.
  const words = (Object.hasOwn(STATUS_WORDS, status) && STATUS_WORDS[status]) || 'Unknown'
  return paid_twice || has(AMBER_STATUSES, record) ? { words, dot: 'attention' } : { words }
}

export type SendKind = 'remind' | 'send_now' | 'send_again'
export type RowAction = { kind: 'none' } | { kind: 'reminded' | SendKind; label: string }

/** What the row offers. Nobody is reminded twice within a day. */
export function rowAction(record: PaymentRequestRow, asOf: number, canSend: boolean): RowAction {
  const none: RowAction = { kind: 'none' }
  const remindable = has(REMINDABLE, record)
  const reminded = remindable ? timeIn(record.sub_state?.reminded_at) : null
  // This stands before the canSend check, so people who can't send still see that a reminder went
  // out. At exactly 24 hours the comparison fails and the button returns.
  if (reminded !== null && asOf - reminded < REMINDED_QUIET_HOURS * HOUR_MS)
    return { kind: 'reminded', label: `Reminded ${agoWords(reminded, asOf)}` }
  if (!canSend) return none
  // Only an explicit false takes the button away; a record that lacks can_send_again still offers
  // it.
  if (record.status === 'expired')
    return record.can_send_again === false ? none : { kind: 'send_again', label: REQUESTS_COPY.sendAgain }
  if (record.status === 'scheduled') return { kind: 'send_now', label: REQUESTS_COPY.sendNow }
  return remindable ? { kind: 'remind', label: REQUESTS_COPY.remind } : none
}

/**
 * Tells what came of an action from the record in the answer, which may be null. A request still
 * scheduled after "send now", or a reminder due later than asOf, gets its coming time; otherwise
 * it reads as done just now.
 */
export function afterActionWords(kind: SendKind, record: PaymentRequestRow | null, asOf: number): string {
  if (kind === 'send_again') return 'Sent again just now'
  if (kind === 'send_now')
    return record?.status === 'scheduled' ? sendsAtWords(record.sub_state?.scheduled_for, asOf) : 'Sent just now'
  const due = timeIn(record?.reminder_due_at)
  return due !== null && due > asOf ? `Reminder sends at ${timeLabel(due)}` : REQUESTS_COPY.remindedJustNow
}

export interface ClientCell {
  name: string
  /** Who got the request instead of the client. */
  sub: string | null
  missing: boolean
}

export function clientCell(record: PaymentRequestRow): ClientCell {
  const { has_payer, recipient, person_name, person_id, number } = record
  const sub = has_payer === true && recipient ? `sent to ${recipient}` : null
  if (person_name) return { name: person_name, sub, missing: false }
  const numbered = (words: string) => (number ? `${words} · ${number}` : words)
  // An undefined name means that the record doesn't carry one and reads "Client", while null reads
  // "Deleted contact". The difference matters, so don't merge the two.
  if (person_id) return { name: numbered(person_name === undefined ? 'Client' : 'Deleted contact'), sub, missing: true }
  return { name: recipient ? `Not a contact · ${recipient}` : numbered('No contact'), sub, missing: true }
}

/** Everything that the request is for. */
export function itemWords({ kind, items }: PaymentRequestRow): string[] {
  if (kind === 'missed_visit_fee') return ['Missed visit fee']
  if (items.length === 0) return ['Payment']
  // A blank label becomes "Payment", and a missing quantity counts as 1, which isn't shown.
  return items.map(({ label, qty }) => `${label?.trim() || 'Payment'}${(qty ?? 1) > 1 ? ` × ${qty}` : ''}`)
}

export function forCell(record: PaymentRequestRow): string {
  const [first = '', ...others] = itemWords(record)
  return others.length > 0 ? `${first} + ${others.length} more` : first
}

/**
 * A paid amount of 0 or none falls back to the amount asked for, so a paid request for 15000 cents
 * with paid_cents 0 still reads $150.00.
 */
export const amountCell = (record: PaymentRequestRow): string =>
  moneyWords(isPaid(record) && (record.paid_cents ?? 0) > 0 ? record.paid_cents : record.amount_cents)

export function dateCell(record: PaymentRequestRow, asOf: number): string {
  // Paid requests show when they were paid, and fall back to their creation when that time is
  // missing.
  const at = (isPaid(record) ? timeIn(record.paid_at) : null) ?? timeIn(record.created_at)
  return at === null ? '' : capitalize(pastWhen(at, asOf))
}

/** When a list was read that may be out of date. */
export const lastUpdatedWords = (at: number, now: number): string =>
  `Last updated ${dayOffset(at, now) >= 0 ? '' : `${shortDate(at, now)}, `}${timeLabel(at)}`

export function readOnlyWords(until: string | null): string {
  const at = timeIn(until)
  const end = at === null ? '' : ` until ${formatDate(at, 'monthDay')}`
  return `Payments is off. Past payments, refunds and disputes stay here${end}.`
}
