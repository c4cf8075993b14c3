/*
 * Pins down the wording and the arithmetic of payouts: which banners appear and in what order, how
 * dates and bank digits are worded, and when a breakdown may be shown. Small builders make partial
 * records, cast to the full types, so each case spells out only the fields it turns on.
 */
import { expect, test } from 'vitest'

import type {
  PayoutAccountStatus,
  PayoutItem,
  PayoutList,
  PayoutRecord,
  PayoutSummary,
} from '#shared/practice/payments.ts'

import { addsUp, bannersFor, itemRows, lineRows, nextPayoutSentence, statusWords } from './payoutWords.ts'

/**
 * The id follows from the status, so row('pending') is "po_pending", the id that the next payout
 * below is matched by.
 */
const row = (status: PayoutSummary['status'], amount_cents = 1000) =>
  ({ id: `po_${status}`, status, amount_cents, arrival_date: '2026-01-05', bank_last4: null }) as PayoutSummary
const list = (rows: PayoutSummary[], change: Partial<PayoutList> = {}) =>
  ({ rows, next_payout: null, negative_balance_cents: null, ...change }) as PayoutList
/**
 * Payouts are always disabled here, which leaves the status alone to decide whether the "paused"
 * banner appears.
 */
const account = (status: string) => ({ status, payouts_enabled: false }) as PayoutAccountStatus

// Row order matters: the first row that is paid or failed decides. A paid row ahead of a failed
// one clears the banner, while a pending one is passed over.
test.each<[string, PayoutList | undefined, string | undefined, string[]]>([
  ['money that arrived since settles a failed payout', list([row('paid'), row('failed')]), undefined, []],
  ['a payout under way doesn’t', list([row('pending'), row('failed'), row('paid')]), undefined, ['failed']],
  [
    'all that apply are shown',
    list([row('failed')], { negative_balance_cents: -1 }),
    'review',
    ['paused', 'failed', 'negative'],
  ],
  ['an account that isn’t set up is not paused', undefined, 'onboarding', []],
])('banners: %s', (_why, payouts, status, keys) =>
  expect(bannersFor(payouts, status === undefined ? undefined : account(status)).map(({ key }) => key)).toEqual(keys),
)

test('the next payout names its day, and the bank only where its row tells', () => {
  // With no rows the bank's digits are unknown and the sentence says "your bank"; the second case
  // adds a row with the same id and gets them.
  const next_payout = { id: 'po_pending', amount_cents: 123_456, arrival_date: '2026-01-05' }
  expect(nextPayoutSentence(list([], { next_payout }))).toBe('Next payout $1,234.56 arriving Mon, Jan 5 to your bank.')
  expect(nextPayoutSentence(list([{ ...row('pending'), bank_last4: '6789' }], { next_payout }))).toMatch(
    / to ···6789\.$/,
  )
  expect([statusWords(row('in_transit')), statusWords(row('unknown'))]).toEqual([
    'On the way · Jan 5',
    'Status unavailable',
  ])
})

/**
 * The gross amount is derived as net plus fee: 970 and 30 make a payment of 1000.
 */
const item = (kind: PayoutItem['kind'], net_cents: number, stripe_fee_cents = 0): PayoutItem => ({
  kind,
  request_id: null,
  request_number: kind === 'payment' ? 'R-1' : null,
  amount_cents: net_cents + stripe_fee_cents,
  net_cents,
  stripe_fee_cents,
  kivo_fee_cents: 0,
})

test('a breakdown shows only if its lines and its items both make up the payout', () => {
  // These sum to 1000 − 30 + 300 = 1270, the amount of the payout.
  const lines = {
    payments_cents: 1000,
    refunds_cents: 0,
    disputes_cents: 0,
    stripe_fees_cents: -30,
    kivo_fees_cents: 0,
    other_stripe_payments_cents: 300,
  }
  // The nets give 100 + 970 + 250 − 50 = 1270 as well, and the three "other" items make up the 300
  // of their line.
  const payout = {
    amount_cents: 1270,
    manual: false,
    complete: true,
    lines,
    items: [item('other', 100), item('payment', 970, 30), item('other', 250), item('other', -50)],
  } as PayoutRecord
  expect(addsUp(payout)).toBe(true)
  // Each change breaks the match in its own way; with 1271 neither sum fits, by a single cent.
  expect(
    [{ complete: false }, { items: [] }, { lines: null }, { amount_cents: 1271 }].map((change) =>
      addsUp({ ...payout, ...change }),
    ),
  ).toEqual([false, false, false, false])
  expect(lineRows(lines).map(({ label }) => label)).toEqual(['Payments', 'Stripe fees', 'Other Stripe payments'])
  // The "other" items come first, third and fourth in the input, yet end as one row after the
  // payment.
  expect(itemRows(payout.items)).toMatchObject([
    { label: 'Payment · R-1', client: '—', stripeFee: '−$0.30', kivoFee: '', net: '$9.70' },
    { label: 'Other Stripe payments · made in Stripe, not in Kivo', client: '', amount: '$3.00', net: '$3.00' },
  ])
})
