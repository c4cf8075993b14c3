/*
 * Works out which start times a calendar can offer on a day. Opening ranges are turned from the
 * calendar's time zone into moments, cut into evenly spaced slots, and compared with the booked
 * visits from the records. Taken slots stay in the day's list, marked as unavailable; the search
 * for the next times walks day by day and keeps the available ones.
 */
import { capacityOf, rangesFor, type SchedulingConfig } from '#shared/schedule/booking.ts'
import type { OpenSlot, OpenTimes } from '#shared/schedule/schedule.ts'
import { addDay, dayOf, formatDate, MINUTE_MS, minutesOfTime } from '#shared/time/day.ts'
import type { World } from '#standin/world.ts'

import { bookedTimes } from './records.ts'

/** The moment at which a zone's clock shows that day and time. */
export function momentIn(zone: string, day: string, time: string): number {
  // Day and time are first read as if they were UTC, then shifted by the zone's offset. For 09:00
  // in Chicago in winter, 09:00Z shows as 03:00 there, so the guess moves six hours on to 15:00Z,
  // which shows as 09:00 and needs no second shift.
  const wanted = Date.parse(day) + minutesOfTime(time) * MINUTE_MS
  const shown = (at: number) => Date.parse(`${dayOf(at, zone)}T${formatDate(at, 'clock24', zone)}Z`)
  // The second step corrects a first guess that lay on the other side of a clock change.
  const guess = wanted + (wanted - shown(wanted))
  return guess + (wanted - shown(guess))
}

export function openTimesOn(world: World, calendarId: string, settings: SchedulingConfig, day: string): OpenTimes {
  const { timezone, slot_duration_minutes, buffer_minutes, advance_days_min, advance_days_max } = settings
  const today = dayOf(world.now(), timezone)
  const ranges = rangesFor(settings, new Date(day).getUTCDay())
  // Days compare correctly as text because they are written year first. Both ends count: with 1
  // and 30, tomorrow is bookable and so is the thirtieth day ahead.
  const bookable = day >= addDay(today, advance_days_min) && day <= addDay(today, advance_days_max)
  if (!bookable || ranges.length === 0 || settings.blocked_dates?.includes(day)) return { closed: true, slots: [] }

  const [length, gap] = [slot_duration_minutes * MINUTE_MS, buffer_minutes * MINUTE_MS]
  const booked = bookedTimes(world, calendarId)
  const slots: OpenSlot[] = []
  for (const { start_time, end_time } of ranges) {
    // The visit must end within the range, but its buffer may run past it. With 09:00 to 17:00, 45
    // minutes and a 15-minute buffer, the limit is 16:15 and the starts run hourly from 09:00 to
    // 16:00.
    const last = momentIn(timezone, day, end_time) - length
    for (let at = momentIn(timezone, day, start_time); at <= last; at += length + gap) {
      if (at <= world.now()) continue
      // The buffer is kept on both sides. With those lengths, a visit from 10:00 to 10:45 leaves
      // the 09:00 and 11:00 starts free, since both comparisons are strict.
      const inTheWay = booked.filter(
        (one) => Date.parse(one.starts_at) < at + length + gap && Date.parse(one.ends_at) + gap > at,
      )
      // Where capacity is above one, a slot can be shared by visits that start at the same moment.
      // With a capacity of three, two visits at 10:00 leave 10:00 available, but a single one at
      // 10:30 blocks it.
      slots.push({
        start: new Date(at).toISOString(),
        end: new Date(at + length).toISOString(),
        time: formatDate(at, 'clock', timezone),
        available: inTheWay.length < capacityOf(settings) && inTheWay.every((one) => Date.parse(one.starts_at) === at),
      })
    }
  }
  return { closed: false, slots }
}

/** The next times that a caller would be offered. */
export function nextOpenTimes(world: World, lineId: string, settings: SchedulingConfig, count = 6): string[] {
  const today = dayOf(world.now(), settings.timezone)
  const times: string[] = []
  // Starting from today is harmless, as openTimesOn gives no slots for days before
  // advance_days_min.
  for (let ahead = 0; ahead <= settings.advance_days_max && times.length < count; ahead++) {
    const { slots } = openTimesOn(world, lineId, settings, addDay(today, ahead))
    times.push(...slots.flatMap(({ start, available }) => (available ? start : [])))
  }
  // Days are added whole, so the list can overshoot: four times and then eight make twelve, cut
  // back to count.
  return times.slice(0, count)
}
