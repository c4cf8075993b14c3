import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import type { Bookable } from '#renderer/lines/hours/bookingForms.ts'
import { isTimeOpen } from '#renderer/lines/hours/isTimeOpen.ts'
import { calendarTargets } from '#renderer/schedule/waitlist/offerWords.ts'
import { useWaitlist } from '#renderer/schedule/waitlist/useWaitlist.ts'
import {
  openingPending,
  useWaitlistMarks,
  type WaitlistOpening,
} from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { waitlistCounts, waitlistFor } from '#renderer/schedule/waitlist/waitlistRules.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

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

const NONE: WaitlistOpening[] = []

interface Opening extends WaitlistOpening {
  /** Where it could be offered: of the booking pages nobody tells on which one the time opened up. */
  on: Bookable[]
}

/** Somebody may have booked it meanwhile, and a visit on a day off is cancelled without its time opening up. */
async function openOnes(openings: readonly Opening[]): Promise<WaitlistOpening[]> {
  const isOpen = await Promise.all(
    openings.map(async ({ slotStart, on }) => {
      if (!slotStart) return true
      const areOpen = await Promise.all(on.map((one) => isTimeOpen(one, Date.parse(slotStart))))
      return areOpen.includes(true)
    }),
  )
  return openings.filter((_opening, place) => isOpen[place])
}

/** The last time that opened up on each calendar, while nobody has looked at the waitlist since and someone may want it. */
export function useWaitlistOpenings(now: number) {
  const { openings: marked, seenAt } = useWaitlistMarks()
  const pending = marked.filter(
    (opening) => openingPending(opening, seenAt) && !(Date.parse(opening.slotStart ?? '') <= now),
  )
  const isPending = pending.length > 0
  const waitlist = useWaitlist(isPending)
  const { data: entries = [] } = waitlist
  const openings = pending.map((opening): Opening => ({
    ...opening,
    on: calendarTargets(opening.calendarId, entries).map(({ ids }) => ids),
  }))
  const open = useLoad({
    key: ['schedule', 'openings', openings.map(({ slotStart, on }) => [slotStart, on])],
    load: () => openOnes(openings),
    enabled: isPending,
    live: { pollMs: 5 * MINUTE_MS },
  })

  function rowOf({ at, calendarId, slotStart }: WaitlistOpening): WaitlistOpeningRow | [] {
    const waiting = waitlistCounts(entries).byCalendar.get(calendarId) ?? 0
    const onCalendar = waitlistFor(entries, calendarId)
    // Once somebody was offered this time, a colleague has seen to it.
    const hadOthers = onCalendar.length > 0 && onCalendar.every(({ offered_at }) => Date.parse(offered_at ?? '') < at)
    if (waiting === 0 && !hadOthers) return []
    const lineId = calendarId === FORMS_CALENDAR ? null : calendarId
    return { at, waiting, lineId, calendarId, slotStart, entries: onCalendar }
  }

  return {
    rows: (isPending ? (open.data ?? NONE) : NONE).flatMap(rowOf),
    entriesOn: (calendarId: string) => waitlistFor(entries, calendarId),
    loading: isPending && (waitlist.loading || open.loading),
    failed: isPending && (waitlist.failed || waitlist.stale || open.failed || open.stale),
    reload: () => Promise.all([waitlist.reload(), open.reload()]),
  }
}
