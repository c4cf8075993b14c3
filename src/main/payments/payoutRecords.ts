/*
 * Reads the service's answers about payout accounts, payout lists and single payouts into typed
 * records. A record comes back null when a part it cannot do without is unreadable, such as an id,
 * an amount or an account status. Lesser fields fall back to null, false or 'unknown' so that the
 * rest can still be shown. Lists drop the entries they cannot read, and a payout's detail records
 * that loss in its complete flag. The detail builds on the same row reader as the list, so both
 * agree on what a valid payout is.
 */
import {
  LINE_KEYS,
  PAYMENTS_ACCOUNT_STATUSES,
  PAYMENTS_PAYOUT_ITEM_KINDS,
  PAYMENTS_PAYOUT_STATUSES,
  type PayoutAccountStatus,
  type PayoutAccountView,
  type PayoutAccountWord,
  type PayoutItem,
  type PayoutLines,
  type PayoutList,
  type PayoutRecord,
  type PayoutSummary,
} from '#shared/practice/payments.ts'
import { countOrNull, isRecordObject, listOf, matching, oneOf, RECORD_ID, recordOf } from '#shared/values/read.ts'

import {
  dayOrNull,
  isoOrNull,
  PAYMENTS_PAYOUT_ID_RE,
  PAYMENTS_SUB_RE,
  staffNameOf,
  wholeNumber,
  wordOrNull,
} from './paymentsReaders.ts'

/**
 * The item kinds that belong to a payment request, and so the ones that may keep a request id and
 * number.
 */
const REQUEST_KINDS = ['payment', 'refund', 'dispute'] as const

/**
 * The service's 'creating' is folded into 'onboarding' before the lookup. A word outside the known
 * statuses gives null, and callers decide what that means.
 */
function accountWordOf(value: unknown): PayoutAccountWord | null {
  return value === 'creating' ? 'onboarding' : oneOf(PAYMENTS_ACCOUNT_STATUSES, value)
}

export const createdStatusOf = (raw: unknown): PayoutAccountWord | null => accountWordOf(recordOf(raw).status)

/**
 * Only a literal true sets a flag, so a missing or oddly typed one reads as not ready or not
 * enabled.
 */
const flagsOf = ({ ready, charges_enabled, payouts_enabled }: Record<string, unknown>) => ({
  ready: ready === true,
  charges_enabled: charges_enabled === true,
  payouts_enabled: payouts_enabled === true,
})

/**
 * An unreadable count becomes 0 here, which also caps the past due count in the account view.
 */
function requirementsOf(raw: unknown) {
  const due = recordOf(raw)
  return { count: countOrNull(due.count) ?? 0, earliest_deadline: isoOrNull(due.earliest_deadline) }
}

/**
 * Three outcomes for the status: a known word is kept, a readable but unfamiliar word becomes
 * 'unknown', and anything else makes the whole account null.
 */
