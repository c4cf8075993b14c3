/*
 * Checks the schedule's pure logic: merging and grouping visits, grid geometry, titles, group-text
 * prefills, open times, booking days, hours settings and reminder wording. Visits come from the
 * testVisits and testBooking builders and pass straight into the functions, with no rendering. The
 * clock stands at March 2, 2026, a Monday, unless a test hands over its own now, so weekdays in
 * the expectations follow from that calendar.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import { fromBooking, mergeItems } from '#renderer/data/visits/scheduleItems.ts'
import { dayChoices, previousStripStart } from '#renderer/schedule/booking/dayChoices.ts'
import {
  badRanges,
  calendarHoursSummary,
  nextRange,
  rangeLabel,
  timeOffRanges,
} from '#renderer/schedule/settings/hoursRules.ts'
import { spineTitle, visitWeekSubtitle, weekNumbers } from '#renderer/schedule/spine/spineWords.ts'
import { march, testBooking, testVisits } from '#renderer/schedule/testSchedule.ts'
import { reminderRow } from '#renderer/schedule/visit/reminderWords.ts'
import { channelWords } from '#renderer/schedule/waitlist/offerWords.ts'
import { withPracticeHours } from '#shared/lines/practiceHours.ts'
import { schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { dayOf } from '#shared/time/day.ts'

import { focusKeyFor, gridHours, groupItems, lanes, placeItem, weekDays } from './gridGeometry.ts'
import { openAhead } from './openTimes.ts'
import { clinicianOutPrefill, closedDayPrefill, selectedPrefill } from './prefills.ts'

/**
 * Weekdays are numbered as in Date.getDay, so 0 is Sunday and 1 is Monday.
 */
const on = (days: number[], start_time = '09:00', end_time = '17:00') =>
  days.map((day) => ({ day, start_time, end_time }))
/**
 * The id has to equal the calendarId of the test visits, or groupItems would fall back to a
 * capacity of 1 and group nothing.
 */
const calendar = (settings: Record<string, unknown> = {}) => ({
  id: 'front',
  name: 'Front',
  config: schedulingConfigFrom(settings),
})
/**
 * A booking that fromBooking turns into nothing is dropped here, because flatMap flattens the
 * empty array away.
 */
const bookings = (...rows: Parameters<typeof testBooking>[]) =>
  rows.flatMap((row) => fromBooking(testBooking(...row)) ?? [])
const [NINE, TEN, ELEVEN] = [march(3, 9), march(3, 10), march(3, 11)]

// Only Date is faked, so real timers keep running.
beforeEach(() => void vi.useFakeTimers({ now: march(2), toFake: ['Date'] }))

test('a visit that both sources list shows once, one on a removed line stays, and a link finds a booking only by an unambiguous start', () => {
  // Five rows must vanish: the second ana, the visit without an end, the booking that ana's
  // hold_id names, the one on the existing line front, and the expired one.
  const items = mergeItems(
    [
      ...testVisits(
        ['ana', NINE, TEN, { hold_id: 'held' }],
        ['ana', NINE, TEN],
        ['open-ended', NINE, TEN, { ends_at: null }],
      ),
      ...bookings(['held', NINE], ['of-a-line', NINE, { line_id: 'front' }], ['expired', NINE, { status: 'expired' }]),
      ...bookings(['alone', TEN, { line_id: 'removed' }], ['one', ELEVEN], ['other', ELEVEN]),
    ],
    ['front'],
  )
  expect(items.map(({ key }) => key)).toEqual(['a:ana', 'b:alone', 'b:one', 'b:other'])
  expect(items[0]?.formName).toBe('Intake')
  // No item has the id unknown, so the start decides: one booking starts at TEN and is found, but
  // two start at ELEVEN, which gives null rather than a guess.
  expect([TEN, ELEVEN].map((at) => focusKeyFor(items, 'unknown', new Date(at).toISOString()))).toEqual([
    'b:alone',
    null,
  ])
})

