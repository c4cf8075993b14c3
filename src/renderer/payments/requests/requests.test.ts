/*
 * Checks the pure parts of the requests list: words and actions, the sequence of items with its
 * visible range, and changes to loaded lists. Nothing is rendered and no service is called. The
 * builders rowWith and listOf fill in a plain request and an empty list, so a case names just what
 * matters to it. Times are offsets from the fixed NOW, which makes weekdays and clock times
 * predictable.
 */
import { expect, test } from 'vitest'

import type { PaymentRequestRow, PaymentRequestState } from '#shared/practice/payments.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'

import { buildItems, layoutItems, visibleRange } from './requestItems.ts'
import { filterLoaded, withChanged, type LoadedRequests } from './requestLists.ts'
import { afterActionWords, amountCell, clientCell, dateCell, forCell, rowAction, statusLook } from './requestWords.ts'

// A Wednesday.
const NOW = new Date(2026, 0, 14, 12).getTime()
const inMs = (ms: number) => new Date(NOW + ms).toISOString()

/**
 * Lets a case give part of sub_state, which a plain Partial of the row would not allow.
 */
type Change = Partial<Omit<PaymentRequestRow, 'sub_state'>> & { sub_state?: Partial<PaymentRequestState> }

/**
 * The change is spread last and so wins over the defaults. The cast goes through unknown because
 * many required fields are left out.
 */
const rowWith = (change: Change = {}) =>
  ({
    id: 'r',
    status: 'sent',
    amount_cents: 15_000,
    items: [],
    created_at: inMs(-DAY_MS),
    ...change,
  }) as unknown as PaymentRequestRow

// Expected texts carry a mark in front: • for the attention dot and ✓ for the check. Several rows
// pin an order of precedence or an edge, such as six days ahead giving a weekday and seven giving
// a date.
test.each<[Change, string]>([
  [{ status: 'paid_other_way', method: 'check' }, '✓Paid · check'],
  [{ status: 'paid_other_way', method: 'card' }, '✓Paid'],
  [{ status: 'paid', paid_twice: true }, '•Paid twice'],
  [{ status: 'refunded', paid_twice: true }, '•Refunded'],
  [{ status: 'dispute_lost' }, 'Dispute lost'],
  [{ status: 'constructor' }, 'Unknown'],
  [{ expires_at: inMs(DAY_MS), sub_state: { not_delivered: true } }, '•Not delivered'],
  [{ expires_at: inMs(DAY_MS), sub_state: { opened_at: inMs(-HOUR_MS) } }, '•Expires tomorrow'],
  [{ expires_at: inMs(-DAY_MS) }, '•Expires today'],
  [{ expires_at: inMs(2 * DAY_MS) }, '•Expires Fri'],
  [{ sub_state: { expires_in_days: 2 } }, '•Expires in 2 days'],
  [{ sub_state: { expires_in_days: 3, not_opened_days: 1 } }, 'Not opened · 1 day'],
  [{ sub_state: { not_opened_days: 0 }, channel: 'email' }, 'Emailed'],
  [{ sub_state: { opened_at: inMs(HOUR_MS) } }, 'Opened 12:00 pm'],
  [{ status: 'scheduled' }, 'Scheduled'],
  [{ status: 'scheduled', sub_state: { scheduled_for: inMs(6 * DAY_MS) } }, 'Sends Tue at 12:00 pm'],
  [{ status: 'scheduled', sub_state: { scheduled_for: inMs(7 * DAY_MS) } }, 'Sends Jan 21 at 12:00 pm'],
])('%j reads %s', (change, reads) => {
  const { words, dot, check } = statusLook(rowWith(change), NOW)
  expect(`${dot ? '•' : ''}${check ? '✓' : ''}${words}`).toBe(reads)
})

// An empty label stands for no action. The first two rows sit on either side of the 24 hours: one
// minute short still shows the reminder, and exactly one day offers the button again.
test.each<[Change, boolean, string]>([
  [{ sub_state: { reminded_at: inMs(MINUTE_MS - DAY_MS) } }, false, 'Reminded 23 h ago'],
  [{ sub_state: { reminded_at: inMs(-DAY_MS) } }, true, 'Remind'],
  [{ sub_state: { reminded_at: inMs(HOUR_MS) } }, true, 'Reminded just now'],
  [{}, false, ''],
  [{ status: 'expired' }, true, 'Send again'],
  [{ status: 'expired', can_send_again: false }, true, ''],
  [{ status: 'paid', sub_state: { reminded_at: inMs(0) } }, true, ''],
  [{ status: 'paying' }, true, ''],
])('%j offers, with the right to send %s: "%s"', (change, canSend, label) => {
  const action = rowAction(rowWith(change), NOW, canSend)
  expect(action.kind === 'none' ? '' : action.label).toBe(label)
})

