/*
 * Checks what `textTo` picks for one number that already has conversations on two lines, as the
 * line asked for varies.
 */
import { expect, test } from 'vitest'

import type { LineRecord } from '#shared/lines/lines.ts'

import { testConversation } from './testTexts.ts'
import { textTo } from './useMessagesSelection.ts'

const MAYA = '+15035550142'

test.each([
  { why: 'their conversation there', lineId: 'front', gives: { kind: 'text', id: `front::${MAYA}` } },
  { why: 'a new text there', lineId: 'dana', gives: { kind: 'new', phone: MAYA, lineId: 'dana' } },
  { why: 'elsewhere if that line can’t text', lineId: 'fax', gives: { kind: 'text', id: `ruth::${MAYA}` } },
  { why: 'where they write already if only Sam is on it', lineId: 'sam', gives: { kind: 'text', id: `ruth::${MAYA}` } },
])('whoever called a line is texted from it: $why', ({ lineId, gives }) => {
  // The index doubles as the unread count: front gets 0 and ruth gets 1.
  const all = ['front', 'ruth'].map((line_id, unread_count) =>
    testConversation({ id: `${line_id}::${MAYA}`, line_id, contact_phone: MAYA, unread_count }),
  )
  // Only fax can't text (`sms_enabled` is 0), and only sam has `mine` false. Both cases expect the
  // conversation on ruth, not a new text.
  const lines = ['dana', 'front', 'fax', 'ruth', 'sam'].map(
    (id) => ({ id, sms_enabled: Number(id !== 'fax'), mine: id !== 'sam' }) as LineRecord,
  )
  expect(textTo(new Map(all.map((one) => [one.id, one])), MAYA, lines, lineId)).toEqual(gives)
})
