/*
 * Plays one client's history with a line against a test database, adding rows step by step and
 * asking after each stage which texts count as answered. The order of the inserts matters as well
 * as the times, because the store compares row ids to tell what was here before a text arrived.
 * The last part asks when the client was last reached, which follows looser rules.
 */
import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createAnsweredStore } from './answeredStore.ts'
import { newTextId } from './textIds.ts'

const ANA = '+15035550100'
const MINUTE = 60_000
const NOON = Date.parse('2026-12-01T12:00:00Z')

test('only what a person did after reading a text answers it', () => {
  const { getDb } = createTestDatabase()
  const store = createAnsweredStore(getDb)
  getDb().exec(
    `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES ('c', 'l', '${ANA}', '${ANA}');
     INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l', 'willow', '', '', 0);
     INSERT INTO line_members (line_id, user_id, role, invited_at) VALUES ('l', 'kivo:sam', 'member', 0)`,
  )
  const insertText = getDb().prepare(
    `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, automatic, send_at, sender_id)
     VALUES (?, 'c', ?, x'00', ?, ?, ?, ?, ?)`,
  )
  const text = (id: string, at: number, direction: string, status: string, more: Record<string, unknown> = {}) =>
    insertText.run(id, direction, status, NOON + at, more.automatic, more.send_at, more.sender_id)
  // The id carries the time of writing, which can differ from the row's `created_at`, and whether
  // the text was a reply.
  const writtenAt = (at: number, isReply?: boolean) => `sms_out_${newTextId(NOON + at, isReply)}`
  const insertCall = getDb().prepare(
    `INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, created_at) VALUES (?, 'l', ?, ?, ?, ?, ?)`,
  )
  // The number is given in another format than the stored one, so this also covers its
  // normalising.
  const answered = () => ['a', 'b'].filter((id) => store.isAnswered(id, 'l', '+1 (503) 555-0100'))

  // Inserted before both client texts and without a sender, so it answers neither, though its time
  // is later than both.
  text('written offline', 9 * MINUTE, 'outbound', 'sent')
  text('a', MINUTE, 'inbound', 'new')
  // Two seconds after the client's text is within the ten of `READING_MS`.
  text('crossed it', MINUTE + 2000, 'outbound', 'sent', { sender_id: 'kivo:sam' })
  text('missed', 2 * MINUTE, 'outbound', 'delivered', { automatic: 'missed_call_text' })
  text('scheduled', 2 * MINUTE, 'outbound', 'sent', { send_at: 2 * MINUTE })
  text('booked', 2 * MINUTE, 'outbound', 'sent', { sender_id: 'system' })
  text('pending', 2 * MINUTE, 'outbound', 'pending')
  // Written two minutes before `a` and sent after it, so its writer can't have read `a`.
  text(writtenAt(-MINUTE), 2 * MINUTE, 'outbound', 'sent', { sender_id: 'kivo:sam' })
  // The times would fit here; the reply flag alone rules it out.
  text(writtenAt(2 * MINUTE, false), 2 * MINUTE, 'outbound', 'sent', { sender_id: 'kivo:sam' })
  insertCall.run('not reached', 'outbound', 'desk', ANA, 'no_answer', NOON + 2 * MINUTE)
  expect(answered()).toEqual([])
  // Written a second before it went out and two minutes after `a`, by a member of the line: the
  // first row to meet every condition. It comes before `b`, which therefore stays open.
  text(writtenAt(3 * MINUTE - 1000), 3 * MINUTE, 'outbound', 'sent', { sender_id: 'kivo:sam' })
  text('b', 4 * MINUTE, 'inbound', 'new')
  expect(answered()).toEqual(['a'])
  // For an incoming call the client is in `from_number`. At minute 5 it is later than both texts,
  // so it settles `b` too.
  insertCall.run('reached', 'inbound', ANA, 'desk', 'answered', NOON + 5 * MINUTE)
  expect(answered()).toEqual(['a', 'b'])

  const reached = () => (store.reachedAt('(503) 555-0100') - NOON) / MINUTE
  text('confirmation', 11 * MINUTE, 'outbound', 'sent', { sender_id: 'system' })
  // The offline text at minute 9 counts here although it answers nothing. The confirmation at
  // minute 11 doesn't, as its sender is no member of a line.
  expect(reached()).toBe(9)
  // Not a reply, yet a person wrote it, and that is enough for having reached the client.
  text(writtenAt(9.5 * MINUTE, false), 9.5 * MINUTE, 'outbound', 'sent', { sender_id: 'kivo:sam' })
  expect(reached()).toBe(9.5)
  insertCall.run('again', 'outbound', 'desk', ANA, 'answered', NOON + 10 * MINUTE)
  expect(reached()).toBe(10)
})