test('visits at one time form a group however the time is written, without the cancelled ones', () => {
  // One hour later on the clock but with an offset of +01:00 is the same instant as NINE, so ben
  // must land in ana's group although the strings differ.
  const withOffset = new Date(NINE + 3_600_000).toISOString().replace('.000Z', '+01:00')
  const visits = testVisits(
    ['ana', NINE, TEN],
    ['ben', NINE, TEN, { starts_at: withOffset, source: 'ai_receptionist' }],
    ['gone', NINE, TEN, { status: 'released' }],
    ['longer', NINE, ELEVEN],
  )
  // The group takes the place of its first member, ana, and ben's own entry disappears. The
  // released visit passes through untouched, and longer, which ends at another time, stays single
  // but shows its 3 places.
  const grouped = groupItems(visits, [calendar({ max_per_slot: 3 })])
  expect(grouped.map(({ id, group, places }) => [id, group?.members.length, places])).toEqual([
    ['ana', 2, undefined],
    ['gone', undefined, undefined],
    ['longer', undefined, 3],
  ])
  // The members of the group count one by one: ana, ben and longer make 3, without the released
  // visit.
  expect(weekNumbers(grouped, NINE)).toEqual({ visits: 3, byKivo: 1 })
  expect(groupItems(visits, [calendar()])).toEqual(visits)
})

test('overlapping visits share a column, and touching ones a lane', () => {
  // Given out of order on purpose, since lanes has to sort by start itself.
  const visits = testVisits(
    ['c', TEN, ELEVEN],
    ['a', NINE, TEN],
    ['b', march(3, 9, 30), march(3, 10, 30)],
    ['d', ELEVEN, march(3, 12)],
  )
  // At 10:00 lane 0 is free again but b still runs until 10:30, so c reuses lane 0 in the same
  // cluster of 2. At 11:00 both lanes have ended, so d starts a new cluster with the full width.
  expect([...lanes(visits)].map(([key, { lane, of }]) => `${key} ${lane}/${of}`)).toEqual([
    'a:a 0/2',
    'a:b 1/2',
    'a:c 0/2',
    'a:d 0/1',
  ])
})

test('the grid grows for early hours, weekend visits and a visit that ends after midnight', () => {
  const late = testVisits(['late', march(7, 23), march(8, 1)])
  // Partly used hours are shown whole: 07:30 rounds down to 7 and 19:15 up to 20.
  expect(gridHours([calendar({ weekly_hours: on([1], '07:30', '19:15') })], [])).toEqual({ from: 7, to: 20 })
  expect(gridHours([], late)).toEqual({ from: 8, to: 24 })
  // The top is (23 − 8) × 60 = 900. Of the two hours only the one before midnight is drawn, hence
  // a height of 60.
  expect(late.map((visit) => placeItem(visit, 8, 60))).toEqual([{ top: 900, height: 60 }])
  // Saturday the 7th joins because the visit starts then; Sunday the 8th doesn't, though the visit
  // ends on it.
  expect(weekDays(march(2), [], late)).toEqual([2, 3, 4, 5, 6, 7].map((day) => march(day)))
})

// Now is March 3, so March 10 falls in the next week. Day 309 of March runs over into January 3,
// 2027.
test.each([
  ['week', march(10), { title: 'Next week', sub: 'March 9 – 15' }],
  ['week', march(31), { title: 'Week of Mar 30', sub: 'Mar 30 – Apr 5' }],
  ['day', march(309), { title: 'Sunday', sub: 'January 3, 2027' }],
] as const)('the %s title %#', (view, anchor, words) => expect(spineTitle(view, anchor, NINE)).toEqual(words))

