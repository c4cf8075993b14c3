// The settings of a line's booking calendar, which a form's booking step shares.
import { dayOf, formatDate, MINUTE_MS, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

export interface HoursRange {
  /** 0 is Sunday. */
  day: number
  /** "HH:MM" */
  start_time: string
  end_time: string
}

export type HoursSource = 'practice' | 'own'

export interface SchedulingConfig {
  clinician_sub?: string
  slot_duration_minutes: number
  buffer_minutes: number
  advance_days_min: number
  advance_days_max: number
  weekly_hours: HoursRange[]
  blocked_dates?: string[]
  timezone: string
  display_timezone?: 'practice' | 'client'
  modality_options?: ('in_person' | 'virtual' | 'phone')[]
  clinician_subs?: string[]
  max_per_slot?: number
  waitlist_enabled?: boolean
  reminder_hours_before?: number[]
  accent_color?: string
  /** A booking step that names a line takes that line's settings. */
  calendar_line_id?: string
  hours_source?: HoursSource
  video_link?: string | null
}

export const SLOT_LENGTHS = [15, 30, 45, 60, 90, 120] as const
export const BUFFERS = [0, 5, 10, 15, 30] as const
export const ADVANCE_MIN = [0, 1] as const
export const ADVANCE_MAX = [7, 14, 30, 60, 90] as const

export const BOOKING_WEEK = [1, 2, 3, 4, 5, 6, 0]
export const BOOKING_DAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
export const SHORT_DAY = BOOKING_DAY_NAMES.map((name) => name.slice(0, 3))

export const CAPACITY_OPTIONS = Array.from({ length: 20 }, (_, index) => ({
  value: index + 1,
  label: index === 0 ? '1 client' : `Up to ${index + 1} clients`,
}))

export const capacityOf = (config: Pick<SchedulingConfig, 'max_per_slot'> | null | undefined): number =>
  config?.max_per_slot ?? 1

/** Two therapists who share a calendar may take its places for one client each, who would then meet in one video room. */
export const groupHint = (capacity: number): string =>
  `Group visits: up to ${capacity} clients can book the same time. All who pick video get the same link, and meet there.`

/** Where another line’s calendar can be booked too: each knows only of its own visits, even if one person has both. */
export const OTHER_CALENDAR_HINT =
  'Clients may book times here that are taken on another calendar. Whoever sees clients from both needs different hours on each.'

const TIMEZONES = [
  { value: 'America/New_York', label: 'Eastern Time' },
  { value: 'America/Chicago', label: 'Central Time' },
  { value: 'America/Denver', label: 'Mountain Time' },
  { value: 'America/Phoenix', label: 'Mountain Time · Arizona' },
  { value: 'America/Los_Angeles', label: 'Pacific Time' },
  { value: 'America/Anchorage', label: 'Alaska Time' },
  { value: 'Pacific/Honolulu', label: 'Hawaii Time' },
]

/** The usual zones, followed by the stored one if it is none of them. */
export const timezoneOptions = (current: string | null | undefined) =>
  !current || TIMEZONES.some(({ value }) => value === current)
    ? TIMEZONES
    : [...TIMEZONES, { value: current, label: current.replaceAll('_', ' ') }]

/** What every page calls a time zone. */
export const timezoneName = (zone: string): string =>
  timezoneOptions(zone).find(({ value }) => value === zone)?.label ?? ''

export function validTz(value: unknown): value is string {
  if (typeof value !== 'string' || !value.trim()) return false
  try {
    return formatDate(0, 'clock', value) !== ''
  } catch {
    return false
  }
}

export const QUARTER_HOURS = Array.from({ length: 96 }, (_, index) => timeOfMinutes(index * 15))

/** "13:30" gives "1:30 pm", and what isn't a time stays as it is. */
export function clockLabel(time: string): string {
  const [, hours = '', minutes = ''] = /^(\d{1,2}):(\d{1,2})$/.exec(time) ?? []
  if (!hours) return time
  return `${Number(hours) % 12 || 12}:${minutes.padStart(2, '0')} ${Number(hours) % 24 < 12 ? 'am' : 'pm'}`
}

/** One weekday's ranges, earliest first. */
export const rangesFor = ({ weekly_hours }: Pick<SchedulingConfig, 'weekly_hours'>, day: number): HoursRange[] =>
  weekly_hours.filter((range) => range.day === day).sort((a, b) => a.start_time.localeCompare(b.start_time))

/** What is wrong with the ranges of one day: none may end before it starts, or overlap another. */
export function rangesProblem(ranges: readonly { start: string; end: string }[]): string | null {
  const inOrder = ranges.toSorted((one, other) => one.start.localeCompare(other.start))
  if (inOrder.some(({ start, end }) => end <= start)) return 'Ends before it starts.'
  return inOrder.some(({ start }, index) => start < (inOrder[index - 1]?.end ?? '')) ? 'Times overlap.' : null
}

type OpenHours = Pick<SchedulingConfig, 'weekly_hours' | 'blocked_dates'>

/** The ranges in which a calendar is open on that day, "YYYY-MM-DD"; none on a day off. */
const rangesOn = (config: OpenHours, day: string): HoursRange[] =>
  config.blocked_dates?.includes(day) ? [] : rangesFor(config, new Date(day).getUTCDay())

/** Whether the hours, less the time off, leave anything on that day. */
export const isOpenOn = (config: OpenHours, day: string): boolean => rangesOn(config, day).length > 0

/** Whether a visit from `start` to `end` lies in the open hours. */
export function isWithinHours(config: OpenHours & { timezone: string }, start: number, end: number): boolean {
  const from = minutesOfTime(formatDate(start, 'clock24', config.timezone))
  const until = from + (end - start) / MINUTE_MS
  return rangesOn(config, dayOf(start, config.timezone)).some(
    ({ start_time, end_time }) => minutesOfTime(start_time) <= from && until <= minutesOfTime(end_time),
  )
}

export const hoursIn = (value: unknown): HoursRange[] =>
  listOf(value)
    .map(recordOf)
    .map(({ day, start_time, end_time }) => ({
      day: numberOrNull(day) ?? -1,
      start_time: textOf(start_time),
      end_time: textOf(end_time),
    }))

/** A calendar's settings as the service sent them. Members that Kivo doesn't know stay, since saves send them back. */
export function schedulingConfigFrom(data: Record<string, unknown>): SchedulingConfig {
  return {
    ...data,
    slot_duration_minutes: numberOrNull(data.slot_duration_minutes) ?? 60,
    buffer_minutes: numberOrNull(data.buffer_minutes) ?? 0,
    advance_days_min: numberOrNull(data.advance_days_min) ?? 1,
    advance_days_max: numberOrNull(data.advance_days_max) ?? 30,
    weekly_hours: hoursIn(data.weekly_hours),
    timezone: textOrNull(data.timezone) ?? 'America/Chicago',
    ...('blocked_dates' in data && { blocked_dates: textsIn(data.blocked_dates) }),
  }
}
