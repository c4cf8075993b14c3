import type { SchedulingConfig } from '#shared/booking.ts'
import { isOpenOn } from '#shared/booking.ts'
import { addDay, dayOf, formatDay } from '#shared/day.ts'
import { plural } from '#shared/words.ts'

/** Why a calendar offers no times on that day, "YYYY-MM-DD". */
export function whyNoTimes(config: SchedulingConfig | null | undefined, day: string, now: number): string {
  if (!config) return 'No times on this day.'
  const { advance_days_min: least, advance_days_max: most, timezone } = config
  const [first, last] = [least, most].map((days) => addDay(dayOf(now, timezone), days))
  if (last && day > last)
    return `Too far ahead: this calendar can be booked up to ${plural(most, 'day')} ahead, until ${formatDay(last, 'weekdayMonthDay')}.`
  if (first && day < first)
    return `Too soon: this calendar can be booked from ${formatDay(first, 'weekdayMonthDay')} on.`
  return isOpenOn(config, day) ? 'No times left on this day.' : 'Closed on this day.'
}