test('group texts name a clinician only when that is certain, and count who can’t get one', () => {
  const visits = testVisits(
    ['ana', NINE, TEN, { clinician_sub: 'dana' }],
    ['gone', TEN, ELEVEN, { status: 'cancelled', clinician_sub: 'sam' }],
  )
  const day = { from: '2026-03-03', to: '2026-03-03' }
  // Without listed clinicians the visits decide. The cancelled visit of sam is ignored, which
  // leaves dana as the only one; two listed clinicians leave the sub empty.
  const outOn = (...given: Parameters<typeof calendar>) =>
    clinicianOutPrefill(calendar(...given), NINE, visits, null).audience
  expect(outOn()).toEqual({ kind: 'clinician_day', clinician_sub: 'dana', ...day })
  expect(outOn({ clinician_subs: ['dana', 'sam'] })).toEqual({ kind: 'clinician_day', clinician_sub: '', ...day })
  // Working alone takes the audience of a closed day but keeps the clinician_out moment.
  expect(clinicianOutPrefill(calendar(), NINE, visits, null, true)).toMatchObject({
    moment: 'clinician_out',
    audience: { kind: 'appointments', ...day },
  })
  expect(selectedPrefill([...visits.slice(0, 1), ...bookings(['page', TEN])], 'running_late', null)).toMatchObject({
    prefill: { audience: { ids: ['ana'] } },
    leftOut: 1,
  })
})

test('where this computer’s day isn’t the practice’s, a group text names the visits of the day on screen, and each visit its own day', () => {
  const visits = testVisits(
    ['early', march(3, 1), march(3, 2), { clinician_sub: 'dana' }],
    ['late', march(3, 23), march(4), { clinician_sub: 'dana' }],
    ['next', march(4, 1), march(4, 2), { clinician_sub: 'dana' }],
  )
  // These zones lie 14 hours ahead of UTC and 11 behind, so on a computer between them the late
  // visit slips into the next day in one and the early visit into the day before in the other.
  for (const zone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
    // Those are the days on which the practice is closed.
    const days = { from: dayOf(march(3, 1), zone), to: dayOf(march(3, 23), zone) }
    const audience = { kind: 'appointment_ids', ids: ['early', 'late'], ...days }
    expect(closedDayPrefill(NINE, visits, zone)).toMatchObject({ audience })
    expect(clinicianOutPrefill(calendar(), NINE, visits, zone)).toMatchObject({ audience })
  }
  // In the computer's own zone both days agree, so the day alone is enough and no ids are named.
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  expect(closedDayPrefill(NINE, visits, timeZone).audience?.kind).toBe('appointments')
  // It stands under Tuesday, and its client comes on Monday.
  expect(visits.map((visit) => visitWeekSubtitle(visit, 'Pacific/Pago_Pago', false))[0]).toMatch(/^Mon /)
})

test('open times are ordered by moment, once for each calendar, without past or booked ones', () => {
  const slot = (start: string, name: string, available = true) => ({
    start: `2026-03-03T${start}`,
    end: '',
    time: '',
    calendar: name,
    available,
  })
  // The first slot is 17:00Z and so comes last. The two spellings of 15:00Z on calendar A are one
  // moment, and only the first is kept.
  const slots = [
    slot('09:00-08:00', 'A'),
    slot('15:00Z', 'B'),
    slot('15:00Z', 'A'),
    slot('15:00:00.000Z', 'A'),
    slot('16:00Z', 'A', false),
    slot('10:00Z', 'A'),
  ]
  expect(openAhead(slots, Date.parse('2026-03-03T12:00Z'))).toEqual([slots[2], slots[1], slots[0]])
})

test('the booking strip lists working days, keeps days off as closed, and never goes back before today', () => {
  const config = { weekly_hours: on([1, 3]), blocked_dates: ['2026-03-09'] }
  // March 3 is a Tuesday, so the next Mondays and Wednesdays are the 4th, 9th and 11th. The
  // blocked 9th stays in the list and uses up one of the three.
  expect(dayChoices(march(3), 3, config).map(({ num, closed }) => [num, closed])).toEqual([
    [4, false],
    [9, true],
    [11, false],
  ])
  // Two working days back from the 12th are the 11th and the 9th, the closed one included; seven
  // would pass today, so the result stops at March 3.
  expect([2, 7].map((count) => previousStripStart(march(12), count, config, march(3)))).toEqual([march(9), march(3)])
})

