/*
 * Checks the model and its views together: calls go through buildBlockedEvents and groupBlocked,
 * and the rows, details and notes that result are compared by their wording. Times hang off NOW, a
 * fixed local noon, so the day labels don't depend on when the tests run. contextOf supplies a
 * context in which the caller is listed, and the cases override only what they are about.
 */
import { expect, test } from 'vitest'

import { buildCallItems } from '#renderer/calls/model/callItems.ts'
import { testCall, TEST_CALLER } from '#renderer/calls/model/testCalls.ts'
import type { BlockedNumberRow } from '#shared/calls/callHistory.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

import { buildBlockedEvents, groupBlocked, type BlockedContext } from './blockedModel.ts'
import { blockedDetailView, blockedRowView, contactNote } from './blockedViews.ts'
import { blockedWho, callsInWindowText } from './blockedWords.ts'

const NOW = new Date(2026, 2, 20, 12).getTime()
/**
 * Must equal phoneKey(TEST_CALLER), since `unblocked` and the dismissals are looked up by that
 * key.
 */
const KEY = TEST_CALLER.slice(-10)
const ROW: BlockedNumberRow = {
  number: TEST_CALLER,
  lines: [{ line_id: 'front', line_name: 'Desk' }],
  blocked_by: { name: null },
  blocked_at: new Date(2026, 2, 4).toISOString(),
  source: 'call',
}
const listOf = (...numbers: BlockedNumberRow[]) => ({ line_count: 1, can_edit: true, numbers })
/**
 * Keyed by a formatted number; contactName compares phone keys when the exact text doesn't match.
 */
const names = { '(503) 555-0142': 'Maya Chen' }

const hungUp = (created_at: number, from_number = TEST_CALLER) =>
  ({ id: String(created_at), line_id: 'front', created_at, reason: 'block_list', from_number }) as const
const screening = { action: 'end', seconds: 75, category_id: 'spam', label: null } as const
const ended = buildCallItems([testCall({ outcome: 'screened_out', created_at: NOW, screening })], [])

const contextOf = (more: Partial<BlockedContext>): BlockedContext => ({
  names: {},
  lineName: () => 'Desk',
  numbers: listOf(ROW),
  unblocked: new Map(),
  allowed: new Set(),
  canEdit: true,
  ...more,
})

// Both sources are built for the same number and day, so each case also proves that they stay in
// separate groups. With the list not loaded, a listed call still offers unblock, because isListed
// then gives null rather than false.
test.each<['list' | 'screening', Partial<BlockedContext>, string, string | null, string]>([
  ['list', {}, 'On your blocked list', 'unblock', 'list'],
  ['list', { numbers: null }, 'On your blocked list', 'unblock', 'list'],
  ['list', { numbers: listOf() }, 'Was on your blocked list', null, 'none'],
  ['list', { unblocked: new Map([[KEY, ROW]]) }, 'Unblocked by you just now', null, 'unblocked'],
  ['list', { names }, 'Saved contact · on your blocked list', null, 'contact'],
  ['list', { canEdit: false }, 'On your blocked list', null, 'none'],
  ['screening', { numbers: listOf() }, 'Screening: robocall or spam · ended', 'block', 'screening'],
  ['screening', { names }, 'Saved contact · screening: robocall or spam · ended', null, 'none'],
  ['screening', { numbers: listOf(), allowed: new Set(['call']) }, 'Not spam · will ring next time', null, 'screening'],
])('a call ended by %s, with %j, reads "%s"', (source, more, reason, action, actions) => {
  const events = buildBlockedEvents([hungUp(NOW)], ended, NOW)
  const group = groupBlocked(events, NOW)[0]?.groups.find((one) => one.source === source)
  if (!group) throw new Error('The two sources shared a group')
  expect(blockedRowView(group, contextOf(more))).toMatchObject({ subtitle: `${reason} · Desk`, action })
  expect(blockedDetailView(group, events, contextOf(more), NOW).actions).toBe(actions)
})

// The call exactly 30 days old stays and the one a millisecond older drops out. Today gives [2, 1,
// 1]: the caller's two calls, then a group for each empty number, whose key falls back to the
// call's id.
test('calls are grouped by number and day within 30 days, and unknown numbers never together', () => {
  const oldest = NOW - 30 * DAY_MS
  const records = [
    hungUp(NOW),
    hungUp(NOW - 1),
    hungUp(NOW - 2, ''),
    hungUp(NOW - 3, ''),
    hungUp(oldest),
    hungUp(oldest - 1),
  ]
  const days = groupBlocked(buildBlockedEvents(records, [], NOW), NOW)
  expect(days.map(({ groups }) => groups.map(({ events }) => events.length))).toEqual([[2, 1, 1], [1]])
})

// Exactly seven days still shows the note, and a millisecond more doesn't. A dismissal covers
// calls up to its stored time, so a newer call brings the note back.
test.each([
  { why: 'a week ago', at: NOW - 7 * DAY_MS, title: 'Maya Chen was blocked on Mar 13' },
  { why: 'longer ago', at: NOW - 7 * DAY_MS - 1 },
  { why: 'dismissed', at: NOW, dismissed: NOW },
  { why: 'again after a dismissal', at: NOW, dismissed: NOW - 1, title: 'Maya Chen was blocked today' },
])('the note about a saved contact blocked $why', ({ at, dismissed, title }) => {
  const events = buildBlockedEvents([hungUp(at)], [], NOW)
  expect(contactNote(events, contextOf({ names }), NOW, { [KEY]: dismissed })?.title).toBe(title)
})

// NOW is noon, so 1 hour ago reads 11:00 am and 72 hours ago Mar 17. A list of today's calls alone
// is turned round to run oldest first.
test('when they called, and who blocked them', () => {
  const hoursAgo = (...hours: number[]) =>
    callsInWindowText(
      hours.map((ago) => NOW - ago * HOUR_MS),
      NOW,
    )
  expect(hoursAgo(1, 2, 3)).toBe('3 today · 9:00 am, 10:00 am and 11:00 am')
  expect(hoursAgo(1, 24, 72, 96, 120)).toBe(
    '5 in the last 30 days · today 11:00 am, yesterday 12:00 pm, Mar 17 and 2 more',
  )
  expect(blockedWho(ROW, NOW)).toBe('Blocked by a team member from a call · Mar 4')
})
