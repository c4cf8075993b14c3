// Days are calendar days of this computer: one in which the clock changes has 23 or 25 hours.

export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
/** For spans of time; a calendar day may be an hour shorter or longer. */
export const DAY_MS = 24 * HOUR_MS

export const startOfDay = (at: number): number => new Date(at).setHours(0, 0, 0, 0)

/** Calendar days from now to that time: -1 is yesterday, 1 is tomorrow. */
export const dayOffset = (at: number, now: number, zone?: string | null): number =>
  zone
    ? (Date.parse(dayOf(at, zone)) - Date.parse(dayOf(now, zone))) / DAY_MS
    : Math.round((startOfDay(at) - startOfDay(now)) / DAY_MS)

/** The same time on the clock, whole calendar days later. */
export function addDays(at: number, days: number): number {
  const date = new Date(at)
  return date.setDate(date.getDate() + days)
}

/** The same for a day such as "2026-03-04". */
export const addDay = (day: string, days = 1): string =>
  new Date(Date.parse(day) + days * DAY_MS).toISOString().slice(0, 10)

/** Every day from the first to the last, both included. */
export function datesBetween({ from, to }: { from: string; to: string }): string[] {
  const dates: string[] = []
  for (let date = from; date <= to; date = addDay(date)) dates.push(date)
  return dates
}

/** Weeks start on Monday. */
export const startOfWeek = (at: number): number => startOfDay(addDays(at, -((new Date(at).getDay() + 6) % 7)))

/** Whether the string is a real date, such as "2026-02-28". */
export function isDay(text: string): boolean {
  const parsed = /^\d{4}-\d{2}-\d{2}$/.test(text) ? new Date(`${text}T00:00:00Z`) : null
  return parsed !== null && !Number.isNaN(parsed.getTime()) && parsed.toISOString().startsWith(text)
}

/** A time such as "13:30". */
export const HHMM = /^([01]\d|2[0-3]):[0-5]\d$/

/** Minutes since midnight for a time such as "13:30". */
export function minutesOfTime(time: string): number {
  const [hour, minute] = time.split(':')
  return Number(hour) * 60 + Number(minute)
}

export const timeOfMinutes = (minutes: number): string =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')

