/*
 * Checks how a form's booking step gets its settings and how its hours are edited, judged and put
 * into words. The cases feed small configs from `on` and `calendar` through the step's functions.
 * Linking and first defaults come first, then validity, edits and summaries. Both helpers build
 * fresh objects on each call, so no case can change what another one sees.
 */
import { expect, test } from 'vitest'

import type { PracticeHours } from '#shared/lines/practiceHours.ts'

import { timezoneOptions } from './booking.ts'
import {
  bookingCalendarOf,
  bookingHoursProblems,
  calendarHoursLine,
  calendarLinkProblem,
  calendarRulesLine,
  firstStepSettings,
  linkedCalendarId,
  linkToCalendar,
  pick,
  setBookingDay,
  setBookingRange,
  shortTime,
  validHours,
  weeklyHoursLine,
  type BookingCalendar,
} from './bookingStep.ts'

const on = (days: number[], start_time = '09:00', end_time = '17:00') =>
  days.map((day) => ({ day, start_time, end_time }))
/**
 * By default this calendar is not enabled and its summary has spaces around it; later cases rely
 * on both.
 */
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
  const taken = {
    ...own,
    waitlist_enabled: false,
    timezone: 'America/Denver',
    buffer_minutes: 0,
    weekly_hours: on([1]),
  }
  // A length of 50 is not in SLOT_LENGTHS, so the step keeps its own 30. A buffer of 0 is allowed
  // and replaces 15, so zero must not be treated as absent.
  expect(linkToCalendar(own, calendar())).toEqual({ ...taken, calendar_line_id: 'front' })
  expect(pick([0, 5], '5')).toBeUndefined()
  // Seven usual zones fill indexes 0 to 6, so a stored zone that is none of them lands at 7.
  expect(timezoneOptions('America/Puerto_Rico').at(7)?.label).toBe('America/Puerto Rico')
})

const HOURS: PracticeHours = {
  timezone: 'America/Denver',
  weekly: { tue: [{ start: '10:00', end: '24:00' }] },
  closed_days: [{ date: '2027-01-01' }],
}
/**
 * The practice closes at 24:00, which a step stores as 23:59.
 */
const followed = { weekly_hours: on([2], '10:00', '23:59'), blocked_dates: ['2027-01-01'] }
/**
 * Its own hours are Monday's, so a result with Tuesday's shows that the practice's hours took
 * their place.
 */
const scheduling = { form_id: 'form', data: { weekly_hours: on([1]) }, notify_line_id: null, enabled: true }

test.each([
  { why: 'on the calendar that takes bookings', linkSupported: true, gives: { calendar_line_id: 'dana', ...followed } },
  { why: 'with its hours, for a service without links', gives: followed },
  { why: 'with the practice’s hours and closed days, where there is no calendar', calendars: [], gives: followed },
])('a new booking step begins $why', ({ gives, linkSupported = false, calendars }) => {
  const line = { id: 'dana', display_name: 'Dana', telnyx_number: '' }
  const dana = bookingCalendarOf(line, { ...scheduling, hours_source: 'practice' }, HOURS)
  const practice = { timezone: 'America/Denver', hours: HOURS, linkSupported }
  // The front desk comes first but isn't enabled, so Dana's calendar must win. An empty list given
  // by a case stays empty, since `??` replaces only null and undefined.
  const settings = firstStepSettings({}, { ...practice, calendars: calendars ?? [calendar(), ...(dana ? [dana] : [])] })
  expect(settings).toMatchObject({ timezone: 'America/Denver', ...gives })
  // toMatchObject ignores extra members, so a link that shouldn't be there needs its own check.
  expect('calendar_line_id' in settings).toBe(linkSupported)
})

// A good Tuesday range precedes each bad one. As text, "99:99" does sort after "09:00", so only
// the time pattern can refuse it.
test.each([[on([1], '09:00', '09:00')], [on([7])], [on([1.5])], [on([1], '09:00', '99:99')], [[null]]])(
  'one bad range voids all hours: %j',
  (bad) => expect(validHours([...on([2]), ...bad])).toBeUndefined(),
)

test('editing hours: a new day copies the first other day, and a range is found by its start order', () => {
  const sunday = { weekly_hours: on([0], '08:00', '12:00') }
  // Days follow BOOKING_WEEK, which ends with Sunday, so Wednesday's copy precedes day 0.
  expect(setBookingDay(sunday, 3, true).weekly_hours).toEqual(on([3, 0], '08:00', '12:00'))
  // With Sunday off there is no day left to copy, so the 9 to 5 default applies.
  expect(setBookingDay(setBookingDay(sunday, 0, false), 3, true).weekly_hours).toEqual(on([3]))

  const split = { weekly_hours: [...on([1], '13:00'), ...on([1], '09:00', '12:00')] }
  // Index 0 is the 09:00 range, though it is stored second. Its new end of 14:00 runs past the
  // 13:00 start of the other.
  const overlapping = setBookingRange(split, 1, 0, { end_time: '14:00' })
  expect(overlapping.weekly_hours.map(({ end_time }) => end_time)).toEqual(['17:00', '14:00'])
  // No third range exists, so the very same object comes back.
  expect(setBookingRange(split, 1, 2, { end_time: '14:00' })).toBe(split)
  expect(bookingHoursProblems(overlapping).days).toEqual({ 1: 'Times overlap.' })
  expect(bookingHoursProblems({ weekly_hours: on([2], '10:00', '10:00') }).days).toEqual({
    2: 'Ends before it starts.',
  })
  expect(bookingHoursProblems({ weekly_hours: [] }).none).toBe(true)
  // A linked step takes the calendar's hours, so its own empty list is no problem.
  expect(bookingHoursProblems({ weekly_hours: [], calendar_line_id: 'front' }).none).toBe(false)
})

// Only neighbours in BOOKING_WEEK with equal hours are joined. An empty Tuesday parts Monday from
// Wednesday, and Sunday joins Saturday but not Monday.
test.each([
  [on([1, 2, 3, 4, 5]), 'Mon–Fri 9–5'],
  [on([1, 3]), 'Mon 9–5 · Wed 9–5'],
  [on([0, 1]), 'Mon 9–5 · Sun 9–5'],
  [on([6, 0], '10:00', '14:30'), 'Sat–Sun 10–2:30'],
  ['always', 'No hours'],
])('weekly hours in one line: %j', (hours, line) => expect(weeklyHoursLine(hours)).toBe(line))

test('a calendar’s summaries, and a link to one that is gone', () => {
  expect(shortTime('00:00')).toBe('12')
  expect([calendar(), calendar({ hoursSource: 'practice' })].map(calendarHoursLine)).toEqual(['Mon 9–5', 'Weekdays'])
  expect(
    [{ slot_duration_minutes: 50, buffer_minutes: 10 }, calendar().config, {}].map((config) =>
      calendarRulesLine(calendar({ config })),
    ),
  ).toEqual(['50-minute appointments · 10-minute gap', '50-minute appointments', null])
  expect(linkedCalendarId({ calendar_line_id: '' })).toBeNull()
  // A null list hasn't loaded yet, so it can't show that the calendar is gone; an empty one can.
  expect([null, [calendar()], []].map((list) => calendarLinkProblem({ calendar_line_id: 'front' }, list))).toEqual([
    null,
    null,
    'Choose a calendar for the booking step.',
  ])
})
