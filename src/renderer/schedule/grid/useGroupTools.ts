/*
 * Decides which ways of texting several booked clients the schedule offers at the moment, handing
 * back a callback where one applies and null where it doesn't. The only state is the set of picked
 * keys: null means selection mode is off, while an empty set means it is on with nothing picked.
 * Callbacks build a prefill from the visits and pass it to openGroupText.
 */
import { useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { openGroupText } from '#renderer/messages/group/openGroupText.ts'
import { useBulkAvailable } from '#renderer/messages/group/useGroupTexts.ts'
import type { Calendar } from '#renderer/schedule/calendars.ts'
import { expandItems, startingOn } from '#renderer/schedule/model/gridGeometry.ts'
import {
  clinicianOutPrefill,
  closedDayPrefill,
  groupVisitPrefill,
  selectedPrefill,
  type PickMoment,
} from '#renderer/schedule/model/prefills.ts'
import { dayNumber, dayShort } from '#renderer/schedule/model/scheduleWords.ts'
import { worksAlone } from '#shared/clients/contacts.ts'
import { useToast } from '#ui/useToast.ts'

const NONE: ReadonlySet<string> = new Set()

interface Shown {
  view: 'day' | 'week'
  days: readonly number[]
  today: number
  items: readonly ScheduleItem[]
  /** Those of every calendar, whichever one is shown. */
  allItems: readonly ScheduleItem[]
  zone: string | null
  /** The line calendar that the filter names. */
  calendar: Calendar | undefined
  onStartSelecting: () => void
}

/** The ways to text several booked clients at once. A tool that doesn't apply is null. */
export function useGroupTools({ view, days, today, items, allItems, zone, calendar, onStartSelecting }: Shown) {
  const toast = useToast()
  const available = useBulkAvailable() === true
  const { data: users = [] } = usePracticeUsers(available)
  // Null outside selection mode.
  const [picked, setPicked] = useState<ReadonlySet<string> | null>(null)
  // Picks are matched against the items now shown, so a picked key that is no longer among them
  // drops out of both the count and the text.
  const pickedItems = items.filter(({ key }) => picked?.has(key))
  // In week view this is today if the week holds it, otherwise undefined, which turns the out tool
  // off.
  const day = view === 'day' ? days[0] : days.find((one) => one === today)
  const inDayView = available && view === 'day' && picked === null

  function textPicked(moment: PickMoment) {
    // pickedItems was computed during this render, so leaving selection mode first doesn't empty
    // it.
    setPicked(null)
    const { prefill, leftOut } = selectedPrefill(pickedItems, moment, zone)
    const [are, those] = leftOut === 1 ? ['isn’t', 'them'] : ['aren’t', 'those']
    if (leftOut > 0) toast.info(`${leftOut} booked on a booking page ${are} included. Text ${those} one by one.`)
    openGroupText(prefill)
  }

  function startSelecting() {
    setPicked(NONE)
    onStartSelecting()
  }

  return {
    out:
      available && calendar && day
        ? {
            label: day === today ? 'Out today' : `Out ${dayShort(day)} ${dayNumber(day)}`,
            // Takes allItems because the text of someone who works alone covers the day's visits
            // on every calendar.
            run: () => openGroupText(clinicianOutPrefill(calendar, day, allItems, zone, worksAlone(users))),
          }
        : null,
    messageDay:
      inDayView && day && startingOn(items, day).some(({ status }) => isLive(status))
        ? () => openGroupText(closedDayPrefill(day, allItems, zone))
        : null,
    messageGroup: available ? (group: ScheduleItem) => openGroupText(groupVisitPrefill(group)) : null,
    startSelecting: inDayView && items.length > 0 ? startSelecting : null,
    stopSelecting: () => setPicked(null),
    selecting: picked !== null,
    picked: picked ?? NONE,
    pickedCount: expandItems(pickedItems).length,
    togglePick: (key: string) =>
      setPicked((current) => {
        // new Set(null) is empty, so a toggle outside selection mode starts it with that one key.
        const next = new Set(current)
        return next.delete(key) ? next : next.add(key)
      }),
    // Empties the picks but stays in selection mode; null stays null.
    clearPicks: () => setPicked((current) => current && NONE),
    textPicked,
  }
}
