/*
 * Holds the words, links and checks that the payout screens share, as plain functions without
 * state. A capability becomes a role, a list and an account become banners, and a payout record
 * becomes rows of ready text. Amounts stay in whole cents until moneyWords formats them, so the
 * sums that addsUp compares are exact. The breakdown relies on that check: totals are meant to be
 * shown only for a payout whose lines and items both reach its amount.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type {
  PaymentsCapability,
  PayoutAccountStatus,
  PayoutItem,
  PayoutLines,
  PayoutList,
  PayoutRecord,
  PayoutSummary,
} from '#shared/practice/payments.ts'
import { formatDay } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

const STRIPE_DASHBOARD = kivoConfig.processorDashboardUrl
export const STRIPE_PAYOUTS = `${STRIPE_DASHBOARD}/payouts`
/**
 * The id is encoded, so it stays a single path segment whatever characters it holds.
 */
export const stripePayout = (id: string) => `${STRIPE_PAYOUTS}/${encodeURIComponent(id)}`

export const PAYOUTS_COPY = {
  firstPayout:
    'Your first payout usually arrives 7–14 days after your first payment. After that, about 2 business days.',
  manual: 'This payout was made in Stripe; see Stripe for its breakdown.',
  incomplete: "Some items in this payout couldn't be read. See Stripe for its full breakdown.",
  paused: 'Payouts are paused until Stripe gets the information it needs.',
  noCharges: 'Clients can’t pay until Stripe gets the information it needs.',
  taxAndTeam: 'Tax forms (1099-K) and team access are in Stripe.',
  managePayouts: 'Manage payouts in Stripe',
  openInStripe: 'Open in Stripe',
  otherStripe: 'Other Stripe payments',
  otherStripeNote: 'made in Stripe, not in Kivo',
  empty: 'No payouts yet.',
  retry: 'Retry',
  loadMore: 'Load more',
  loadFailed: "Couldn't load payouts.",
  detailFailed: "Couldn't load this payout.",
  notYours: "This payout isn't available.",
}

export type PayoutsRole = 'owner' | 'admin'

/**
 * The right to see totals is checked first: someone with setup but without view_totals gets null,
 * not "owner".
 */
export function payoutsRole({ actions }: PaymentsCapability): PayoutsRole | null {
  if (!actions.view_totals) return null
  return actions.setup ? 'owner' : 'admin'
}

/**
 * A missing day is passed on as an empty string. Callers test the result for emptiness, to show a
 * dash or leave the day out.
 */
export const shortDay = (day: string | null) => formatDay(day ?? '', 'monthDay')
export const longDay = (day: string | null) => formatDay(day ?? '', 'weekdayMonthDay')

export const bankWords = (last4: string | null | undefined): string => (last4 ? `···${last4}` : 'your bank')

/**
 * Failed and canceled return early, without a date, which also narrows the status to the four keys
 * of the map below. There "unknown" is null and so falls through to "Status unavailable", while
 * "in_transit" on 2026-01-05 reads "On the way · Jan 5".
 */
export function statusWords({ status, arrival_date }: Pick<PayoutSummary, 'status' | 'arrival_date'>): string {
  if (status === 'failed') return "Failed · didn't reach your bank"
  if (status === 'canceled') return 'Canceled'
  const words = { paid: 'Paid', in_transit: 'On the way', pending: 'Pending', unknown: null }[status]
  return words ? dots(words, shortDay(arrival_date)) : 'Status unavailable'
}

export function nextPayoutSentence({ next_payout: next, rows }: PayoutList): string | null {
  if (!next) return null
  const day = longDay(next.arrival_date)
  // The next payout carries no bank digits here, so they are looked up in the loaded rows by id.
  // If its row isn't among them, bankWords falls back to "your bank".
  const bank = bankWords(rows.find(({ id }) => id === next.id)?.bank_last4)
  return `Next payout ${moneyWords(next.amount_cents)}${day && ` arriving ${day}`} to ${bank}.`
}

/**
 * In these states, disabled payouts or charges raise no banner. Both bannersFor and chargesBanner
 * go by this list, so a status added here silences the two together.
 */
const NEVER_PAUSED = ['not_started', 'onboarding', 'creating', 'disconnected', 'rejected']

/** The latest payout that failed, unless money has reached the bank since. */
function failedPayout(rows: readonly PayoutSummary[]): PayoutSummary | undefined {
  // Takes the first settled row, which is the latest only as long as rows come newest first.
  // Pending, failed, paid gives the failed one; paid, failed gives none, since money has arrived
  // after it.
  const settled = rows.find(({ status }) => status === 'paid' || status === 'failed')
  return settled?.status === 'failed' ? settled : undefined
}

/**
 * The key tells banners apart when they are rendered as a list, so it must be unique among those
 * shown together.
 */
export interface PayoutBanner {
  key: string
  text: string
  url: string
}

/**
 * Banners are independent and can all appear, in the order paused, failed, negative. A list or
 * account that hasn't loaded adds none of its own, so no warning rests on missing data.
 */
