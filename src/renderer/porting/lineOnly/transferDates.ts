import { shortUtcDate } from '#renderer/porting/portStages.ts'
import { DAY_MS } from '#shared/time/day.ts'

// In the language of the computer, as the rest of the line-only build.
const LONG_DATE = { weekday: 'long', month: 'long', day: 'numeric' } as const
const WITH_TIME = { ...LONG_DATE, hour: 'numeric', minute: '2-digit' } as const
const DAY_ALONE = { ...LONG_DATE, timeZone: 'UTC' } as const

/** A day without a time is midnight UTC, which is the evening before in the Americas. */
const isDayAlone = (at: number) => at % DAY_MS === 0

/** "Monday, November 3 at 10:30 AM" */
export function longDateTime(iso: string): string {
  const at = Date.parse(iso)
  if (Number.isNaN(at)) return ''
  return new Date(at).toLocaleString(undefined, isDayAlone(at) ? DAY_ALONE : WITH_TIME)
}

/** "Nov 3" */
export function moveDay(iso: string | null): string {
  const at = Date.parse(iso ?? '')
  if (Number.isNaN(at)) return ''
  return isDayAlone(at)
    ? shortUtcDate(iso)
    : new Date(at).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
}