const STYLES = {
  /** "Monday" */
  weekday: { weekday: 'long' },
  /** "Mon" */
  shortWeekday: { weekday: 'short' },
  /** "Mar" */
  month: { month: 'short' },
  /** "March 2026" */
  longMonthYear: { month: 'long', year: 'numeric' },
  /** "March 4" */
  longMonthDay: { month: 'long', day: 'numeric' },
  /** "Mar 4" */
  monthDay: { month: 'short', day: 'numeric' },
  /** "Mon, Mar 4" */
  weekdayMonthDay: { weekday: 'short', month: 'short', day: 'numeric' },
  /** "Mon, Mar 4, 2026" */
  weekdayDate: { weekday: 'short', month: 'short', day: 'numeric', year: 'numeric' },
  /** "Monday, March 4" */
  longWeekdayMonthDay: { weekday: 'long', month: 'long', day: 'numeric' },
  /** "Mar 4, 2026" */
  date: { month: 'short', day: 'numeric', year: 'numeric' },
  /** "March 4, 2026" */
  longDate: { month: 'long', day: 'numeric', year: 'numeric' },
  /** "03/04/2026" */
  numericDate: { month: '2-digit', day: '2-digit', year: 'numeric' },
  /** "9:05 AM" */
  clock: { hour: 'numeric', minute: '2-digit' },
  /** "9:05 AM PST" */
  zonedClock: { hour: 'numeric', minute: '2-digit', timeZoneName: 'short' },
  /** "09:05" */
  clock24: { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
} satisfies Record<string, Intl.DateTimeFormatOptions>

export type DateStyle = keyof typeof STYLES

// Building a formatter costs about fifty times as much as using one.
const formatters = new Map<string, Intl.DateTimeFormat>()

/** US English, in the given IANA zone or else this computer's. An invalid time gives an empty string. */
export function formatDate(at: number, style: DateStyle, zone?: string): string {
  const offset = new Date(at).getTimezoneOffset()
  if (Number.isNaN(offset)) return ''
  // A formatter keeps the zone that it was built in, but this computer's can change while Kivo is open.
  if (zone === undefined && style !== 'zonedClock') return formatDate(at - offset * MINUTE_MS, style, 'UTC')
  const timeZone = zone ?? new Intl.DateTimeFormat().resolvedOptions().timeZone
  const key = `${style} ${timeZone}`
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat('en-US', { ...STYLES[style], timeZone })
  formatters.set(key, formatter)
  // Some ICU versions put a narrow no-break space before "AM".
  return formatter.format(at).replace(/\s/g, ' ')
}

/** Formats a calendar day such as "2026-03-04", which is the same day in every zone. */
export const formatDay = (day: string, style: DateStyle): string =>
  isDay(day) ? formatDate(Date.parse(day), style, 'UTC') : ''

/** "Wed, Jan 6", "Wed, Jan 6 and Thu, Jan 7", "Wed, Jan 6 and 4 more days" */
export function dayNames([first = '', second, ...more]: readonly string[]): string {
  const name = formatDay(first, 'weekdayMonthDay')
  if (!second) return name
  return `${name} and ${more.length > 0 ? `${more.length + 1} more days` : formatDay(second, 'weekdayMonthDay')}`
}

/** The calendar day of a time: "2026-03-04". */
export const dayOf = (at: number, zone?: string): string =>
  formatDate(at, 'numericDate', zone).replace(/^(\d+)\/(\d+)\/(\d+)$/, '$3-$1-$2')

export const sameYear = (at: number, now: number): boolean => new Date(at).getFullYear() === new Date(now).getFullYear()

/** "Mar 4", and "Mar 4, 2025" in another year. */
export const shortDate = (at: number, now: number): string => formatDate(at, sameYear(at, now) ? 'monthDay' : 'date')

/** The heading of a day in a list that looks back: "Today", "Yesterday", "Monday", "Mar 4", "Mar 4, 2025". */
export function dayLabel(at: number, now: number): string {
  const offset = dayOffset(at, now)
  if (offset >= 0) return 'Today'
  if (offset === -1) return 'Yesterday'
  return offset >= -6 ? formatDate(at, 'weekday') : shortDate(at, now)
}

/** "9:05 am", or "Yesterday 9:05 am". */
export const dayAndTimeLabel = (at: number, now: number): string =>
  dayOffset(at, now) >= 0 ? timeLabel(at) : `${dayLabel(at, now)} ${timeLabel(at)}`

/** "9:05 am". Local times skip the formatter, because a full page writes hundreds of them. */
export function timeLabel(at: number, zone?: string): string {
  const date = new Date(at)
  const hour = date.getHours()
  if (zone || Number.isNaN(hour)) return formatDate(at, 'clock', zone).toLowerCase()
  return `${hour % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hour < 12 ? 'am' : 'pm'}`
}

/** "PST" */
export const zoneName = (at: number, zone: string): string =>
  formatDate(at, 'zonedClock', zone).replace(/^.*?[AP]M /, '')

/** "PST" where that zone's clock shows another time than this computer's, else empty. */
export const zoneIfOther = (at: number, zone: string | null | undefined): string =>
  !zone || timeLabel(at, zone) === timeLabel(at) ? '' : zoneName(at, zone)

/**
 * A time on the clock of that zone: "5:00 pm", and "5:00 pm PST" where this computer's clock shows another time. While the
 * zone isn't known, this computer's.
 */
export const timeInZone = (at: number, zone: string | null | undefined): string =>
  `${timeLabel(at, zone ?? undefined)} ${zoneIfOther(at, zone)}`.trimEnd()

/**
 * "10:00 am PST" beside a time on this computer's clock, "Mon 4:00 pm PST" where it is another day there; empty where the two
 * clocks agree.
 */
export function otherClock(at: number, zone: string | null | undefined): string {
  if (!zone || !zoneIfOther(at, zone)) return ''
  const time = timeInZone(at, zone)
  return dayOf(at, zone) === dayOf(at) ? time : `${formatDate(at, 'shortWeekday', zone)} ${time}`
}

/** "Tue Mar 4, 2:30 pm" */
export const apptLabel = (at: number, zone?: string): string =>
  `${formatDate(at, 'shortWeekday', zone)} ${formatDate(at, 'monthDay', zone)}, ${timeLabel(at, zone)}`

/** The same on the screens of a practice, which name a zone that isn't this computer's: "Tue Mar 4, 2:30 pm PST". */
export const apptInZone = (at: number, zone: string | null | undefined): string =>
  `${apptLabel(at, zone ?? undefined)} ${zoneIfOther(at, zone)}`.trimEnd()

/** "Today 9:05 am", "Tue 9:05 am" within the last six days, else "Mar 3". */
export function shortWhen(at: number, now: number): string {
  if (dayOffset(at, now) === 0) return `Today ${timeLabel(at)}`
  return at <= now && now - at < 6 * DAY_MS ? `${formatDate(at, 'shortWeekday')} ${timeLabel(at)}` : shortDate(at, now)
}

/** "00:00", "00:30" and so on to "23:30" */
export const HALF_HOURS: readonly string[] = Array.from(
  { length: 48 },
  (_, index) => `${String(Math.floor(index / 2)).padStart(2, '0')}:${index % 2 ? '30' : '00'}`,
)
