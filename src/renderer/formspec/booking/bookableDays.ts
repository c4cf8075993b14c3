// Days are "YYYY-MM-DD" on the client's own calendar.
import { rangesFor, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDay, dayOf, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'

import type { BookingSlot } from './bookingValue.ts'

const MAX_DAYS = 120
const MAX_CHUNK_DAYS = 30

const weekdayOf = (day: string) => new Date(day).getUTCDay()

export const dayOfSlot = ({ start }: Pick<BookingSlot, 'start'>): string => dayOf(Date.parse(start))

export function bookableDates(config: SchedulingConfig, now = Date.now()): string[] {
  const today = dayOf(now)
  const days: string[] = []
  if (config.weekly_hours.length === 0) return days
  for (
    let ahead = config.advance_days_min ?? 0;
    ahead <= (config.advance_days_max ?? 30) && days.length < MAX_DAYS;
    ahead++
  ) {
    const day = addDay(today, ahead)
    if (rangesFor(config, weekdayOf(day)).length > 0 && !config.blocked_dates?.includes(day)) days.push(day)
  }
  return days
}

/** The days on which a line's calendar may have times. Only the service knows which of them it offers. */
export const calendarDays = (now = Date.now()): string[] =>
  Array.from({ length: MAX_DAYS }, (_, ahead) => addDay(dayOf(now), ahead))

/** Splits ordered days into ranges that one request may ask for. */
export function rangeChunks(days: readonly string[]): { from: string; to: string }[] {
  const chunks: { from: string; to: string }[] = []
  for (const day of days) {
    const last = chunks.at(-1)
    if (last && day < addDay(last.from, MAX_CHUNK_DAYS)) last.to = day
    else chunks.push({ from: day, to: day })
  }
  return chunks
}

/** Every time that the weekly hours allow, as local times. Only for previews: nothing here knows what is booked. */
export function slotsFromHours(config: SchedulingConfig, day: string): BookingSlot[] {
  const length = config.slot_duration_minutes
  const step = length + config.buffer_minutes
  if (!(length > 0 && step > 0)) return []
  const at = (minutes: number) => `${day}T${timeOfMinutes(minutes)}:00`
  const slots: BookingSlot[] = []
  for (const { start_time, end_time } of rangesFor(config, weekdayOf(day))) {
    for (let start = minutesOfTime(start_time); start + length <= minutesOfTime(end_time); start += step) {
      slots.push({ start: at(start), end: at(start + length), available: true })
    }
  }
  return slots
}
