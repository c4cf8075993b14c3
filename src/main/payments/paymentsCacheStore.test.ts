import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { PaymentsTab } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { noteOwner, readRows, storeRows, type PaymentsCacheOwner, type StoreOptions } from './paymentsCacheStore.ts'

const NOW = Date.parse('2026-03-31T12:00:00Z')
const DANA: PaymentsCacheOwner = { practiceId: 'willow', sub: 'dana', role: null }
const daysAgo = (days: number) => new Date(NOW - days * DAY_MS).toISOString()
const row = (id: string, days: number, more: object = {}) => ({
  id,
  status: 'sent',
  amount_cents: 5000,
  created_at: daysAgo(days),
  ...more,
})

function setUp() {
  const db = createTestDatabase().getDb()
  // Flipping all bits twice gives the first bytes back, so one function both seals and opens.
  const flipped = (bytes: Uint8Array) => Buffer.from(bytes.map((byte) => byte ^ 0xff))
  const store = (rows: unknown[], options: Partial<StoreOptions> = {}, owner = DANA) =>
    storeRows(db, async (text) => flipped(Buffer.from(text)), owner, rows, { now: NOW, ...options })
  const read = (tab: PaymentsTab = 'all', owner = DANA) =>
    readRows(db, async (payload) => flipped(payload), owner, tab, NOW)
  const ids = async (tab?: PaymentsTab) => (await read(tab))?.rows.map(({ id }) => id) ?? []
  return { db, store, read, ids }
}

test('what can’t be read is skipped, what is old goes, and only the newest 500 stay', async () => {
  const { db, store, read, ids } = setUp()
  // Each entry spoils one field of an otherwise good row, which is enough to have the whole row
  // skipped.
  const bad = [{ id: 'a b' }, { status: 'Sent' }, { amount_cents: 1.5 }, { created_at: 'soon' }]
  // The row of 91 days counts as stored and as pruned, because pruning comes after writing: 2
  // stored, 1 pruned, 1 left.
  expect(
    await store([
      ...bad.map((odd) => row('x', 1, odd)),
      row('old', 91),
      row('r', 1, { created_at: '2026-03-30T14:00:00+02:00' }),
    ]),
  ).toEqual({
    stored: 2,
    skipped: 4,
    pruned: 1,
    emptied: false,
  })
  // 14:00 at +02:00 comes back as 12:00 UTC. Times are compared as text, so they need one common
  // form.
  expect(await read()).toMatchObject({ rows: [{ id: 'r', created_at: '2026-03-30T12:00:00.000Z' }], cached_at: NOW })
  expect(JSON.stringify(db.prepare('SELECT * FROM payment_requests').all())).not.toContain('tip_allowed')
  // The last one, n500, is 2 + 5 = 7 days old and the oldest of all, so it has to go.
  await store(Array.from({ length: 501 }, (_, at) => row(`n${at}`, 2 + at / 100)))
  expect(await ids()).toHaveLength(500)
  expect(await ids()).not.toContain('n500')
})

test('the waiting tab also has what expired lately', async () => {
  const { store, read } = setUp()
  const expired = { status: 'expired' }
  // Of the two expired rows, 10 days is within the 30 and 40 days isn't. The paid one belongs in
  // neither list.
  await store([row('open', 1), row('late', 10, expired), row('gone', 40, expired), row('paid', 1, { status: 'paid' })])
  expect(await read('waiting')).toMatchObject({ rows: [{ id: 'open' }], expired_recent: [{ id: 'late' }] })
})

test('the copy is emptied for another person, practice or set of rights', async () => {
  const { db, store, read } = setUp()
  const role = (words: string | null) => noteOwner(db, { ...DANA, role: words })
  await store([row('r', 1)])
  // The first call fills in rights that weren't known, the second doesn't know them and leaves
  // them noted, and the third repeats them. None of that is a change.
  expect([role('send'), role(null), role('send')]).toEqual([false, false, false])
  expect(role('send,refund')).toBe(true)
  await store([row('r', 1)])
  expect(await read('all', { ...DANA, sub: 'sam' })).toBeNull()
  // Sam's read emptied the copy and made it Sam's, so Dana finds nothing now, and this read makes
  // it hers again.
  expect(await read()).toBeNull()
  await store([row('r', 1)])
  // A session that is over returns before the copy is claimed, so the other practice neither
  // empties it nor becomes its owner.
  expect(await store([], { isCurrent: () => false }, { ...DANA, practiceId: 'harbor' })).toMatchObject({
    emptied: false,
  })
  expect(await read()).toMatchObject({ rows: [{ id: 'r' }] })
})

test('a row that no key opens goes; while the keychain is silent, every row stays', async () => {
  const { db, store, ids } = setUp()
  const readWith = (error: Error) => readRows(db, () => Promise.reject(error), DANA, 'all', NOW)
  await store([row('r', 1)])
  // An error that says nothing about the row itself reaches the caller, and the row stays.
  await expect(readWith(new Error('KEYCHAIN_LOCKED'))).rejects.toThrow('KEYCHAIN_LOCKED')
  expect(await ids()).toEqual(['r'])
  expect(await readWith(new FieldUnreadableError('gone'))).toBeNull()
  expect(await ids()).toEqual([])
})

/**
 * Neither end is open here, so the page speaks only for the time between its own oldest and newest
 * rows.
 */
const PAGE = { tab: 'waiting', order: 'date', firstPage: false, lastPage: false, expiredKnown: false } as const

test.each([
  { why: 'a page between others tells of its own days', page: PAGE, left: ['d1', 'd3', 'd5', 'paid3'] },
  { why: 'the first page is open towards today', page: { ...PAGE, firstPage: true }, left: ['d3', 'd5', 'paid3'] },
  { why: 'a page by need tells nothing', page: { ...PAGE, order: 'need' }, left: ['d1', 'd3', 'd4', 'd5', 'paid3'] },
  {
    why: 'the whole tab by need tells of all of it',
    page: { ...PAGE, order: 'need', firstPage: true, lastPage: true },
    left: ['d3', 'paid3'],
  },
] as const)('$why', async ({ page, left }) => {
  const { store, ids } = setUp()
  await store([...[1, 3, 4, 5].map((days) => row(`d${days}`, days)), row('paid3', 3.5, { status: 'paid' })])
  // The page spans 2 to 4.5 days ago and returned only d3. So d4 is gone from the service, d1 and
  // d5 lie outside, and paid3 is inside but isn't a row of the waiting tab. As a first page it
  // would also reach to today and take d1.
  const reconcile = { ...page, returned: ['d3'], createdAt: [daysAgo(2), daysAgo(4.5)] }
  await store([row('d3', 3)], { reconcile })
  expect((await ids()).toSorted()).toEqual(left)
})
