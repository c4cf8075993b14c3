/*
 * Runs the three checks against a faked bridge on which the same visits lie on two calendars and
 * one booking page. Everything is in UTC, and Monday is the only open day.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { schedulingConfigFrom } from '#shared/schedule/booking.ts'

import { outsideCalendarHours, outsidePageHours, outsidePracticeHours } from './bookedOutside.ts'

/**
 * Months count from 0, so 2 is March: `utc(9, 15)` is Monday, 9 March 2026, at 15:00.
 */
const utc = (day: number, hour: number) => new Date(Date.UTC(2026, 2, day, hour)).toISOString()

// Tuesday noon, so the visits on the 9th are still ahead. Only `Date` is faked; real timers keep
// running.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse(utc(3, 12)), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const closingAt = (end: string): PracticeHours => ({
  timezone: 'UTC',
  weekly: { mon: [{ start: '09:00', end }] },
  closed_days: [],
})

const until = (end_time: string) =>
  schedulingConfigFrom({ timezone: 'UTC', weekly_hours: [{ day: 1, start_time: '09:00', end_time }] })

test('whoever shortens the hours reads how many visits lay inside them before, on the calendars and pages they are for', async () => {
  const visit = (id: string, hour: number) => ({
    id,
    starts_at: utc(9, hour),
    ends_at: utc(9, hour + 1),
    status: 'confirmed',
  })
  // When closing moves from 17:00 to 15:00, the visits at 15 and 16 fall out. The one at 19 was
  // outside before, and the one at 10 stays inside.
  const getSchedulingAppointments = vi.fn<typeof window.kivo.lines.getSchedulingAppointments>(
    // Two were outside all along, or still are inside.
    async (id) => [15, 16, 19, 10].map((hour) => visit(`${id}${hour}`, hour)) as never,
  )
  playKivo({
    lines: {
      list: async () => ['own', 'practice'].map((id) => ({ id })) as never,
      // Each line's id doubles as its source of hours, so only “practice” follows the practice.
      getScheduling: async (id) => ({ form_id: 'form', data: until('17:00'), hours_source: id }) as never,
      getSchedulingAppointments,
    },
    lineControls: { hours: async () => ({ hours: closingAt('15:00') }) },
    schedule: {
      formsBookings: async () =>
        [
          { hold_id: 'page', slot_start: utc(9, 16), slot_end: utc(9, 17), status: 'confirmed', form_name: 'Intake' },
        ] as never,
    },
  })
  const two = {
    text: '2 visits are booked outside these hours',
    path: expect.stringContaining('appointment=practice15'),
  }
  expect(await outsidePracticeHours(closingAt('17:00'), closingAt('15:00'))).toEqual(two)
  const config = until('17:00')
  // The config is the same on both sides. Only the source changes, from own hours until 17:00 to
  // the practice's until 15:00.
  expect(
    await outsideCalendarHours('practice', { hoursSource: 'own', config }, { hoursSource: 'practice', config }),
  ).toEqual(two)
  expect(await outsidePageHours('Intake', config, until('15:00'))).toMatchObject({
    text: '1 visit is booked outside these hours',
  })
  // Longer hours push nobody out.
  expect(await outsidePageHours('Intake', until('15:00'), config)).toBeNull()

  getSchedulingAppointments.mockClear()
  // Neither a day off, even on the day of the visits, nor another zone changes the weekly hours,
  // so the visits aren't even read.
  for (const other of [{ blocked_dates: ['2026-03-09'] }, { timezone: 'Asia/Tokyo' }])
    expect(await outsidePageHours('Intake', config, { ...config, ...other })).toBeNull()
  expect(getSchedulingAppointments).not.toHaveBeenCalled()
})
