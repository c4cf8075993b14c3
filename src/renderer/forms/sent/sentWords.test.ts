/*
 * Checks the status, the subtitle and the reminder lines close to the limits where their wording
 * changes. Times are given in hours from one fixed moment, 6 pm on the machine's own clock.
 */
import { expect, test } from 'vitest'

import type { SentRow } from '#shared/forms/formsSent.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import { reminderLines, rowSubtitle, statusLabel } from './sentWords.ts'

// A Wednesday.
const NOW = new Date(2026, 0, 14, 18).getTime()
/**
 * For example, -1 is 5 pm on the same day and 24 is 6 pm tomorrow.
 */
const inHours = (hours: number) => new Date(NOW + hours * HOUR_MS).toISOString()

/**
 * Unless changed, the send is half done and due in 48 hours, so it is waiting but not at risk.
 */
const rowWith = (change: Partial<SentRow>): SentRow => ({
  id: 's1',
  packet_id: 'p1',
  packet_name: 'Adults',
  recipient_name: 'Maya Chen',
  status: 'in_progress',
  items_total: 2,
  items_completed: 1,
  deadline_at: inHours(48),
  sent_at: inHours(-48),
  completed_at: null,
  reminders: [],
  ...change,
})

// Some cases come in pairs around a limit. At 24 hours the send is at risk and at 24.5 it isn't;
// 143 hours ahead still gets a weekday, while 144, exactly 6 days, gets a date.
test.each<[Partial<SentRow>, string, string]>([
  [{ deadline_at: inHours(-1) }, 'Expired', '1 of 2 · due today 5 pm'],
  [{ deadline_at: inHours(24) }, 'At risk', '1 of 2 · due tomorrow 6 pm'],
  [{ deadline_at: inHours(24.5) }, 'Waiting', '1 of 2 · due tomorrow 6:30 pm'],
  [{ deadline_at: inHours(143) }, 'Waiting', '1 of 2 · due Tue'],
  [{ deadline_at: inHours(144) }, 'Waiting', '1 of 2 · due Jan 20'],
  [{ deadline_at: '' }, 'Waiting', '1 of 2'],
  [{ status: 'sent', items_completed: 0 }, 'Waiting', '0 of 2 · not opened yet'],
  [{ status: 'revoked' }, 'Turned off', '1 of 2 · link turned off'],
  [{ status: 'completed', deadline_at: inHours(-99), completed_at: inHours(-24) }, 'Complete', '1 of 2 · done Jan 13'],
])('%j is %s: %s', (change, status, subtitle) => {
  expect([statusLabel(rowWith(change), NOW).text, rowSubtitle(rowWith(change), NOW, null)]).toEqual([status, subtitle])
})

test('reminders stand in order, followed by the next one while the send is waiting', () => {
  // Given newest first, so the expected order proves that the lines are sorted.
  const reminders = [
    { type: 'manual', sent_at: inHours(-2), days_before_deadline: null },
    { type: 'auto', sent_at: inHours(-24), days_before_deadline: 3 },
  ]
  const lines = (change: Partial<SentRow>) =>
    reminderLines(rowWith(change), NOW).map(({ title, time }) => `${title}, ${time}`)
  // The reminder due 3 days ahead is already sent, so the next is the one a day before the
  // deadline, 24 hours from now.
  expect(lines({ reminders })).toEqual([
    'Packet emailed, Mon 6 pm',
    'Reminder 1 sent, Tue 6 pm',
    'Reminder sent by hand, Wed 4 pm',
    'Next reminder tomorrow, Thu 6 pm',
  ])
  // With 20 hours left both reminder times have passed, so even a waiting send has no next one.
  expect([...lines({ status: 'revoked' }), ...lines({ deadline_at: inHours(20) })].join()).not.toContain('Next')
})
