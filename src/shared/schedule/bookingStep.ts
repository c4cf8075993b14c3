import type { LineRecord, LineScheduling } from '#shared/lines/lines.ts'
import { bookingHoursOf, withPracticeHours, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { HHMM, isDay } from '#shared/time/day.ts'
import { listOf, numberOrNull, recordOf, textOrNull, textsIn } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'

// The rules for a form's booking step: defaults from a calendar, editing its hours, problems and summaries.
import {
  ADVANCE_MAX,
  ADVANCE_MIN,
  BOOKING_WEEK,
  BUFFERS,
  hoursIn,
  rangesFor,
  rangesProblem,
  schedulingConfigFrom,
  SHORT_DAY,
  SLOT_LENGTHS,
  validTz,
  type HoursRange,
  type HoursSource,
  type SchedulingConfig,
} from './booking.ts'

const ALLOWED = [
  ['slot_duration_minutes', SLOT_LENGTHS],
  ['buffer_minutes', BUFFERS],
  ['advance_days_min', ADVANCE_MIN],
  ['advance_days_max', ADVANCE_MAX],
] as const

type StepSettings = Partial<
  Pick<SchedulingConfig, 'timezone' | 'weekly_hours' | 'blocked_dates' | (typeof ALLOWED)[number][0]>
>

/** Settings that haven't been checked yet. */
type CalendarSettings = { readonly [Key in keyof SchedulingConfig]?: unknown }

export interface BookingCalendar {
  lineId: string
  name: string
  enabled: boolean
  hoursSource: HoursSource
  practiceSummary: string | null
  /** As clients can book it: with the practice's hours, if it follows those. */
  config: CalendarSettings
}

/** Null while booking isn't set up for the line. */
export function bookingCalendarOf(
  line: Pick<LineRecord, 'id' | 'display_name' | 'telnyx_number'>,
  { form_id, data, enabled, hours_source: hoursSource = 'own', practice_hours_summary }: LineScheduling,
  hours: PracticeHours | null,
): BookingCalendar | null {
  if (!form_id || !data) return null
  return {
    lineId: line.id,
    name: line.display_name || line.telnyx_number,
    enabled,
    hoursSource,
    practiceSummary: practice_hours_summary ?? null,
    config: hoursSource === 'practice' ? withPracticeHours(schedulingConfigFrom(data), hours) : data,
  }
}

/** What a practice has for a new booking step. */
export interface PracticeBooking {
  /** Null until one is chosen. */
  timezone: string | null
  /** Null until some are saved. */
  hours: PracticeHours | null
  calendars: readonly BookingCalendar[]
  /** Whether the service lets a booking step use a line's calendar. */
  linkSupported: boolean
}

export interface HoursProblems {
  /** Nobody has chosen the time zone of the step's hours. */
  noZone: boolean
  /** The step has no weekly hours at all. */
  none: boolean
  days: Record<number, string>
}

export const pick = (allowed: readonly number[], value: unknown) => allowed.find((one) => one === value)

/** One bad range makes the whole list count as absent. */
export function validHours(value: unknown): HoursRange[] | undefined {
  const hours = hoursIn(value)
  const passes = ({ day, start_time, end_time }: HoursRange) =>
    BOOKING_WEEK.includes(day) && HHMM.test(start_time) && HHMM.test(end_time) && end_time > start_time
  return hours.length > 0 && hours.every(passes) ? hours : undefined
}

const withoutMidnight = (end_time: string) => (end_time === '24:00' ? '23:59' : end_time)

/** Those of a calendar's settings that a booking step may have. */
function stepSettingsFrom(calendar: CalendarSettings | null | undefined): StepSettings {
  const hours = hoursIn(calendar?.weekly_hours)
  const weekly_hours = validHours(hours.map((range) => ({ ...range, end_time: withoutMidnight(range.end_time) })))
  const blocked_dates = textsIn(calendar?.blocked_dates).filter(isDay)
  const settings: StepSettings = {
    ...(validTz(calendar?.timezone) && { timezone: calendar.timezone }),
    ...(weekly_hours && { weekly_hours }),
    ...(blocked_dates.length > 0 && { blocked_dates }),
  }
  for (const [key, allowed] of ALLOWED) {
    const value = pick(allowed, calendar?.[key])
    if (value !== undefined) settings[key] = value
  }
  return settings
}

/** The settings of a form's booking step; null for a form without one. */
export function bookingSettingsIn(formSpec: unknown): Record<string, unknown> | null {
  const steps = listOf(recordOf(formSpec).elements).map(recordOf)
  const step = steps.find(({ type }) => type === 'scheduling')
  return step ? recordOf(step.scheduling_config) : null
}

function withSettings<Spec>(formSpec: Spec, change: (settings: Record<string, unknown>) => void): Spec {
  const changed = structuredClone(formSpec)
  const settings = bookingSettingsIn(changed)
  if (settings) change(settings)
  return changed
}

/** The form with another list of days on which its booking step takes nobody. */
export const withDaysOff = <Spec>(formSpec: Spec, change: (daysOff: string[]) => string[]): Spec =>
  withSettings(formSpec, (settings) => {
    settings.blocked_dates = change(textsIn(settings.blocked_dates)).sort()
  })

export const hasWaitlist = (config: CalendarSettings | null | undefined): boolean => config?.waitlist_enabled === true

export const withWaitlist = <Spec>(formSpec: Spec, on: boolean): Spec =>
  withSettings(formSpec, (settings) => {
    settings.waitlist_enabled = on
  })

type WithHours = Pick<SchedulingConfig, 'weekly_hours'>

/** A day that is turned on copies the hours of the first other day. */
export function setBookingDay<Config extends WithHours>(config: Config, day: number, on: boolean): Config {
  const others = config.weekly_hours.filter((range) => range.day !== day)
  if (!on) return { ...config, weekly_hours: others }
  const { start_time = '09:00', end_time = '17:00' } = others[0] ?? {}
  const all = { weekly_hours: [...others, { day, start_time, end_time }] }
  return { ...config, weekly_hours: BOOKING_WEEK.flatMap((weekday) => rangesFor(all, weekday)) }
}

/** `index` counts the day's ranges in start order; the range keeps its place in the stored list. */
export function setBookingRange<Config extends WithHours>(
  config: Config,
  day: number,
  index: number,
  patch: Partial<Omit<HoursRange, 'day'>>,
): Config {
  const target = rangesFor(config, day)[index]
  if (!target) return config
  return { ...config, weekly_hours: config.weekly_hours.map((one) => (one === target ? { ...one, ...patch } : one)) }
}

type WithLink = Pick<CalendarSettings, 'calendar_line_id'>

export const linkedCalendarId = (config: WithLink | null | undefined) => textOrNull(config?.calendar_line_id)

export function bookingHoursProblems(config: WithHours & WithLink & { timezone?: unknown }): HoursProblems {
  const days: HoursProblems['days'] = {}
  if (linkedCalendarId(config)) return { noZone: false, none: false, days }
  for (const day of BOOKING_WEEK) {
    const ranges = rangesFor(config, day).map(({ start_time, end_time }) => ({ start: start_time, end: end_time }))
    const problem = rangesProblem(ranges)
    if (problem) days[day] = problem
  }
  return { noZone: !validTz(config.timezone), none: config.weekly_hours.length === 0, days }
}

/** "9", "1:30": a 12-hour clock without am or pm. */
export const shortTime = (time: string): string =>
  `${Number(time.slice(0, 2)) % 12 || 12}${time.endsWith(':00') ? '' : time.slice(2)}`

/** "Mon–Fri 9–5 · Sat 10–2" */
export function weeklyHoursLine(hours: unknown): string {
  const config = { weekly_hours: hoursIn(hours) }
  const groups: { first: number; last: number; text: string }[] = []
  for (const day of BOOKING_WEEK) {
    const text = rangesFor(config, day)
      .map(({ start_time, end_time }) => `${shortTime(start_time)}–${shortTime(end_time)}`)
      .join(', ')
    const group = groups.at(-1)
    if (group?.text === text) group.last = day
    else groups.push({ first: day, last: day, text })
  }
  const lines = groups.map(
    ({ first, last, text }) => text && `${SHORT_DAY[first]}${last === first ? '' : `–${SHORT_DAY[last]}`} ${text}`,
  )
  return dots(...lines) || 'No hours'
}

export const calendarHoursLine = ({ hoursSource, practiceSummary, config }: BookingCalendar): string =>
  (hoursSource === 'practice' && practiceSummary?.trim()) || weeklyHoursLine(config.weekly_hours)

export function calendarRulesLine({ config }: BookingCalendar): string | null {
  const length = numberOrNull(config.slot_duration_minutes) ?? 0
  const gap = numberOrNull(config.buffer_minutes) ?? 0
  return length > 0 ? dots(`${length}-minute appointments`, gap > 0 && `${gap}-minute gap`) : null
}

/** The clients' page reads the waitlist from the step, so a linked step has the calendar's. */
export const linkToCalendar = <Config extends object>(config: Config, calendar: BookingCalendar): Config => ({
  ...config,
  ...stepSettingsFrom(calendar.config),
  waitlist_enabled: hasWaitlist(calendar.config),
  calendar_line_id: calendar.lineId,
})

/**
 * How a new booking step begins: on a line's calendar, so that no time is booked twice. Without one it has the practice's
 * hours. Without a zone the step can't be published: this computer's may not be where the clients are.
 */
export function firstStepSettings<Config extends object>(
  own: Config,
  { timezone, hours, calendars, linkSupported }: PracticeBooking,
): Config & { timezone: string } {
  const config = { ...own, timezone: timezone ?? '' }
  const calendar = calendars.find(({ enabled }) => enabled) ?? calendars[0]
  if (calendar && linkSupported) return linkToCalendar(config, calendar)
  return { ...config, ...stepSettingsFrom(calendar?.config ?? (hours && bookingHoursOf(hours))) }
}

/** `calendars` is null until they have loaded. */
export function calendarLinkProblem(config: WithLink, calendars: readonly BookingCalendar[] | null): string | null {
  const id = linkedCalendarId(config)
  const isGone = id !== null && calendars !== null && !calendars.some(({ lineId }) => lineId === id)
  return isGone ? 'Choose a calendar for the booking step.' : null
}
