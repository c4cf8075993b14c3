/*
 * Checks the sentences built for activity items and how those items are grouped by day. The item
 * helper fills in a complete record with Dana acting on Sam, so each case states just the fields
 * it depends on.
 */
import { expect, test } from 'vitest'

import type { ActivityItem } from '#shared/account/account.ts'

import { activityText, groupActivity } from './activityWords.ts'

const item = (changes: Partial<ActivityItem>): ActivityItem => ({
  id: '1',
  kind: 'practice.updated',
  actor: { user_id: 'dana', name: 'Dana' },
  target: { user_id: 'sam', name: 'Sam', email: null, role: null },
  device: null,
  removed_count: 0,
  created_at: null,
  ...changes,
})
const named = (name: string) => ({ name, kind: 'phone' })

// The blank name ' ' must fall back to the kind, giving 'Sam’s phone'. 'constructor' is inherited
// by plain objects and must still count as an unknown kind.
test.each<[Partial<ActivityItem>, string | null]>([
  [{ kind: 'device_link_approved' }, 'Dana approved a phone for Sam'],
  [{ kind: 'device_link_approved', actor: { user_id: 'sam', name: null } }, 'Someone approved a new phone'],
  [{ kind: 'device_revoked', device: named('Sam’s iPhone') }, 'Dana signed out Sam’s iPhone'],
  [
    { kind: 'device_link_recovered', device: named(' '), removed_count: 2 },
    'Dana used a recovery code on Sam’s phone and removed 2 other devices',
  ],
  [{ kind: 'constructor' }, null],
])('%o reads "%s"', (changes, text) => expect(activityText(item(changes))).toBe(text))

test('days hold only what can be described, of the chosen person, and name the year if it is another', () => {
  // Months count from 0, so 2 is March, and the hour is 9 in local time.
  const on = (year: number, day: number) => new Date(year, 2, day, 9).toISOString()
  const items = [
    item({ created_at: on(2026, 5) }),
    item({ created_at: on(2026, 5) }),
    item({ created_at: on(2026, 4), kind: 'something.new' }),
    item({ created_at: on(2026, 3), actor: { user_id: 'sam', name: 'Sam' } }),
    item({ created_at: on(2025, 3) }),
  ]
  // Of the five items, the unknown kind and Sam's change drop out; the two of March 5 share one
  // day, and the one from 2025 carries its year.
  const days = groupActivity(items, 'dana', Date.parse(on(2026, 5)))
  expect(days.map(({ day, rows }) => `${day}: ${rows.length}`)).toEqual(['Today: 2', 'Mar 3, 2025: 1'])
})
