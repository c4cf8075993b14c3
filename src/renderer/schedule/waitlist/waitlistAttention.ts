// Two marks that the schedule shares with Today: when the waitlist was last seen, and the last time that opened up.
import { useState } from 'react'

import { keepItem } from '#renderer/data/keptItems.ts'
import { tellPages, usePageEvent } from '#renderer/data/pageEvents.ts'
import { onReset } from '#renderer/data/resets.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/read.ts'

const WAITLIST_ATTENTION_EVENT = 'kivo:waitlist-attention'
const STORAGE_KEY = 'kivo.waitlistMarks'

export interface WaitlistOpening {
  calendarId: string
  /** When the practice was told. */
  at: number
  slotStart: string | null
}

function stored(): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}'))
  } catch {
    return {}
  }
}

function store(marks: { seenAt: number } | { opening: WaitlistOpening }): void {
  keepItem(STORAGE_KEY, JSON.stringify({ ...stored(), ...marks }))
  tellPages(WAITLIST_ATTENTION_EVENT, null)
}

// Another practice has its own.
onReset(() => localStorage.removeItem(STORAGE_KEY))

const waitlistSeenAt = (): number | null => numberOrNull(stored().seenAt)

function waitlistOpening(): WaitlistOpening | null {
  const opening = recordOf(stored().opening)
  const [calendarId, at] = [textOrNull(opening.calendarId), numberOrNull(opening.at)]
  return calendarId && at ? { calendarId, at, slotStart: textOrNull(opening.slotStart) } : null
}

export const markWaitlistSeen = (): void => store({ seenAt: Date.now() })

export const noteWaitlistOpening = (calendarId: string, at: number, slotStart: string | null): void =>
  store({ opening: { calendarId, at, slotStart } })

export const openingPending = (opening: WaitlistOpening | null, seenAt: number | null): boolean =>
  opening !== null && opening.at > (seenAt ?? 0)

const readMarks = () => ({ seenAt: waitlistSeenAt(), opening: waitlistOpening() })

export function useWaitlistMarks() {
  const [marks, setMarks] = useState(readMarks)
  usePageEvent(WAITLIST_ATTENTION_EVENT, () => setMarks(readMarks()))
  return marks
}
