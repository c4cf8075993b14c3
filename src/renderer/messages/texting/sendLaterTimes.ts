import { inQuietHours, type QuietHours } from '#shared/messages/bulkTexts.ts'
import {
  addDay,
  DAY_MS,
  dayOf,
  dayOffset,
  formatDate,
  HOUR_MS,
  MINUTE_MS,
  otherClock,
  startOfDay,
  timeLabel,
} from '#shared/time/day.ts'
import { instantOf } from '#shared/time/wallClock.ts'

const STEP_MINUTES = 15
const MINUTES_OF_DAY = 24 * 60
const SHORTEST_LEAD_MS = 5 * MINUTE_MS
const REACH_DAYS = 7
const DEFAULT_TIME = '09:00'

export const SEND_LATER_HINT = 'From 5 minutes to 7 days from now, in this computer’s time.'

/** A local day as "YYYY-MM-DD" and the minutes after its midnight. */
export interface DayAndMinutes {
  day: string
  minutes: number
}

export const sendLaterAt = (day: string, minutes: number): number => new Date(`${day}T00:00`).setMinutes(minutes)

const minutesOf = (at: number) => new Date(at).getHours() * 60 + new Date(at).getMinutes()

export const dayAndMinutesOf = (at: number): DayAndMinutes => ({ day: dayOf(at), minutes: minutesOf(at) })

/** Why the service wouldn't accept a text for that time; null when it would. */
export function sendLaterError(at: number, now: number): 'too-soon' | 'too-far' | null {
  if (!(at >= now + SHORTEST_LEAD_MS)) return 'too-soon'
  return at > now + REACH_DAYS * DAY_MS ? 'too-far' : null
}

export function sendLaterTimes(day: string, now: number): { value: number; label: string }[] {
  return Array.from({ length: MINUTES_OF_DAY / STEP_MINUTES }, (_, step) => step * STEP_MINUTES).flatMap((value) => {
    const at = sendLaterAt(day, value)
    // The hour that is skipped when the clocks go forward would show twice.
    const exists = minutesOf(at) === value
    return exists && !sendLaterError(at, now) ? { value, label: timeLabel(at) } : []
  })
}

/** Noon keeps to the right calendar day when the clocks change. */
const noonAfter = (days: number, now: number) => startOfDay(now) + days * DAY_MS + 12 * HOUR_MS

const dayWords = (at: number, now: number) =>
  ['Today', 'Tomorrow'][dayOffset(at, now)] ?? formatDate(at, 'weekdayMonthDay')

export function sendLaterDays(now: number): { value: string; label: string }[] {
  return Array.from({ length: REACH_DAYS + 1 }, (_, days) => noonAfter(days, now))
    .map((noon) => ({ value: dayOf(noon), label: dayWords(noon, now) }))
    .filter(({ value }) => sendLaterTimes(value, now).length > 0)
}

/** Tomorrow at 9:00 where the clients are, which always lies between the shortest lead and the longest reach. */
export const defaultSendLater = (now: number, zone: string | null): DayAndMinutes =>
  dayAndMinutesOf(instantOf({ date: addDay(dayOf(now, zone ?? undefined)), time: DEFAULT_TIME }, zone))

/** What the practice's clock shows at the chosen time, if that isn't this computer's, or if the practice is quiet then. */
export function sendLaterNote(at: number, zone: string | null, window: QuietHours | null): string {
  const theirs = otherClock(at, zone)
  if (!inQuietHours(window, zone, at)) return theirs && `That’s ${theirs} at your practice.`
  return theirs ? `That’s ${theirs} at your practice, in its quiet hours.` : 'That’s in your practice’s quiet hours.'
}

/** "Thu, Mar 5 at 9:00 am". It names the date, so it stays true on a screen that is left open overnight. */
export const scheduledWhen = (at: number): string => `${formatDate(at, 'weekdayMonthDay')} at ${timeLabel(at)}`
