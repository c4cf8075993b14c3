import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import { useWaitlist } from '#renderer/schedule/waitlist/useWaitlist.ts'
import { openingPending, useWaitlistMarks } from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { waitlistFor } from '#renderer/schedule/waitlist/waitlistRules.ts'
import type { WaitlistEntry } from '#shared/schedule.ts'

export interface WaitlistOpeningRow {
  at: number
  waiting: number
  /** Null for the booking pages' calendar. */
  lineId: string | null
  calendarId: string
  /** Null once the time has passed. */
  slotStart: string | null
  entries: WaitlistEntry[]
}

/** The last time that opened up, while nobody has looked at the waitlist since and someone is waiting for it. */
export function useWaitlistOpening(now: number): WaitlistOpeningRow | null {
  const { opening, seenAt } = useWaitlistMarks()
  const pending = openingPending(opening, seenAt)
  const { data = [] } = useWaitlist(pending)
  if (!opening || !pending) return null
  const { at, calendarId, slotStart } = opening
  const entries = waitlistFor(data, calendarId)
  if (entries.length === 0) return null
  return {
    at,
    waiting: entries.length,
    lineId: calendarId === FORMS_CALENDAR ? null : calendarId,
    calendarId,
    slotStart: Date.parse(slotStart ?? '') > now ? slotStart : null,
    entries,
  }
}
