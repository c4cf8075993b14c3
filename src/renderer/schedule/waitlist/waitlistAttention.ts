// What the schedule shares with Today: when the waitlist was last seen, and the last time that opened up on each calendar.
import { useState } from 'react'

import { keepItem } from '#renderer/data/kept/keptItems.ts'
import { tellPages, usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import { listOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

/**
 * Carries no data: whoever hears it reads the marks from storage again.
 */
const WAITLIST_ATTENTION_EVENT = 'kivo:waitlist-attention'
const STORAGE_KEY = 'kivo.waitlistMarks'

export interface WaitlistOpening {
  calendarId: string
  /** When the practice was told. */
  at: number
  slotStart: string | null
}

/**
 * Reads storage at each use and keeps no copy. Broken JSON or storage that can't be reached gives
 * an empty record instead of an error.
 */
function stored(): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}'))
  } catch {
    return {}
  }
}

function store(marks: { seenAt: number } | { openings: WaitlistOpening[] }): void {
  // Both kinds of marks share one item, so the new one is spread over what is stored. Otherwise
  // noting an opening would wipe `seenAt`, and the reverse.
  keepItem(STORAGE_KEY, JSON.stringify({ ...stored(), ...marks }))
  // Must follow the write, because listeners read storage as soon as they hear of it.
  tellPages(WAITLIST_ATTENTION_EVENT, null)
}

// Another practice has its own.
onReset(() => localStorage.removeItem(STORAGE_KEY))

const waitlistSeenAt = (): number | null => numberOrNull(stored().seenAt)

/** Newest first. */
const waitlistOpenings = (): WaitlistOpening[] =>
  listOf(stored().openings)
    .map(recordOf)
    .flatMap(({ calendarId, at, slotStart }) => {
      // Stored text can have any shape, so an opening without a usable calendar or time is
      // dropped.
      const [id, time] = [textOrNull(calendarId), numberOrNull(at)]
      return id && time ? { calendarId: id, at: time, slotStart: textOrNull(slotStart) } : []
    })

export const markWaitlistSeen = (): void => store({ seenAt: Date.now() })

const openingsElsewhere = (calendarId: string) =>
  waitlistOpenings().filter((opening) => opening.calendarId !== calendarId)

/**
 * Replaces the calendar's earlier opening and puts the new one first, which keeps one for each
 * calendar: with A and B stored, noting B gives B, A.
 */
export const noteWaitlistOpening = (calendarId: string, at: number, slotStart: string | null): void =>
  store({ openings: [{ calendarId, at, slotStart }, ...openingsElsewhere(calendarId)] })

/** Somebody was offered the time. */
export const settleWaitlistOpening = (calendarId: string): void => store({ openings: openingsElsewhere(calendarId) })

/**
 * While the waitlist has never been seen, 0 stands in, so an opening at any present-day time is
 * pending.
 */
export const openingPending = ({ at }: WaitlistOpening, seenAt: number | null): boolean => at > (seenAt ?? 0)

const readMarks = () => ({ seenAt: waitlistSeenAt(), openings: waitlistOpenings() })

export function useWaitlistMarks() {
  const [marks, setMarks] = useState(readMarks)
  usePageEvent(WAITLIST_ATTENTION_EVENT, () => setMarks(readMarks()))
  return marks
}
