import { expect, test } from 'vitest'

import type { SchedulingConfig } from '#shared/schedule/booking.ts'

import {
  addBookingRange,
  removeBookingRange,
  setBlockedDates,
  setVisitType,
  videoLinkProblem,
} from './bookingProperties.ts'

const until = (end_time: string): SchedulingConfig => ({
  slot_duration_minutes: 60,
  buffer_minutes: 0,
  advance_days_min: 1,
  advance_days_max: 30,
  timezone: 'America/Chicago',
  weekly_hours: [{ day: 1, start_time: '09:00', end_time }],
})

test.each([
  { end: '17:00', adds: [['18:00', '19:00']] },
  { end: '22:30', adds: [['23:00', '23:45']] },
  { end: '23:15', adds: [] },
])('another range after a day that ends at $end', ({ end, adds }) => {
  const config = until(end)
  const longer = addBookingRange(config, 1)
  expect(longer.weekly_hours.slice(1).map((range) => [range.start_time, range.end_time])).toEqual(adds)
  expect(longer === config).toBe(adds.length === 0)
  expect(removeBookingRange(longer, 1, 1).weekly_hours).toEqual(config.weekly_hours)
})

test('a step keeps a visit type, and only real days off in order', () => {
  const config = until('17:00')
  expect(setVisitType(config, 'in_person', false)).toBe(config)
  expect(setVisitType({ ...config, modality_options: ['phone'] }, 'virtual', true).modality_options).toEqual([
    'virtual',
    'phone',
  ])
  const days = ['2027-03-02', '2027-02-30', '2027-01-04', '2027-03-02']
  expect(setBlockedDates(config, days).blocked_dates).toEqual(['2027-01-04', '2027-03-02'])
  expect(setBlockedDates({ ...config, blocked_dates: days }, [])).toEqual(config)
})

test.each([
  ['', true],
  ['https://video.example.com/room', true],
  ['http://video.example.com/room', false],
  ['https://someone:secret@video.example.com', false],
  [`https://video.example.com/${'a'.repeat(500)}`, false],
])('the video link %s', (video_link, isFine) =>
  expect(videoLinkProblem({ ...until('17:00'), video_link }) === null).toBe(isFine),
)
