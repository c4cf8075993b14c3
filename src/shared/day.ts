// Days are calendar days of this computer: one in which the clock changes has 23 or 25 hours.

export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
/** For spans of time; a calendar day may be an hour shorter or longer. */
export const DAY_MS = 24 * HOUR_MS

export const startOfDay = (at: number): number => new Date(at).setHours(0, 0, 0, 0)

/** Calendar days from now to that time: -1 is yesterday, 1 is tomorrow. */
export const dayOffset = (at: number, now: number): number => Math.round((startOfDay(at) - startOfDay(now)) / DAY_MS)

/** Whether the text names a day that exists, such as "2026-02-28". */
export function isDay(text: string): boolean {
  const parsed = /^\d{4}-\d{2}-\d{2}$/.test(text) ? new Date(`${text}T00:00:00Z`) : null
  return parsed !== null && !Number.isNaN(parsed.getTime()) && parsed.toISOString().startsWith(text)
}

const WEEKDAY = new Intl.DateTimeFormat('en-US', { weekday: 'long' })
const MONTH_AND_DAY = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' })

/** The heading of a day in a list that looks back: "Today", "Yesterday", "Monday", "Mar 4". */
export function dayLabel(at: number, now: number): string {
  const offset = dayOffset(at, now)
  if (offset >= 0) return 'Today'
  if (offset === -1) return 'Yesterday'
  return (offset >= -6 ? WEEKDAY : MONTH_AND_DAY).format(at)
}

/** "9:05 am" */
export function timeLabel(at: number): string {
  const date = new Date(at)
  const hour = date.getHours()
  return `${hour % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hour < 12 ? 'am' : 'pm'}`
}
