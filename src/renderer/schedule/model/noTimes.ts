/*
 * Picks one sentence to explain an empty day, testing the booking window before the opening days,
 * so a closed day beyond the window is reported as too far ahead.
 */
import { isOpenOn, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDay, dayOf, formatDay } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'

/** Why a calendar offers no times on that day, "YYYY-MM-DD". */
export function whyNoTimes(config: SchedulingConfig | null | undefined, day: string, now: number): string {
  if (!config) return 'No times on this day.'
  const { advance_days_min: least, advance_days_max: most, timezone } = config
  // Today is taken in the calendar's time zone, and YYYY-MM-DD strings compare in date order.
  const [first, last] = [least, most].map((days) => addDay(dayOf(now, timezone), days))
  if (last && day > last)
    return `Too far ahead: clients can book until ${formatDay(last, 'weekdayMonthDay')}, ${plural(most, 'day')} from now.`
  if (first && day < first) return `Too soon: clients can book from ${formatDay(first, 'weekdayMonthDay')} on.`
  return isOpenOn(config, day) ? 'No times left on this day.' : 'Closed on this day.'
}
