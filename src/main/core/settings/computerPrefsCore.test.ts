/*
 * Runs the preference store against an in-memory file and a recording push, so that each test sees
 * both what is returned and what is written or sent. The first test covers reading and repairing
 * stored values, the second what one update does.
 */
import { expect, test } from 'vitest'

import { type ComputerPrefs, DEFAULT_PREFS } from '#shared/account/computerPrefs.ts'

import { createComputerPrefs } from './computerPrefsCore.ts'

function prefsIn(stored: unknown) {
  const written: unknown[] = []
  const pushed: ComputerPrefs[] = []
  const prefs = createComputerPrefs({
    file: { read: () => stored, write: async (value) => void written.push(value) },
    push: (now) => void pushed.push(now),
    info: () => {},
    warn: () => {},
  })
  return { prefs, written, pushed }
}

test.each([
  { why: 'no file, or a torn one', stored: null, gives: DEFAULT_PREFS, rewrites: 0 },
  {
    why: 'minutes that can no longer be chosen',
    stored: { lock_minutes: 45 },
    gives: { lock_minutes: 30 },
    rewrites: 1,
  },
  { why: 'more minutes than allowed', stored: { lock_minutes: 90 }, gives: { lock_minutes: 60 }, rewrites: 1 },
  {
    why: 'values that are not what they should be',
    stored: { notifications: { lines_off: null, quiet: 7, texts: 'no', later: 1 }, sounds: [], other: 1 },
    gives: { ...DEFAULT_PREFS, notifications: { ...DEFAULT_PREFS.notifications, later: 1 } },
    rewrites: 0,
  },
])('reading $why', ({ stored, gives, rewrites }) => {
  const { prefs, written } = prefsIn(stored)
  // Only corrected lock minutes cause a write: 45 becomes 30 and 90 becomes 60. Wrongly typed
  // values fall back to their defaults without one, and an unknown key survives inside
  // notifications but not at the top level.
  expect(prefs.get()).toMatchObject(gives)
  expect(prefs.get()).not.toHaveProperty('other')
  expect(written).toHaveLength(rewrites)
})

test('a patch changes only its own fields, is stored, and reaches listeners even after one throws', () => {
  const { prefs, written, pushed } = prefsIn({ notifications: { lines_off: ['a', 'b'] } })
  const heard: boolean[] = []
  // Added first, so the second listener is heard only if this error is contained.
  prefs.onChange(() => {
    throw new Error('x')
  })
  prefs.onChange((now) => heard.push(now.notifications.quiet.enabled))
  const now = prefs.update({ notifications: { quiet: { enabled: true }, lines_off: ['c'] }, updates: {} })
  // Nested objects are merged, so start and end stay, but a list is replaced whole: a and b give
  // way to c.
  expect(now.notifications).toMatchObject({ quiet: { enabled: true, start: '22:00', end: '07:00' }, lines_off: ['c'] })
  expect(now.updates.auto_overnight).toBe(true)
  expect(written).toEqual([now])
  expect([heard, pushed]).toEqual([[true], [now]])
})