test('a calendar on the practice’s hours is booked on the practice’s days, and keeps its own time off', () => {
  const own = schedulingConfigFrom({ weekly_hours: on([1]), blocked_dates: ['2026-03-05'] })
  const range = [{ start: '09:00', end: '12:00' }]
  const hours = {
    timezone: 'America/Denver',
    weekly: { thu: range, sun: range },
    closed_days: [{ date: '2026-03-08' }],
  }
  // The calendar's own Monday hours give way to Thursday and Sunday. The 5th is closed by its own
  // blocked date, the 8th by the practice's closed day.
  const bookable = withPracticeHours(own, hours)
  expect(bookable.timezone).toBe('America/Denver')
  expect(dayChoices(march(3), 3, bookable).map(({ day, num, closed }) => [day, num, closed])).toEqual([
    ['Thu', 5, true],
    ['Sun', 8, true],
    ['Thu', 12, false],
  ])
})

// Three times 2 h 25 min is 7.25 hours, shown as 7.3.
test.each([
  [on([1, 2, 3, 4, 5]), 'Mon–Fri · 40 hrs'],
  [on([1, 3, 5], '09:00', '11:25'), 'Mon, Wed, Fri · 7.3 hrs'],
  [on([0], '09:00', '10:00'), 'Sun · 1 hr'],
])('the hours summary %#', (weekly_hours, summary) => expect(calendarHoursSummary({ weekly_hours })).toBe(summary))

test('an added range is capped before midnight and flagged if it then overlaps; days off form runs', () => {
  const weekly_hours = on([1], '20:00', '22:30')
  const added = nextRange({ weekly_hours }, 1)
  expect(added).toEqual({ day: 1, start_time: '22:00', end_time: '23:45' })
  // The added range starts at 22:00, before the first one ends at 22:30, so both are flagged. The
  // range that ends at 20:00 only touches the first and isn't.
  expect(badRanges([...weekly_hours, added, ...on([1], '19:00', '20:00')])).toEqual([...weekly_hours, added])
  const dates = ['2026-03-07', '2026-03-01', '2026-02-28', '2026-02-30', '2026-03-07']
  // February 30 doesn't exist and is dropped, the repeated March 7 counts once, and February 28
  // and March 1 are neighbours in 2026.
  expect(timeOffRanges(dates).map(rangeLabel)).toEqual(['Feb 28 – Mar 1, 2026', 'Mar 7, 2026'])
})

// The reason "constructor" is a property that plain objects inherit, so a careless lookup would
// find a function instead of falling back to the general sentence. A reason_text wins over the
// reason's own words.
test.each([
  [{ channel: 'sms', offset_hours: 168, status: 'sent', reason: 'quiet_hours_moved' }, 'Text, 1 week before', null],
  [
    { channel: 'fax', offset_hours: 48, status: 'failed', reason: 'constructor' },
    'Email, 2 days before',
    'It couldn’t be sent.',
  ],
  [
    { channel: 'sms', offset_hours: 24, reason: 'opted_out', reason_text: 'Landline.' },
    'Text, 24 h before',
    'Landline.',
  ],
])('the reminder %j', (reminder, title, reason) => expect(reminderRow(reminder, NINE)).toMatchObject({ title, reason }))

test('a reminder that can’t go out isn’t announced', () => {
  const waiting = { channel: 'email', offset_hours: 24, status: 'scheduled', send_at: new Date(NINE).toISOString() }
  expect(reminderRow(waiting, NINE).line).toMatch(/^Goes out today/)
  expect(reminderRow(waiting, NINE, { emailPaused: true }).line).toBe('Email is paused')
})

test('a queued text names tomorrow by the calendar, also on the night before clocks change', () => {
  // Now is 11:30 pm on March 7. Where clocks go forward that night, March 9 at 8:00 is 31.5 hours
  // away, yet it must count as two calendar days and show its date.
  const queued = (at: number) =>
    channelWords(
      { status: 'queued', reason: null, message: null, send_at: new Date(at).toISOString() },
      'sms',
      march(7, 23, 30),
      null,
    ).text
  expect([march(8, 8), march(9, 8)].map(queued)).toEqual([
    'Text goes at 8:00\u202fam tomorrow',
    'Text goes at 8:00\u202fam Mon, Mar 9',
  ])
})