test('the cells cope with deleted contacts, payers, several items and missing times', () => {
  const item = { service_id: null, label: 'Intake', amount_cents: 1, qty: 2, tip_allowed: false }
  // Zero paid_cents and a null paid_at force both fallbacks: the amount asked for, and the
  // creation time one day before NOW.
  const paid = rowWith({ status: 'paid', paid_cents: 0, paid_at: null, items: [item, item, item] })
  expect([forCell(paid), amountCell(paid), dateCell(paid, NOW)]).toEqual([
    'Intake × 2 + 2 more',
    '$150.00',
    'Yesterday',
  ])
  expect(forCell(rowWith({ items: [{ ...item, label: ' ', qty: 1 }] }))).toBe('Payment')
  expect(clientCell(rowWith({ person_id: 'p', number: 'R-7', person_name: null }))).toMatchObject({
    name: 'Deleted contact · R-7',
    missing: true,
  })
  // Here person_name is left out rather than null, which changes "Deleted contact" to "Client".
  expect(clientCell(rowWith({ person_id: 'p', number: 'R-7' })).name).toBe('Client · R-7')
  expect(clientCell(rowWith({ person_name: 'Ana', has_payer: true, recipient: 'Lee' })).sub).toBe('sent to Lee')
  const later = rowWith({
    status: 'scheduled',
    reminder_due_at: inMs(HOUR_MS),
    sub_state: { scheduled_for: inMs(HOUR_MS) },
  })
  // The same record gives two answers, as each kind of action reads its own time from it.
  expect([afterActionWords('remind', later, NOW), afterActionWords('send_now', later, NOW)]).toEqual([
    'Reminder sends at 1:00 pm',
    'Sends at 1:00 pm',
  ])
})

const listOf = (change: Partial<LoadedRequests>): LoadedRequests => ({
  rows: [],
  expired: [],
  cursor: null,
  asOf: NOW,
  offline: false,
  ...change,
})
/**
 * The days count back from NOW, so a larger number expired longer ago.
 */
const expired = (id: string, days: number) => rowWith({ id, status: 'expired', expires_at: inMs(-days * DAY_MS) })

test('what expired lately is folded below the waiting requests, and only there', () => {
  // Seven requests sit exactly on the 30-day limit and still count, while "old" at 31 days drops
  // out. Since "g" is also among the rows, six remain: five are shown and one is folded away.
  const group = ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((id) => expired(id, 30))
  const list = listOf({
    rows: [rowWith({ id: 'x' }), expired('g', 1)],
    cursor: '2',
    expired: [...group, expired('old', 31)],
  })
  const keys = (open: boolean) => buildItems('waiting', list, open, NOW).map(({ key }) => key)
  const shown = ['x', 'g', 'load-more', 'expired-head', 'x:a', 'x:b', 'x:c', 'x:d', 'x:e']
  expect(keys(false)).toEqual([...shown, 'expired-more'])
  expect(keys(true)).toEqual([...shown, 'x:f'])
  // Outside "waiting" the group is left out, even when open: two rows and the way to more make
  // three.
  expect(buildItems('all', list, true, NOW)).toHaveLength(3)
})

test('of a long list, only what is in view is drawn', () => {
  const rows = Array.from({ length: 1000 }, (_row, index) => rowWith({ id: `${index}` }))
  const { tops, total } = layoutItems(buildItems('all', listOf({ rows }), false, NOW))
  // Rows 0 to 9 start above 600, so the end is 10 plus 8 spare items.
  expect(visibleRange(tops, total, 0, 600)).toEqual({ start: 0, end: 18 })
  // Row 100 starts at 6000 and is the first in view; row 110 at 6600 is the last one before 6630.
  // Eight spare items on both sides give 92 and 119.
  expect(visibleRange(tops, total, 6030, 600)).toEqual({ start: 92, end: 119 })
  // Far past the end, the range holds the last row and the eight before it.
  expect(visibleRange(tops, total, 1e9, 600)).toEqual({ start: 991, end: 1000 })
  expect(visibleRange([], 0, 0, 600)).toEqual({ start: 0, end: 0 })
})

test('a changed request leaves the tab where it no longer belongs, and keeps what only lists tell', () => {
  const list = listOf({ rows: [rowWith({ need: 1 })], expired: [expired('e', 1)] })
  expect(withChanged(list, 'waiting', rowWith({ status: 'paid' })).rows).toEqual([])
  // The changed record has no need of its own, so the 1 must come from the row it replaces.
  expect(withChanged(list, 'all', rowWith({ status: 'paid' })).rows).toMatchObject([{ status: 'paid', need: 1 }])
  // With its default status "sent", the request leaves the expired group. It isn't moved into the
  // rows, which keep just "r".
  expect(withChanged(list, 'waiting', rowWith({ id: 'e' }))).toMatchObject({ rows: [{ id: 'r' }], expired: [] })
})

test('loaded requests are found by the beginnings of names, without accents', () => {
  const named = (person_name: string | null) => rowWith({ id: String(person_name), person_name })
  // "Ana Lima" stands in both parts under one id and must be found once. The request without a
  // name must not break the search.
  const list = listOf({ rows: ['José Ruiz', 'Ana Lima', 'Ana', null].map(named), expired: [named('Ana Lima')] })
  const found = (text: string) => filterLoaded(list, text).map(({ id }) => id)
  expect([found('jose'), found('an li'), found('uiz')]).toEqual([['José Ruiz'], ['Ana Lima'], []])
})
