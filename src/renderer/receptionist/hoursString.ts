import { DAY_KEYS } from '#shared/lines/practiceHours.ts'
import { capitalize } from '#shared/values/words.ts'

/** One range of opening hours on some days of the week. */
export interface DayHours {
  days: readonly string[]
  start: string
  end: string
}

/** "Mon, Tue 09:00–17:00", as the AI is told. Empty without a day. */
export const formatHoursString = ({ days, start, end }: DayHours): string =>
  days.length > 0 ? `${days.map(capitalize).join(', ')} ${start}–${end}` : ''

/** What the AI is told of a practice that has no opening day. */
export const NEVER_OPEN = 'Closed every day'

/** Takes what it finds in the text, and leaves the rest as it is. */
export function parseHoursString(text: string, before: DayHours): DayHours {
  if (text === NEVER_OPEN) return { ...before, days: [] }
  const days = DAY_KEYS.filter((day) => text.toLowerCase().includes(day))
  const [, start = before.start, end = before.end] = /(\d\d:\d\d)\s*[-–]\s*(\d\d:\d\d)/.exec(text) ?? []
  return { days: days.length > 0 ? days : before.days, start, end }
}