export function accountViewOf(raw: unknown): PayoutAccountView | null {
  const account = recordOf(raw)
  // A newer service may know more states than this build.
  const status = accountWordOf(account.status) ?? (wordOrNull(account.status) && 'unknown')
  if (!status) return null
  const due = requirementsOf(account.requirements_due)
  // Stays null when unreadable, so that "not told" is not shown as zero. Otherwise it is held to
  // the total: a count of 2 with 5 past due gives 2.
  const pastDue = countOrNull(recordOf(account.requirements_due).past_due_count)
  return {
    status,
    ...flagsOf(account),
    requirements_due: { ...due, past_due_count: pastDue === null ? null : Math.min(pastDue, due.count) },
    disabled_reason: matching(account.disabled_reason, /^[a-z_.]{1,80}$/),
    set_up_by_name: staffNameOf(recordOf(account.set_up_by).name),
    representative_state: oneOf(['current', 'former_owner', 'left'], account.representative_state),
    representative_notice: staffNameOf(recordOf(account.representative_notice).text, 300),
    payout_method_hint: matching(account.payout_method_hint, /^[A-Za-z0-9 .,&'()•·*-]{1,60}$/),
  }
}

/**
 * Keeps the service's own status word instead of mapping it, so 'creating' stays 'creating' here
 * while the account view turns it into 'onboarding'. An unfamiliar word passes too, if it is 1 to
 * 40 lower-case letters or underscores.
 */
export function accountStatusOf(raw: unknown): PayoutAccountStatus | null {
  const account = recordOf(raw)
  const status = matching(account.status, /^[a-z_]{1,40}$/)
  if (!status) return null
  return {
    status,
    ...flagsOf(account),
    requirements_due: requirementsOf(account.requirements_due),
    disabled_reason: wordOrNull(account.disabled_reason) ?? matching(account.disabled_reason, /^[a-z_.]{1,80}$/),
    set_up_by_sub: matching(account.set_up_by_sub, PAYMENTS_SUB_RE),
  }
}

/**
 * Only the id and the amount are essential. An unfamiliar status becomes 'unknown', and an
 * automatic flag that isn't literally true reads as false, which later makes the payout count as
 * manual.
 */
function payoutRowOf(raw: unknown): PayoutSummary | null {
  const row = recordOf(raw)
  const id = matching(row.id, PAYMENTS_PAYOUT_ID_RE)
  const amount_cents = wholeNumber(row.amount_cents)
  if (!id || amount_cents === null) return null
  return {
    id,
    amount_cents,
    arrival_date: dayOrNull(row.arrival_date),
    status: oneOf(PAYMENTS_PAYOUT_STATUSES, row.status) ?? 'unknown',
    automatic: row.automatic === true,
    bank_last4: matching(row.bank_last4, /^\d{4}$/),
    failure_code: wordOrNull(row.failure_code),
  }
}

/**
 * Both balance figures and an array of rows are required, because a missing balance must not
 * appear as zero. A single bad row is skipped, and an unreadable next payout becomes null without
 * failing the list.
 */
export function payoutsListOf(raw: unknown): PayoutList | null {
  const { balance, rows, negative_balance_cents, next_payout, next_cursor } = recordOf(raw)
  const available_cents = wholeNumber(recordOf(balance).available_cents)
  const pending_cents = wholeNumber(recordOf(balance).pending_cents)
  if (available_cents === null || pending_cents === null || !Array.isArray(rows)) return null
  // Kept only when below zero: -500 stays -500, while 0, 300 or an unreadable value gives null.
  const negative = wholeNumber(negative_balance_cents)
  const next = payoutRowOf(next_payout)
  return {
    balance: { available_cents, pending_cents },
    negative_balance_cents: negative !== null && negative < 0 ? negative : null,
    next_payout: next && { id: next.id, amount_cents: next.amount_cents, arrival_date: next.arrival_date },
    rows: rows.flatMap((row) => payoutRowOf(row) ?? []),
    next_cursor: matching(next_cursor, PAYMENTS_PAYOUT_ID_RE),
  }
}

/** A fee that isn't given is none, but one that can't be read leaves the payout unexplained. */
function feeOf(value: unknown): number | null {
  return value === undefined || value === null ? 0 : wholeNumber(value)
}

/**
 * One unreadable amount or fee discards the item, since a partial item would no longer add up.
 * payoutDetailOf notices the gap by comparing counts.
 */
function itemOf(raw: unknown): PayoutItem | null {
  const item = recordOf(raw)
  const kind = oneOf(PAYMENTS_PAYOUT_ITEM_KINDS, item.kind)
  const [amount_cents, net_cents] = [wholeNumber(item.amount_cents), wholeNumber(item.net_cents)]
  const [stripe_fee_cents, kivo_fee_cents] = [feeOf(item.stripe_fee_cents), feeOf(item.kivo_fee_cents)]
  if (!kind || amount_cents === null || net_cents === null) return null
  if (stripe_fee_cents === null || kivo_fee_cents === null) return null
  // For other kinds the request id and number are set to null even if the answer carries them, so
  // no such item is linked to a request.
  const ofRequest = oneOf(REQUEST_KINDS, kind) !== null
  return {
    kind,
    request_id: ofRequest ? matching(item.request_id, RECORD_ID) : null,
    request_number: ofRequest ? matching(item.request_number, /^R-\d{1,12}$/) : null,
    amount_cents,
    net_cents,
    stripe_fee_cents,
    kivo_fee_cents,
  }
}

/**
 * All the lines or none: a single missing or unreadable figure makes the result null.
 */
function linesOf(raw: unknown): PayoutLines | null {
  const lines = LINE_KEYS.map((key) => [key, wholeNumber(recordOf(raw)[key])] as const)
  return lines.some(([, cents]) => cents === null) ? null : (Object.fromEntries(lines) as PayoutLines)
}

export function payoutDetailOf(raw: unknown): PayoutRecord | null {
  const row = payoutRowOf(raw)
  // The second test also tells TypeScript that raw is a record, so its fields can be read directly
  // below.
  if (!row || !isRecordObject(raw)) return null
  // Either sign is enough to make a payout manual. It then has no breakdown to explain, so it
  // counts as complete with no items and can't be exported, whatever else the answer says.
  if (raw.manual === true || !row.automatic)
    return { ...row, manual: true, exportable: false, lines: null, items: [], complete: true }
  const lines = linesOf(raw.lines)
  const given = listOf(raw.items)
  const items = given.flatMap((item) => itemOf(item) ?? [])
  // The service's own word is not enough for complete: the lines must be readable and no item may
  // have been dropped. With 12 items given and 11 readable, the 11 are returned but complete is
  // false.
  return {
    ...row,
    manual: false,
    exportable: raw.exportable === true,
    lines,
    items,
    complete: raw.complete === true && lines !== null && items.length === given.length,
  }
}
