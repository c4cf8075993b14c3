import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createAnsweredStore } from './answeredStore.ts'

const ANA = '+15035550100'

test('only what a person did counts as an answer', () => {
  const { getDb } = createTestDatabase()
  const { answeredAt } = createAnsweredStore(getDb)
  getDb().exec(
    `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES ('c', 'l', '${ANA}', '${ANA}')`,
  )
  const text = getDb().prepare(
    `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, automatic, send_at)
     VALUES (?, 'c', ?, x'00', ?, ?, ?, ?)`,
  )
  text.run('a', 'inbound', 'new', 50, null, null)
  text.run('b', 'outbound', 'delivered', 60, 'missed_call_text', null)
  text.run('c', 'outbound', 'sent', 70, null, 70)
  text.run('d', 'outbound', 'pending', 80, null, null)
  expect(answeredAt('l', ANA)).toBeNull()
  text.run('e', 'outbound', 'sent', 20, null, null)
  expect([answeredAt('l', '+1 (503) 555-0100'), answeredAt('other', ANA)]).toEqual([20, null])

  const call = getDb().prepare(
    `INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, created_at) VALUES (?, 'l', ?, ?, ?, ?, ?)`,
  )
  call.run('f', 'outbound', 'desk', ANA, 'no_answer', 90)
  call.run('g', 'inbound', ANA, 'desk', 'answered', 30)
  expect(answeredAt('l', ANA)).toBe(30)
})
