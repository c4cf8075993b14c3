/*
 * Checks when the unread texts, missed calls and call-back requests of a line count as dealt with.
 * The tests get their database from `computer()`, fill it with texts and calls on a timeline in
 * minutes, run one of the store's settling methods and read back what is still open. The order of
 * the timestamps decides the outcome, so moving one event by a minute can change what a test
 * proves.
 */
import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createSettledStore, keepSettled } from './settledStore.ts'

const ANA = '+15035550142'
const BEN = '+15035550199'
const MINUTE = 60_000

function computer() {
  const db = createTestDatabase().getDb()
  let ids = 0
  const text = (at: number, phone: string, direction: string, more: Record<string, unknown> = {}) => {
    const id = `m${(ids += 1)}`
    const inbound = Number(direction === 'inbound')
    // An inbound text adds 1 to the count and an outbound one adds 0, so inserting a reply never
    // lowers it; only the store can.
    db.prepare(
      `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, unread_count) VALUES (?, 'l', ?, ?, ?)
       ON CONFLICT DO UPDATE SET unread_count = unread_count + excluded.unread_count`,
    ).run(`l::${phone}`, phone, phone, inbound)
    // Unlike `at`, `send_at` goes in as raw milliseconds: 1 lies long before the first text at
    // 60,000.
    const { automatic = null, send_at = null } = more
    db.prepare(
      `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, automatic, send_at)
       VALUES (?, ?, ?, x'00', ?, ?, ?, ?)`,
    ).run(id, `l::${phone}`, direction, inbound ? 'new' : 'sent', at * MINUTE, automatic, send_at)
    return id
  }
  const call = (at: number, phone: string, outcome: string) =>
    db
      .prepare(
        `INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, created_at)
         VALUES (?, 'l', 'inbound', ?, '', ?, ?)`,
      )
      .run(`c${at}`, phone, outcome, at * MINUTE)
  const unread = (phone: string) =>
    db.prepare('SELECT unread_count FROM conversations WHERE contact_phone = ?').pluck().get(phone)
  return { db, store: createSettledStore(() => db), text, call, unread }
}

// Two texts come in at minutes 1 and 3. A reply that counts settles only the first, which leaves
// 1. The one at 1.1 comes just six seconds after the first text, too soon to be an answer to it.
test.each([
  { why: 'a person', more: {}, left: 1 },
  { why: 'an automatic text', more: { automatic: 'missed_call_text' }, left: 2 },
  { why: 'a text that was written before it', more: { send_at: 1 }, left: 2 },
  { why: 'a text that crossed it', at: 1.1, more: {}, left: 2 },
])('$why answers a client: $left of two texts stay unread', ({ at = 2, more, left }) => {
  const { store, text, unread } = computer()
  text(1, ANA, 'inbound')
  text(at, ANA, 'outbound', more)
  text(3, ANA, 'inbound')
  expect([store.settleAnswered('l', 9 * MINUTE), unread(ANA)]).toEqual([left === 1, left])
})

test('a group text answers nobody, also while only its first copy is here', () => {
  const { store, text, unread } = computer()
  text(1, ANA, 'inbound')
  text(2, ANA, 'outbound')
  // Half a second after the reply, a copy to another number may still follow, so nothing is
  // settled yet.
  expect(store.settleAnswered('l', 2 * MINUTE + 500)).toBe(false)
  text(2, BEN, 'outbound')
  expect([store.settleAnswered('l', 9 * MINUTE), unread(ANA)]).toEqual([false, 1])
})

test('a request for a call back is done for everybody once somebody has spoken with the client', () => {
  const { db, store, call } = computer()
  const request = db.prepare(
    `INSERT INTO callback_requests (id, line_id, caller_phone, created_at) VALUES (?, 'l', ?, ?)`,
  )
  // Written differently from the number of the call, which must match it all the same.
  request.run('ana', '(503) 555-0142', 2 * MINUTE)
  request.run('ben', BEN, 2 * MINUTE)
  // Answered before the request was made at minute 2, so it doesn't fulfil it.
  call(1, ANA, 'answered')
  call(3, BEN, 'no_answer')
  expect(store.settleCallbacks(4)).toBe(false)
  call(4, ANA, 'answered')
  expect([store.settleCallbacks(4), store.settleCallbacks(5)]).toEqual([true, false])
  expect(db.prepare('SELECT id FROM callback_requests WHERE done_at IS NULL').pluck().all()).toEqual(['ben'])
})

test('on a new computer, what is older than the newest thing dealt with for a client is settled, but no crisis', () => {
  const { db, store, text, call, unread } = computer()
  text(1, ANA, 'inbound')
  call(2, ANA, 'missed')
  call(3, ANA, 'crisis_988')
  call(4, ANA, 'answered')
  text(5, ANA, 'inbound')
  // Calls without a number can't be taken for the same caller, so the answered one at 7 leaves
  // this one unseen.
  call(6, '', 'missed')
  call(7, '', 'answered')
  store.settleHistory('l', { from: 0, to: 9 * MINUTE }, 9 * MINUTE)
  expect(unread(ANA)).toBe(1)
  expect(db.prepare('SELECT id FROM calls WHERE seen_at IS NOT NULL').pluck().all()).toEqual(['c2'])
})

test('after a sign-out, a computer goes by what was read on it', () => {
  const { db, store, text, call, unread } = computer()
  store.settleHistory('l', { from: 0, to: 0 }, 0)
  text(1, ANA, 'inbound')
  // The mark is on the second text alone, yet the first is settled with it: of three unread, one
  // is left.
  keepSettled(db, text(2, ANA, 'inbound'), 3)
  text(3, ANA, 'inbound')
  text(3, BEN, 'inbound')
  call(4, BEN, 'missed')
  // On a new computer this would settle BEN's earlier text and missed call; here both stay open.
  call(5, BEN, 'answered')
  store.settleHistory('l', { from: 0, to: 9 * MINUTE }, 9 * MINUTE)
  expect([unread(ANA), unread(BEN)]).toEqual([1, 1])
  expect(db.prepare('SELECT id FROM calls WHERE seen_at IS NOT NULL').pluck().all()).toEqual([])
})
