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
  /** 0 if everybody was offered another time before. Whoever came too late for it is still on the waitlist. */
  waiting: number
  /** Null for the booking pages' calendar. */
  lineId: string | null
  calendarId: string
  /** Null when the practice wasn't told which time it is. */
  slotStart: string | null
  entries: WaitlistEntry[]
}

/** The last time that opened up, while nobody has looked at the waitlist since and someone may want it. */
export function useWaitlistOpening(now: number) {
  const { opening, seenAt } = useWaitlistMarks()
  const hasPassed = Date.parse(opening?.slotStart ?? '') <= now
  const pending = openingPending(opening, seenAt) && !hasPassed
  const { data = [], loading, failed, stale, reload } = useWaitlist(pending)

  function rowOf({ at, calendarId, slotStart }: WaitlistOpening): WaitlistOpeningRow | null {
    const waiting = waitlistCounts(data).byCalendar.get(calendarId) ?? 0
    const entries = waitlistFor(data, calendarId)
    // Once somebody was offered this time, a colleague has seen to it.
    const hadOthers = entries.length > 0 && entries.every(({ offered_at }) => Date.parse(offered_at ?? '') < at)
    if (waiting === 0 && !hadOthers) return null
    return {
      at,
      waiting,
      lineId: calendarId === FORMS_CALENDAR ? null : calendarId,
      calendarId,
      slotStart,
      entries,
    }
  }

  return { row: opening && pending ? rowOf(opening) : null, loading, failed: pending && (failed || stale), reload }
}
