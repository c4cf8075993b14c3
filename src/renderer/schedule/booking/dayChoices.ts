/*
 * Turns a calendar's weekly hours into the strip of days to choose from, and finds where the strip
 * before it starts. Without a config there are no working days.
 */
import { dayNumber, dayShort } from '#renderer/schedule/model/scheduleWords.ts'
import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDays, dayOf } from '#shared/time/day.ts'

/**
 * Bounds the search, so a calendar with no weekly hours yields an empty list.
 */
const MOST_DAYS = 70

type Config = Pick<SchedulingConfig, 'weekly_hours' | 'blocked_dates'> | null | undefined

function workingDays(from: number, direction: 1 | -1, count: number, config: Config): number[] {
  const days = Array.from({ length: MOST_DAYS }, (_, steps) => addDays(from, direction * steps))
  return days.filter((at) => config?.weekly_hours.some(({ day }) => day === new Date(at).getDay())).slice(0, count)
}

/** The next working days, days off among them. */
export const dayChoices = (from: number, count: number, config: Config) =>
  workingDays(from, 1, count, config).map((at) => ({
    at,
    date: dayOf(at),
    day: dayShort(at),
    num: dayNumber(at),
    closed: config?.blocked_dates?.includes(dayOf(at)) ?? false,
  }))

/**
 * With hours from Monday to Friday, a count of 5 and a Monday as `from`, this gives the Monday
 * before, or `floor` if that is later.
 */
export const previousStripStart = (from: number, count: number, config: Config, floor: number): number =>
  Math.max(floor, workingDays(addDays(from, -1), -1, count, config).at(-1) ?? floor)
