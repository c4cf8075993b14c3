/*
 * Follows one reader through pages of two, passing each cursor on to the next call, against a test
 * database whose rows are changed in between.
 */
import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createConversationChanges } from './conversationChangesStore.ts'

test('a reader gets every conversation once, then only what changed, and all again when lines or practice change', () => {
  const { getDb } = createTestDatabase()
  const addLine = (id: string) =>
    getDb()
      .prepare(`INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES (?, 'p', ?, '', 0)`)
      .run(id, id)
  addLine('front')
  for (const id of ['a', 'b', 'c'])
    getDb()
      .prepare(`INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES (?, 'front', ?, ?)`)
      .run(id, id, id)

  const { changedSince } = createConversationChanges(getDb)
  let last = changedSince('p', null, 2)
  const next = (practiceId = 'p') => (last = changedSince(practiceId, last.cursor, 2))
  expect(last).toMatchObject({ ids: ['a', 'b'], reset: true, more: true })

  getDb().exec(`INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
    VALUES ('m', 'a', 'outbound', '', 'pending', 0)`)
  // The first page stopped after b, so c is still due, and the new message moves a behind it.
  expect(next()).toMatchObject({ ids: ['c', 'a'], reset: false, more: false })
  expect(next().ids).toEqual([])
  getDb().exec(`UPDATE messages SET status = 'sent'; DELETE FROM conversations WHERE id = 'b'`)
  // A deleted conversation is reported like a changed one, so the reader learns that b is gone.
  expect(next().ids).toEqual(['a', 'b'])

  addLine('second')
  expect(next()).toMatchObject({ ids: ['a', 'c'], reset: true })
  // A practice without conversations still gets a reset, which tells the reader to drop the old
  // ones.
  expect(next('other')).toMatchObject({ ids: [], reset: true })
})
