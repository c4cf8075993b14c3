/*
 * Checks the functions that edit a practice's weekly hours and closed days, and how such edits
 * merge into hours saved meanwhile. Each edit returns a new object, so the cases can share HOURS
 * without affecting one another.
 */
import { expect, test } from 'vitest'

import {
  addClosedDay,
  mergeHours,
  removeClosedDay,
  setDayTime,
  soundPart,
  suggestedHours,
  toggleDay,
  type DayKey,
  type HoursRange,
  type PracticeHours,
} from './practiceHours.ts'

const AFTERNOON = { start: '13:00', end: '17:00' }
const LUNCH = [{ start: '09:00', end: '12:00' }, AFTERNOON]
const HOURS: PracticeHours = { timezone: 'America/Denver', weekly: { mon: LUNCH, fri: LUNCH }, closed_days: [] }

// Rows without `edge` and `time` open the day; the others set one end of its first range. Monday
// has no day before it, so it gets the default 08:00 to 18:00 even though Friday is open. A start
// of 23:30 is past the old end of 12:00, so the end becomes the next choice, 24:00.
test.each<{ why: string; day: DayKey; edge?: keyof HoursRange; time?: string; gives: HoursRange[] }>([
  { why: 'a new day is like the last open one before it, with its lunch break', day: 'thu', gives: LUNCH },
  { why: 'later days are no model', day: 'mon', gives: [{ start: '08:00', end: '18:00' }] },
  {
    why: 'the afternoon stays',
    day: 'mon',
    edge: 'end',
    time: '11:30',
    gives: [{ start: '09:00', end: '11:30' }, AFTERNOON],
  },
  {
    why: 'the end follows a late start',
    day: 'fri',
    edge: 'start',
    time: '23:30',
    gives: [{ start: '23:30', end: '24:00' }, AFTERNOON],
  },
  {
    why: 'the start follows an early end',
    day: 'fri',
    edge: 'end',
    time: '09:00',
    gives: [{ start: '08:30', end: '09:00' }, AFTERNOON],
  },
])('$why', ({ day, edge, time, gives }) => {
  const changed = edge && time ? setDayTime(HOURS, day, 0, edge, time) : toggleDay(HOURS, day, true)
  expect(changed.weekly[day]).toEqual(gives)
})

test('a save changes what was edited and keeps what a colleague changed meanwhile', () => {
  const base = addClosedDay(addClosedDay(HOURS, '2030-12-25', 'Christmas'), '2030-01-01')
  const edited = removeClosedDay(toggleDay(base, 'mon', false), '2030-01-01')
  // Still holds 2030-01-01, so the merge itself must remove that day.
  const newest = addClosedDay(toggleDay({ ...base, timezone: 'America/Chicago' }, 'fri', false), '2030-11-28')
  // Only Monday and 2030-01-01 differ between `base` and `edited`, so only they are applied; the
  // zone, the closed Friday and 2030-11-28 come from `newest`.
  expect(mergeHours(base, edited, newest)).toEqual({
    timezone: 'America/Chicago',
    weekly: { mon: [], fri: [] },
    closed_days: [{ date: '2030-11-28' }, { date: '2030-12-25', reason: 'Christmas' }],
  })
  // A closed day is saved although the times of another day overlap.
  const overlapping = addClosedDay(setDayTime(HOURS, 'mon', 0, 'end', '14:00'), '2030-01-01')
  // Monday's morning now ends at 14:00, after the afternoon starts at 13:00, so Monday falls back
  // to its ranges in HOURS.
  expect(soundPart(overlapping, HOURS)).toEqual(addClosedDay(HOURS, '2030-01-01'))
  // Suggested hours are saved whole.
  const suggested = suggestedHours('America/Denver')
  // Monday to Friday are suggested, and Saturday makes six.
  expect(Object.keys(toggleDay(suggested, 'sat', true).weekly)).toHaveLength(6)
})
