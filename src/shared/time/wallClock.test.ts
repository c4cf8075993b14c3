import { expect, test } from 'vitest'

import { editedInstant, instantOf, wallTimeOf } from './wallClock.ts'

const PORTLAND = 'America/Los_Angeles'

test.each([
  { why: 'before clocks go forward', date: '2026-03-08', time: '01:59', at: '2026-03-08T09:59:00Z' },
  { why: 'in the hour that is missing then', date: '2026-03-08', time: '02:30', at: '2026-03-08T10:30:00Z' },
  { why: 'that evening', date: '2026-03-08', time: '17:00', at: '2026-03-09T00:00:00Z' },
  { why: 'in the hour that comes twice, the first', date: '2026-11-01', time: '01:30', at: '2026-11-01T08:30:00Z' },
  { why: 'after it', date: '2026-11-01', time: '02:00', at: '2026-11-01T10:00:00Z' },
  { why: 'on a day that doesn’t exist', date: '2026-02-30', time: '10:00', at: null },
])('a time in Portland $why', ({ date, time, at }) => {
  expect(instantOf({ date, time }, PORTLAND)).toBe(at ? Date.parse(at) : NaN)
})

test('a field that nobody changed keeps its moment in the second of two equal hours', () => {
  const second = Date.parse('2026-11-01T09:30:20Z')
  const shown = wallTimeOf(second, PORTLAND)
  expect(editedInstant(shown, second, PORTLAND)).toBe(Date.parse('2026-11-01T09:30:00Z'))
})
