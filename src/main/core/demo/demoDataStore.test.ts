/*
 * Seeds a fresh test database twice and checks what the second run leaves untouched. The first
 * test covers the demo lines, texts and calls, the second the team chat, whose outcome is read
 * from the logged events as well as from the channel table.
 */
import { expect, test, vi } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import type { LogEvent } from '#main/core/logEvent.ts'

import { seedDemoData, seedTeamChatDevData } from './demoDataStore.ts'

/**
 * Months count from zero here, so this is 15 January 2026, 18:00 UTC.
 */
const NOW = Date.UTC(2026, 0, 15, 18)

test('demo rows are added once and keep their first times', () => {
  const db = createTestDatabase().getDb()
  const counts = () =>
    ['lines', 'line_members', 'conversations', 'messages', 'calls', 'voicemails', 'call_transcripts'].map((table) =>
      db.prepare(`SELECT count(*) FROM ${table}`).pluck().get(),
    )
  const grouped = (column: string) =>
    Object.fromEntries(db.prepare(`SELECT ${column}, count(*) FROM calls GROUP BY 1`).raw().all() as [string, number][])
  seedDemoData(db, NOW)
  // The whole database is compared as bytes, so a single time moved by the later second run would
  // show.
  const first = db.serialize()
  seedDemoData(db, NOW + 1_000)
  expect(db.serialize().equals(first)).toBe(true)
  expect(counts()).toEqual([2, 2, 6, 14, 15, 3, 5])
  expect(grouped('outcome')).toEqual({ answered: 4, missed: 3, voicemail: 3, ai_handled: 4, crisis_escalated: 1 })
  expect(grouped('direction')).toEqual({ inbound: 12, outbound: 3 })
  expect(grouped('line_id')).toEqual({ line_front_desk: 10, line_billing: 5 })
})

test('team chat waits for a line of a real practice and is filled once', () => {
  const db = createTestDatabase().getDb()
  const info = vi.fn<LogEvent>()
  seedDemoData(db, NOW)
  seedTeamChatDevData(db, NOW, info)
  // The id must not begin like the demo lines' ids, or the seed would skip this line too. The
  // empty display name makes the first channel fall back to "General".
  db.exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l-1', 'p1', '1', '', 1)`,
  )
  seedTeamChatDevData(db, NOW, info)
  seedTeamChatDevData(db, NOW, info)
  expect(info.mock.calls).toEqual([
    ['team_chat_seed_skip', { reason: 'no_real_lines' }],
    ['team_chat_dev_seed', { messages: 28, channels: 3 }],
    ['team_chat_seed_skip', { reason: 'already_seeded' }],
  ])
  expect(db.prepare('SELECT name, practice_id FROM team_channels ORDER BY created_at').raw().all()).toEqual([
    ['General', 'p1'],
    ['Billing', 'p1'],
    ['Hiring', 'p1'],
  ])
})
