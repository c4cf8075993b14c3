/*
 * Holds the rules behind the hours and time off settings: summing up a week, proposing and
 * checking ranges, carrying an edit over to newer settings, and grouping days off into runs. Times
 * and dates are compared as text, so they need a zero-padded form such as “09:00”, in which text
 * order is also time order.
 */
import { BOOKING_WEEK, rangesFor, SHORT_DAY, type HoursRange, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDay, formatDay, isDay, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'
import { mergeList } from '#shared/values/mergeList.ts'
import { dots } from '#shared/values/words.ts'

type Hours = Pick<SchedulingConfig, 'weekly_hours'>

/** "Mon–Fri · 40 hrs" */
export function calendarHoursSummary({ weekly_hours }: Hours): string {
  const days = BOOKING_WEEK.filter((day) => weekly_hours.some((range) => range.day === day))
  if (days.length === 0) return 'No hours'
  // A range that ends before it starts counts as zero, so it can't take hours away from the total.
  const lengths = weekly_hours.map(({ start_time, end_time }) =>
    Math.max(0, minutesOfTime(end_time) - minutesOfTime(start_time)),
  )
  // Dividing by 6, rounding and dividing by 10 gives hours to one decimal: 2390 minutes become 398
  // and then 39.8.
  const total = Math.round(lengths.reduce((sum, minutes) => sum + minutes, 0) / 6) / 10
  const names = days.map((day) => SHORT_DAY[day])
  // The days form a run if they appear side by side in the week's order. Monday to Wednesday gets
  // a dash, while Monday, Wednesday, Friday or just two days are listed by name.
  const isRun = days.length > 2 && BOOKING_WEEK.join('').includes(days.join(''))
  return dots(isRun ? `${names[0]}–${names.at(-1)}` : names.join(', '), `${total} ${total === 1 ? 'hr' : 'hrs'}`)
}

/** The range that a day gets when it is turned on, or gets another. */
export function nextRange(config: Hours, day: number): HoursRange {
  const last = rangesFor(config, day).at(-1)
  if (!last) return { day, start_time: '09:00', end_time: '17:00' }
  // Starts an hour after the day's last range, but no later than 22:00, and lasts two hours, but
  // no later than 23:45. After 17:00 this gives 18:00 to 20:00; after 21:30 it gives 22:00 to
  // 23:45.
  const start = Math.min(minutesOfTime(last.end_time) + 60, 22 * 60)
  return { day, start_time: timeOfMinutes(start), end_time: timeOfMinutes(Math.min(start + 120, 23 * 60 + 45)) }
}

/** The ranges that end before they start or overlap another of their day. */
export const badRanges = (hours: readonly HoursRange[]): HoursRange[] =>
  hours.filter(
    (range) =>
      range.end_time <= range.start_time ||
      hours.some(
        (other) =>
          other !== range &&
          other.day === range.day &&
          other.start_time < range.end_time &&
          range.start_time < other.end_time,
      ),
  )

/** Makes a change of `before` in the newest settings. Of the hours and the days off, it replaces only the days it touched. */
export function withChange(
  before: SchedulingConfig,
  fields: Partial<SchedulingConfig>,
  newest: SchedulingConfig,
): SchedulingConfig {
  const after = { ...newest, ...fields }
  const { weekly_hours, blocked_dates } = fields
  if (weekly_hours) {
    const rangesOf = (hours: readonly HoursRange[], day: number) => hours.filter((range) => range.day === day)
    // A day is touched if its ranges differ between `before` and the edit, their order included.
    // If the edit changed Monday while the newest settings have a new Tuesday, the result takes
    // Monday from the edit and Tuesday from the newest. A day that was turned off is touched too,
    // and so drops out.
    const isTouched = ({ day }: HoursRange) =>
      JSON.stringify(rangesOf(before.weekly_hours, day)) !== JSON.stringify(rangesOf(weekly_hours, day))
    after.weekly_hours = [
      ...newest.weekly_hours.filter((range) => !isTouched(range)),
      ...weekly_hours.filter(isTouched),
    ]
  }
  if (blocked_dates)
    after.blocked_dates = mergeList(before.blocked_dates ?? [], blocked_dates, newest.blocked_dates ?? []).sort()
  return after
}

export interface DayRun {
  from: string
  to: string
}

export function timeOffRanges(dates: readonly string[]): DayRun[] {
  const runs: DayRun[] = []
  // Runs grow only from the date just before, so the dates must be sorted and free of repeats: a
  // repeated date would start a second run. The 3rd, 4th and 6th give one run of two days and one
  // of a single day.
  for (const date of [...new Set(dates)].filter(isDay).sort()) {
    const run = runs.at(-1)
    if (run && addDay(run.to) === date) run.to = date
    else runs.push({ from: date, to: date })
  }
  return runs
}

export const rangeLabel = ({ from, to }: DayRun): string =>
  from === to ? formatDay(to, 'date') : `${formatDay(from, 'monthDay')} – ${formatDay(to, 'date')}`
