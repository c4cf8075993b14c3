import { validTz } from '#shared/booking.ts'
import { dayOf, formatDate, timeLabel } from '#shared/day.ts'
import type { OpenSlot } from '#shared/schedule.ts'

import { dayShort } from './scheduleWords.ts'

/**
 * The service writes a slot's time on the calendar's clock, but the grid shows this computer's. Where the two differ,
 * the slot is written on this computer's too, with its zone, and with its weekday if that isn't the day asked for.
 */
export function slotTime({ start, time }: OpenSlot, day: string, calendarZone: string | undefined): string {
  const at = Date.parse(start)
  const sameDay = dayOf(at) === day
  if (time && sameDay && validTz(calendarZone) && timeLabel(at) === timeLabel(at, calendarZone))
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
