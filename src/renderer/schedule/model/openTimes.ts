import { validTz } from '#shared/schedule/booking.ts'
import type { OpenSlot } from '#shared/schedule/schedule.ts'
import { dayOf, formatDate, HOUR_MS, timeLabel } from '#shared/time/day.ts'

import { dayShort } from './scheduleWords.ts'

/**
 * The service writes a slot's time on the calendar's clock, but the grid shows this computer's. Where the two differ,
 * the slot is written on this computer's too, with its zone, and with its weekday if that isn't the day asked for. So
 * are the times that come twice when the clocks go back.
 */
export function slotTime({ start, time }: OpenSlot, day: string, calendarZone: string | undefined): string {
  const at = Date.parse(start)
  const sameDay = dayOf(at) === day
  const comesTwice = [at - HOUR_MS, at + HOUR_MS].some((other) => timeLabel(other) === timeLabel(at))
  if (time && sameDay && !comesTwice && validTz(calendarZone) && timeLabel(at) === timeLabel(at, calendarZone))
    return time.toLowerCase()
  const local = formatDate(at, 'zonedClock').replace(/[AP]M/, (half) => half.toLowerCase())
  return sameDay ? local : `${dayShort(at)} ${local}`
}

/** The available slots after now, earliest first, one for each time and calendar. */
export function openAhead<Slot extends OpenSlot & { calendar: string }>(slots: readonly Slot[], now: number): Slot[] {
  const compare = (a: Slot, b: Slot) =>
    Date.parse(a.start) - Date.parse(b.start) || a.calendar.localeCompare(b.calendar)
  const ahead = slots.filter(({ available, start }) => available && Date.parse(start) > now).sort(compare)
  return ahead.filter((slot, index) => ahead.findIndex((other) => compare(slot, other) === 0) === index)
}