export function bannersFor(list: PayoutList | undefined, account: PayoutAccountStatus | undefined): PayoutBanner[] {
  const banners: PayoutBanner[] = []
  if (account && !account.payouts_enabled && !NEVER_PAUSED.includes(account.status))
    banners.push({ key: 'paused', text: PAYOUTS_COPY.paused, url: STRIPE_DASHBOARD })
  const failed = failedPayout(list?.rows ?? [])
  if (failed) {
    const text = `A ${moneyWords(failed.amount_cents)} payout didn't reach your bank. Check your bank details in Stripe.`
    banners.push({ key: 'failed', text, url: stripePayout(failed.id) })
  }
  // A null balance counts as zero and raises nothing; −1 cent is enough for the banner.
  const balance = list?.negative_balance_cents ?? 0
  if (balance < 0) {
    const text = `Your Stripe balance is ${moneyWords(balance)} after a dispute. Stripe takes it from new payments, or from your bank if needed.`
    banners.push({ key: 'negative', text, url: STRIPE_DASHBOARD })
  }
  return banners
}

/** Above the requests for payment, where reminders would go to clients who can't pay. */
export const chargesBanner = (account: PayoutAccountStatus | undefined): PayoutBanner[] =>
  account && !account.charges_enabled && !NEVER_PAUSED.includes(account.status)
    ? [{ key: 'charges', text: PAYOUTS_COPY.noCharges, url: STRIPE_DASHBOARD }]
    : []

export const askOwnerWords = (firstName: string | null): string =>
  `Ask ${firstName || 'the practice owner'} to continue with Stripe.`

/**
 * The order here is the order on screen. A plain array type doesn't make the compiler ask for
 * every key, so a new field in PayoutLines needs its label added by hand or its cents go unlisted.
 */
const LINE_LABELS: [keyof PayoutLines, string][] = [
  ['payments_cents', 'Payments'],
  ['refunds_cents', 'Refunds'],
  ['disputes_cents', 'Disputes'],
  ['stripe_fees_cents', 'Stripe fees'],
  ['kivo_fees_cents', 'Kivo fees'],
  ['other_stripe_payments_cents', PAYOUTS_COPY.otherStripe],
]

/** The totals of a payout, without those that are zero. */
export const lineRows = (lines: PayoutLines | null) =>
  LINE_LABELS.flatMap(([key, label]) => {
    // The payments line stays even at zero, so a breakdown is never without rows; other zero lines
    // are dropped. Null lines give no rows at all.
    const cents = lines?.[key] ?? 0
    return lines && (cents !== 0 || key === 'payments_cents') ? { key, label, cents } : []
  })

/**
 * An empty list sums to 0, so a payout without items adds up only if its amount is 0 too.
 */
const sum = (amounts: readonly number[]) => amounts.reduce((total, cents) => total + cents, 0)

/** Whether the parts that Kivo could read make up the whole payout, counted in both ways. */
export const addsUp = ({ manual, complete, lines, items, amount_cents }: PayoutRecord): boolean =>
  !manual &&
  complete &&
  lines !== null &&
  sum(Object.values(lines)) === amount_cents &&
  sum(items.map(({ net_cents }) => net_cents)) === amount_cents

/**
 * Leaving "other" out of the type makes the compiler demand a label for each remaining kind;
 * itemRows handles "other" apart.
 */
const KIND_LABELS: Record<Exclude<PayoutItem['kind'], 'other'>, string> = {
  payment: 'Payment',
  refund: 'Refund',
  dispute: 'Dispute',
  kivo_fee_returned: 'Kivo fee returned',
  stripe_fee: 'Stripe fee',
}

export interface ItemRow {
  label: string
  client: string
  amount: string
  stripeFee: string
  kivoFee: string
  net: string
}

/**
 * Fees come in as positive cents and are shown as deductions: 30 becomes "−$0.30". Zero leaves the
 * cell blank.
 */
const feeWords = (cents: number) => (cents === 0 ? '' : moneyWords(-cents))

/** What was paid outside Kivo stands in one row at the end. */
export function itemRows(items: PayoutRecord['items']): ItemRow[] {
  // Returning an empty array makes flatMap drop the item, so the remaining rows keep their order.
  // A dash stands for a missing name only where there is a request number; without one the cell is
  // blank.
  const rows = items.flatMap((item): ItemRow | [] =>
    item.kind === 'other'
      ? []
      : {
          label: dots(KIND_LABELS[item.kind], item.request_number),
          client: item.person_name ?? (item.request_number ? '—' : ''),
          amount: moneyWords(item.amount_cents),
          stripeFee: feeWords(item.stripe_fee_cents),
          kivoFee: feeWords(item.kivo_fee_cents),
          net: moneyWords(item.net_cents),
        },
  )
  // Equal lengths mean that nothing was dropped, so there is no "other" item and no closing row.
  if (rows.length === items.length) return rows
  // Nets of 100, 250 and −50 come to 300, shown as "$3.00".
  const others = moneyWords(sum(items.flatMap(({ kind, net_cents }) => (kind === 'other' ? net_cents : []))))
  const label = dots(PAYOUTS_COPY.otherStripe, PAYOUTS_COPY.otherStripeNote)
  // Amount and net show the same figure because the row is summed from nets alone and leaves its
  // fee cells blank.
  return [...rows, { label, client: '', amount: others, stripeFee: '', kivoFee: '', net: others }]
}
