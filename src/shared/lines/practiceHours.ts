import { clockLabel, rangesProblem, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { HALF_HOURS, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'
import { listOf, isRecordObject, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { capitalize } from '#shared/values/words.ts'

export const DAY_KEYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const
export type DayKey = (typeof DAY_KEYS)[number]

/** Both are "HH:MM"; the end is excluded and may be "24:00". */
export interface HoursRange {
  start: string
  end: string
}

export interface ClosedDay {
  /** "YYYY-MM-DD" in the practice's zone. */
  date: string
  reason?: string
}

export interface PracticeHours {
  /** An IANA zone, or empty for the default one. */
  timezone: string
  /** A day without ranges is closed. */
  weekly: Partial<Record<DayKey, HoursRange[]>>
  closed_days: ClosedDay[]
}

const rangesOf = (value: unknown): HoursRange[] =>
  listOf(value)
    .map(recordOf)
    .map(({ start, end }) => ({ start: textOf(start), end: textOf(end) }))

function closedDayOf(value: unknown): ClosedDay {
  const day = recordOf(value)
  const reason = textOrNull(day.reason)
  return { date: textOf(day.date), ...(reason && { reason }) }
}

/** Null while the practice has saved no hours. */
export function practiceHoursOf(value: unknown): PracticeHours | null {
  if (!isRecordObject(value)) return null
  const weekly = recordOf(value.weekly)
  return {
    timezone: textOf(value.timezone),
    weekly: Object.fromEntries(DAY_KEYS.filter((day) => day in weekly).map((day) => [day, rangesOf(weekly[day])])),
    closed_days: listOf(value.closed_days).map(closedDayOf),
  }
}

/** The practice's hours and closed days in the form in which bookings have them. */
export function bookingHoursOf(hours: PracticeHours): Pick<SchedulingConfig, 'weekly_hours' | 'blocked_dates'> {
  const weekly_hours = DAY_KEYS.flatMap((key, index) =>
    (hours.weekly[key] ?? []).map(({ start, end }) => ({ day: (index + 1) % 7, start_time: start, end_time: end })),
  )
  return { weekly_hours, blocked_dates: hours.closed_days.map(({ date }) => date) }
}

/**
 * What a booking calendar on "Practice hours" offers. Its record keeps the hours that it had of its own, for the day on which
 * it returns to them, so saves must never send this.
 */
export function withPracticeHours(config: SchedulingConfig, hours: PracticeHours | null): SchedulingConfig {
  if (!hours) return config
  const { weekly_hours, blocked_dates: closed = [] } = bookingHoursOf(hours)
  return {
    ...config,
    weekly_hours,
    timezone: hours.timezone || config.timezone,
    blocked_dates: [...new Set([...closed, ...(config.blocked_dates ?? [])])],
  }
}

/** "8", "9:30"; with `ampm` "8 am". */
function shortTime(time: string, ampm: boolean): string {
  const [hour = '', minute = '00'] = time.split(':')
  const half = Number(hour) % 24 < 12 ? ' am' : ' pm'
  return `${Number(hour) % 12 || 12}${minute === '00' ? '' : `:${minute}`}${ampm ? half : ''}`
}

/** "Mon–Fri 8–6 · Sat 9–1" */
export function hoursSummary(hours: PracticeHours | null, { ampm = false } = {}): string | null {
  if (!hours) return null
  const runs: { days: string[]; text: string }[] = []
  for (const day of DAY_KEYS) {
    const ranges = hours.weekly[day] ?? []
    const text = ranges.map(({ start, end }) => `${shortTime(start, ampm)}–${shortTime(end, ampm)}`).join(', ')
    const last = runs.at(-1)
    if (last?.text === text) last.days.push(capitalize(day))
    else runs.push({ days: [capitalize(day)], text })
  }
  const open = runs.filter(({ text }) => text)
  return (
    open.map(({ days, text }) => `${[...new Set([days[0], days.at(-1)])].join('–')} ${text}`).join(' · ') || 'Closed'
  )
}

/** Whether the ranges of every day can be right; others are never saved. */
export const areSound = ({ weekly }: PracticeHours): boolean =>
  Object.values(weekly).every((ranges) => !rangesProblem(ranges))

/** The edited hours, in which a day whose ranges can't be right is still as it was. */
export const soundPart = (edited: PracticeHours, before: PracticeHours): PracticeHours => ({
  ...edited,
  weekly: Object.fromEntries(
    Object.entries(edited.weekly).map(([day, ranges]) => [
      day,
      rangesProblem(ranges) ? (before.weekly[day as DayKey] ?? []) : ranges,
    ]),
  ),
})

/** What the selects offer; "24:00" ends a day. */
export const OPENING_TIMES: Readonly<Record<keyof HoursRange, readonly string[]>> = {
  start: HALF_HOURS,
  end: [...HALF_HOURS.slice(1), '24:00'],
}

/** "9:30 am", "midnight" */
export const openingTimeLabel = (time: string): string => (time === '24:00' ? 'midnight' : clockLabel(time))

const DEFAULT_RANGE: HoursRange = { start: '08:00', end: '18:00' }

/** Offered to a practice that has saved no hours. */
export const suggestedHours = (timezone: string): PracticeHours => ({
  timezone,
  weekly: Object.fromEntries(DAY_KEYS.slice(0, 5).map((day) => [day, [DEFAULT_RANGE]])),
  closed_days: [],
})

const withDay = (hours: PracticeHours, day: DayKey, ranges: HoursRange[]): PracticeHours => ({
  ...hours,
  weekly: { ...hours.weekly, [day]: ranges },
})

/** A day that opens takes the times of the last open day before it, with its lunch break. */
export function toggleDay(hours: PracticeHours, day: DayKey, on: boolean): PracticeHours {
  const earlier = DAY_KEYS.slice(0, DAY_KEYS.indexOf(day)).findLast((one) => hours.weekly[one]?.length)
  return withDay(hours, day, on ? ((earlier && hours.weekly[earlier]) ?? [DEFAULT_RANGE]) : [])
}

/** Changes one of the day's ranges. Its other end moves along if it would end before it starts. */
export function setDayTime(
  hours: PracticeHours,
  day: DayKey,
  index: number,
  edge: keyof HoursRange,
  time: string,
): PracticeHours {
  const ranges = hours.weekly[day] ?? []
  const range = { ...(ranges[index] ?? DEFAULT_RANGE), [edge]: time }
  if (range.end <= range.start) {
    if (edge === 'start') range.end = OPENING_TIMES.end.find((end) => end > time) ?? '24:00'
    else range.start = OPENING_TIMES.start.findLast((start) => start < time) ?? '00:00'
  }
  return withDay(hours, day, ranges.with(index, range))
}

/** Another range an hour after the day's last one, such as the afternoon. A day without room for it stays as it is. */
export function addDayRange(hours: PracticeHours, day: DayKey): PracticeHours {
  const ranges = hours.weekly[day] ?? []
  const start = minutesOfTime(ranges.at(-1)?.end ?? '') + 60
  const end = Math.min(start + 120, 24 * 60)
  return start < end
    ? withDay(hours, day, [...ranges, { start: timeOfMinutes(start), end: timeOfMinutes(end) }])
    : hours
}

export const removeDayRange = (hours: PracticeHours, day: DayKey, index: number): PracticeHours =>
  withDay(hours, day, (hours.weekly[day] ?? []).toSpliced(index, 1))

const MAX_REASON = 80

export const PAST_CLOSED_DAY = 'That day is over. Check the year.'

export const CLOSED_ALL_DAY = 'Lines, automatic texts and website chat treat it as closed all day.'

/** For a day that opens again. */
export const TIME_OFF_STAYS = 'Time off on calendars stays.'

export function addClosedDay(hours: PracticeHours, date: string, reason = ''): PracticeHours {
  const words = reason.trim().slice(0, MAX_REASON)
  const others = hours.closed_days.filter((day) => day.date !== date)
  const closed_days = [...others, { date, ...(words && { reason: words }) }].toSorted((one, other) =>
    one.date.localeCompare(other.date),
  )
  return { ...hours, closed_days }
}

/** The closed days still to come. */
export const daysClosedFrom = ({ closed_days }: PracticeHours, today: string): string[] =>
  closed_days.flatMap(({ date }) => (date >= today ? date : [])).sort()

export const removeClosedDay = (hours: PracticeHours, date: string): PracticeHours => ({
  ...hours,
  closed_days: hours.closed_days.filter((day) => day.date !== date),
})

const same = (one: unknown, other: unknown) => JSON.stringify(one ?? []) === JSON.stringify(other ?? [])

/** Applies what was edited since `base` to the newest hours, so that a colleague's changes stay. */
export function mergeHours(base: PracticeHours, edited: PracticeHours, newest: PracticeHours): PracticeHours {
  const weekly = { ...newest.weekly }
  for (const day of DAY_KEYS) {
    const ranges = edited.weekly[day] ?? []
    if (!same(base.weekly[day], ranges)) weekly[day] = ranges
  }
  const dayIn = (hours: PracticeHours, date: string) => hours.closed_days.find((day) => day.date === date)
  const dates = new Set([...base.closed_days, ...edited.closed_days].map(({ date }) => date))
  const touched = [...dates].filter((date) => !same(dayIn(base, date), dayIn(edited, date)))
  const merged = touched.reduce((hours, date) => {
    const day = dayIn(edited, date)
    return day ? addClosedDay(hours, date, day.reason) : removeClosedDay(hours, date)
  }, newest)
  return {
    timezone: edited.timezone === base.timezone ? newest.timezone : edited.timezone,
    weekly,
    closed_days: merged.closed_days,
  }
}
