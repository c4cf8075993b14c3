/*
 * Pins down how a form's booking step takes over settings from a calendar, how its weekly hours
 * are checked and edited, and how hours and calendars are summed up in a line. Days are numbered
 * from 0 for Sunday to 6 for Saturday, while the results are ordered from Monday to Sunday. Two
 * builders supply hours and a calendar, and each test changes only what it is about.
 */
import { expect, test } from 'vitest'

import { timezoneOptions } from './booking.ts'
import {
  bookingDefaultsFrom,
  bookingHoursProblems,
  calendarHoursLine,
  calendarLinkProblem,
  calendarRulesLine,
  defaultCalendar,
  linkedCalendarId,
  linkToCalendar,
  pick,
  setBookingDay,
  setBookingRange,
  shortTime,
  validHours,
  weeklyHoursLine,
  withBookingDefaults,
  type BookingCalendar,
} from './bookingStep.ts'

const on = (days: number[], start_time = '09:00', end_time = '17:00') =>
  days.map((day) => ({ day, start_time, end_time }))
const calendar = (more: Partial<BookingCalendar> = {}): BookingCalendar => ({
  lineId: 'front',
  name: 'Front desk',
  enabled: false,
  hoursSource: 'own',
  practiceSummary: ' Weekdays ',
  config: { timezone: 'America/Denver', slot_duration_minutes: 50, buffer_minutes: 0, weekly_hours: on([1]) },
  ...more,
})

test('a step takes only the calendar’s settings that it allows, and keeps the rest of its own', () => {
  const own = { slot_duration_minutes: 30, buffer_minutes: 15, waitlist_enabled: true, weekly_hours: on([2]) }
  // The calendar's 50 minutes are not taken, so the step keeps its 30. Time zone, gap and hours
  // come from the calendar, and the waitlist setting stays.
  const taken = { ...own, timezone: 'America/Denver', buffer_minutes: 0, weekly_hours: on([1]) }
  const spec = { elements: [{ type: 'text' }, { type: 'scheduling', scheduling_config: own }] }
  expect(withBookingDefaults(spec, bookingDefaultsFrom('Mars/Olympus', calendar().config)).elements).toEqual([
    { type: 'text' },
    { type: 'scheduling', scheduling_config: taken },
  ])
  expect(linkToCalendar(own, calendar())).toEqual({ ...taken, calendar_line_id: 'front' })
  expect(bookingDefaultsFrom(' ', null)).toEqual({})
  // Values are matched by type as well: the text "5" is not the number 5.
  expect(pick([0, 5], '5')).toBeUndefined()
  expect(timezoneOptions('America/Puerto_Rico').at(7)?.label).toBe('America/Puerto Rico')
})

// A good Tuesday range stands before each bad one, so the undefined result shows that nothing is
// salvaged.
test.each([[on([1], '09:00', '09:00')], [on([7])], [on([1.5])], [on([1], '09:00', '99:99')], [[null]]])(
  'one bad range voids all hours: %j',
  (bad) => expect(validHours([...on([2]), ...bad])).toBeUndefined(),
)

test('editing hours: a new day copies the first other day, and a range is found by its start order', () => {
  const sunday = { weekly_hours: on([0], '08:00', '12:00') }
  expect(setBookingDay(sunday, 3, true).weekly_hours).toEqual(on([3, 0], '08:00', '12:00'))
  // With no other day left to copy, the new day gets 9:00 to 17:00.
  expect(setBookingDay(setBookingDay(sunday, 0, false), 3, true).weekly_hours).toEqual(on([3]))

  // The afternoon is stored first, yet range 0 is the morning, which starts earlier. Its new end,
  // 14:00, lands in second place, so the stored order is kept, and it now runs into the 13:00
  // start.
  const split = { weekly_hours: [...on([1], '13:00'), ...on([1], '09:00', '12:00')] }
  const overlapping = setBookingRange(split, 1, 0, { end_time: '14:00' })
  expect(overlapping.weekly_hours.map(({ end_time }) => end_time)).toEqual(['17:00', '14:00'])
  // There is no third range on that day, so the very same object comes back.
  expect(setBookingRange(split, 1, 2, { end_time: '14:00' })).toBe(split)
  expect(bookingHoursProblems(overlapping).days).toEqual({ 1: 'Times overlap.' })
  expect(bookingHoursProblems({ weekly_hours: on([2], '10:00', '10:00') }).days).toEqual({
    2: 'Ends before it starts.',
  })
  expect(bookingHoursProblems({ weekly_hours: [] }).none).toBe(true)
  expect(bookingHoursProblems({ weekly_hours: [], calendar_line_id: 'front' }).none).toBe(false)
})

test.each([
  [on([1, 2, 3, 4, 5]), 'Mon–Fri 9–5'],
  [on([1, 3]), 'Mon 9–5 · Wed 9–5'],
  [on([0, 1]), 'Mon 9–5 · Sun 9–5'],
  [on([6, 0], '10:00', '14:30'), 'Sat–Sun 10–2:30'],
  ['always', 'No hours'],
])('weekly hours in one line: %j', (hours, line) => expect(weeklyHoursLine(hours)).toBe(line))

test('a calendar’s summaries, the default choice and a link to one that is gone', () => {
  expect(shortTime('00:00')).toBe('12')
  expect([calendar(), calendar({ hoursSource: 'practice' })].map(calendarHoursLine)).toEqual(['Mon 9–5', 'Weekdays'])
  expect(
    [{ slot_duration_minutes: 50, buffer_minutes: 10 }, calendar().config, {}].map((config) =>
      calendarRulesLine(calendar({ config })),
    ),
  ).toEqual(['50-minute appointments · 10-minute gap', '50-minute appointments', null])
  expect(defaultCalendar([calendar(), calendar({ lineId: 'dana', enabled: true })])?.lineId).toBe('dana')
  expect(linkedCalendarId({ calendar_line_id: '' })).toBeNull()
  // A null list raises no problem; an empty one does, since the linked calendar isn't in it.
  expect([null, [calendar()], []].map((list) => calendarLinkProblem({ calendar_line_id: 'front' }, list))).toEqual([
    null,
    null,
    'Choose a calendar for the booking step.',
  ])
})
