import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import { useWaitlist } from '#renderer/schedule/waitlist/useWaitlist.ts'
import {
  openingPending,
  useWaitlistMarks,
  type WaitlistOpening,
} from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { waitlistCounts, waitlistFor } from '#renderer/schedule/waitlist/waitlistRules.ts'
import type { WaitlistEntry } from '#shared/schedule.ts'

export interface WaitlistOpeningRow {
  at: number
  waiting: number
  /** Null for the booking pages' calendar. */
  lineId: string | null
  calendarId: string
  /** Null when the practice wasn't told which time it is. */
  slotStart: string | null
  entries: WaitlistEntry[]
}

/** The last time that opened up, while nobody has looked at the waitlist since and someone is waiting for it. */
export function useWaitlistOpening(now: number) {
  const { opening, seenAt } = useWaitlistMarks()
  const hasPassed = Date.parse(opening?.slotStart ?? '') <= now
  const pending = openingPending(opening, seenAt) && !hasPassed
  const { data = [], loading, failed, stale, reload } = useWaitlist(pending)

  function rowOf({ at, calendarId, slotStart }: WaitlistOpening): WaitlistOpeningRow | null {
    const waiting = waitlistCounts(data).byCalendar.get(calendarId) ?? 0
    if (waiting === 0) return null
    return {
      at,
      waiting,
      lineId: calendarId === FORMS_CALENDAR ? null : calendarId,
      calendarId,
      slotStart,
      entries: waitlistFor(data, calendarId),
    }
  }

  return { row: opening && pending ? rowOf(opening) : null, loading, failed: pending && (failed || stale), reload }
}
