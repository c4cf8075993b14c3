import { addDays, dayOffset, startOfDay, timeLabel } from '#shared/time/day.ts'

const QUIET_HOUR = 2
const REMIND_HOUR = 9
/** A time before this hour belongs to the night of the day before. */
const NIGHT_ENDS_HOUR = 6

export const GENERIC_RELEASE_NOTES = 'Fixes and improvements.'

const atHour = (day: number, hour: number): number => new Date(startOfDay(day)).setHours(hour)

/** The next 2:00 am, when a downloaded update installs by itself. */
export function nextQuietTime(now: number): number {
  const today = atHour(now, QUIET_HOUR)
  return today > now ? today : atHour(addDays(now, 1), QUIET_HOUR)
}

export const nextMorning = (now: number): number => atHour(addDays(now, 1), REMIND_HOUR)

const isNightly = (at: number) => new Date(at).getHours() < NIGHT_ENDS_HOUR
const nightDay = (at: number) => (isNightly(at) ? addDays(at, -1) : at)

/** "tonight at 2:00 am", "tomorrow at 9:00 am", "Wed night at 2:00 am" */
export function describeInstallTime(at: number, now: number): string {
  if (at <= now) return 'as soon as no one is using the computer'
  const clock = timeLabel(at)
  const day = nightDay(at)
  const weekday = new Date(day).toLocaleDateString('en-US', { weekday: 'short' })
  if (isNightly(at)) {
    const nights = dayOffset(day, nightDay(now))
    return `${nights <= 0 ? 'tonight' : nights === 1 ? 'tomorrow night' : `${weekday} night`} at ${clock}`
  }
  const days = dayOffset(at, now)
  return `${days <= 0 ? 'today' : days === 1 ? 'tomorrow' : weekday} at ${clock}`
}

/** "2:00 am" */
export const quietTimeLabel = (): string => timeLabel(nextQuietTime(0))
