import { expect, test } from 'vitest'

import { type ComputerPrefs, DEFAULT_PREFS } from '#shared/computerPrefs.ts'

import { createComputerPrefs } from './computerPrefsCore.ts'

function prefsIn(file: string | null) {
  const written: string[] = []
  const pushed: ComputerPrefs[] = []
  const prefs = createComputerPrefs({
    read: () => {
      if (file === null) throw new Error('ENOENT')
      return file
    },
    write: async (text) => void written.push(text),
    push: (now) => void pushed.push(now),
    info: () => {},
    warn: () => {},
  })
  return { prefs, written, pushed }
}

test.each([
  { why: 'no file', file: null, gives: DEFAULT_PREFS, rewrites: 0 },
  { why: 'a torn file', file: '{"lock_mi', gives: DEFAULT_PREFS, rewrites: 0 },
  {
    why: 'minutes that can no longer be chosen',
    file: '{"lock_minutes":45}',
    gives: { lock_minutes: 30 },
    rewrites: 1,
  },
  { why: 'more minutes than allowed', file: '{"lock_minutes":90}', gives: { lock_minutes: 60 }, rewrites: 1 },
  {
    why: 'values that are not what they should be',
    file: '{"notifications":{"lines_off":null,"quiet":7,"texts":"no","later":1},"sounds":[],"other":1}',
    gives: { ...DEFAULT_PREFS, notifications: { ...DEFAULT_PREFS.notifications, later: 1 } },
    rewrites: 0,
  },
])('reading $why', ({ file, gives, rewrites }) => {
  const { prefs, written } = prefsIn(file)
  expect(prefs.get()).toMatchObject(gives)
  expect(prefs.get()).not.toHaveProperty('other')
  expect(written).toHaveLength(rewrites)
})

test('a patch changes only its own fields, is stored, and reaches listeners even after one throws', () => {
  const { prefs, written, pushed } = prefsIn('{"notifications":{"lines_off":["a","b"]}}')
  const heard: boolean[] = []
  prefs.onChange(() => {
    throw new Error('x')
  })
  prefs.onChange((now) => heard.push(now.notifications.quiet.enabled))
  const now = prefs.update({ notifications: { quiet: { enabled: true }, lines_off: ['c'] }, updates: {} })
  expect(now.notifications).toMatchObject({ quiet: { enabled: true, start: '22:00', end: '07:00' }, lines_off: ['c'] })
  expect(now.updates.auto_overnight).toBe(true)
  expect(written.map((text): unknown => JSON.parse(text))).toEqual([now])
  expect([heard, pushed]).toEqual([[true], [now]])
})
