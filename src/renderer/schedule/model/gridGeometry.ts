import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { capacityOf, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDays, HOUR_MS, MINUTE_MS, minutesOfTime, startOfDay } from '#shared/time/day.ts'

const MIN_BLOCK_PX = 22

interface Calendar {
  id: string
  config: SchedulingConfig | null
}

export interface GridHours {
  from: number
  /** The hour after the last one shown. */
  to: number
}

export function startingOn(items: readonly ScheduleItem[], day: number): ScheduleItem[] {
  const from = startOfDay(day)
  const until = addDays(from, 1)
  return items.filter(({ start }) => start >= from && start < until)
}

export const expandItems = (items: readonly ScheduleItem[]): ScheduleItem[] =>
  items.flatMap((item) => item.group?.members ?? item)

/** The item that a link to an appointment means. A booking has another id, so it is recognised by its start. */
export function focusKeyFor(items: readonly ScheduleItem[], appointmentId: string, at: string | null): string | null {
  const named = items.find(({ id }) => id === appointmentId)
  const bookings = items.filter(({ kind, start }) => kind === 'booking' && start === Date.parse(at ?? ''))
  return named?.key ?? (bookings.length === 1 ? bookings[0]?.key : null) ?? null
}

/** Gathers the appointments that share a time on a calendar with several places. */
export function groupItems(items: readonly ScheduleItem[], calendars: readonly Calendar[]): ScheduleItem[] {
  const capacities = new Map(calendars.map(({ id, config }) => [id, capacityOf(config)]))
  const timeOf = ({ calendarId, start, end }: ScheduleItem) => `g:${calendarId}:${start}:${end}`
  const capacityFor = ({ kind, status, calendarId }: ScheduleItem) =>
    kind === 'appointment' && isLive(status) ? (capacities.get(calendarId) ?? 1) : 1

  const groups = new Map<string, ScheduleItem[]>()
  for (const item of items)
    if (capacityFor(item) > 1) groups.set(timeOf(item), [...(groups.get(timeOf(item)) ?? []), item])

  return items.flatMap((item) => {
    const [capacity, members] = [capacityFor(item), groups.get(timeOf(item))]
    if (capacity <= 1 || !members) return item
    if (members[0] !== item) return []
    return members.length === 1
      ? { ...item, places: capacity }
      : { ...item, key: timeOf(item), group: { members, capacity } }
  })
}

/** Each item's lane among those it overlaps with, and the number of lanes of that cluster. */
export function lanes(dayItems: readonly ScheduleItem[]): Map<string, { lane: number; of: number }> {
  const placed = new Map<string, { lane: number; of: number }>()
  let cluster: { lane: number; of: number }[] = []
  let laneEnds: number[] = []
  // The grid draws the two halves of a repeated hour in one place, so compare the times that a clock on the wall shows.
  const onClock = dayItems.map(({ key, start, end }) => {
    const shift = new Date(start).getTimezoneOffset() * MINUTE_MS
    return { key, start: start - shift, end: end - shift }
  })
  for (const { key, start, end } of onClock.sort((a, b) => a.start - b.start)) {
    if (laneEnds.every((laneEnd) => laneEnd <= start)) [cluster, laneEnds] = [[], []]
    const free = laneEnds.findIndex((laneEnd) => laneEnd <= start)
    const place = { lane: free < 0 ? laneEnds.length : free, of: 1 }
    laneEnds[place.lane] = end
    cluster.push(place)
    for (const other of cluster) other.of = laneEnds.length
    placed.set(key, place)
  }
  return placed
}

const hoursOf = (calendars: readonly Calendar[]) => calendars.flatMap(({ config }) => config?.weekly_hours ?? [])

export const daysOfWeek = (weekStart: number): number[] =>
  Array.from({ length: 7 }, (_, day) => addDays(weekStart, day))

/** Monday to Friday, and a weekend day that has hours or visits. */
export function weekDays(weekStart: number, calendars: readonly Calendar[], items: readonly ScheduleItem[]): number[] {
  const working = new Set([1, 2, 3, 4, 5, ...hoursOf(calendars).map(({ day }) => day)])
  return daysOfWeek(weekStart).filter((day) => working.has(new Date(day).getDay()) || startingOn(items, day).length > 0)
}

/** Hours on the wall clock, so that a day with a clock change lines up with the others. */
function clockHours(at: number): number {
  const date = new Date(at)
  return date.getHours() + date.getMinutes() / 60
}

export function gridHours(calendars: readonly Calendar[], items: readonly ScheduleItem[]): GridHours {
  let [from, to] = [8, 19]
  for (const { start_time, end_time } of hoursOf(calendars)) {
    from = Math.min(from, Math.floor(minutesOfTime(start_time) / 60))
    to = Math.max(to, Math.ceil(minutesOfTime(end_time) / 60))
  }
  for (const { start, end } of items) {
    from = Math.min(from, Math.floor(clockHours(start)))
    to = Math.max(to, startOfDay(end) > start ? 24 : Math.ceil(clockHours(end)))
  }
  return { from, to: Math.min(24, to) }
}

/** A block that runs past midnight is cut there. */
export function placeItem({ start, end }: Pick<ScheduleItem, 'start' | 'end'>, fromHour: number, hourPx: number) {
  const hours = Math.min((end - start) / HOUR_MS, 24 - clockHours(start))
  return { top: (clockHours(start) - fromHour) * hourPx, height: Math.max(MIN_BLOCK_PX, hours * hourPx) }
}

/** Null unless one of the days is today and the time lies within the grid's hours. */
export function nowOffset(
  now: number,
  days: readonly number[],
  { from, to }: GridHours,
  hourPx: number,
): number | null {
  const hour = clockHours(now)
  return days.includes(startOfDay(now)) && hour >= from && hour <= to ? (hour - from) * hourPx : null
}
