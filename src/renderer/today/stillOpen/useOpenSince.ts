import { useEffect } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { whenUsedSince } from '#renderer/data/kept/presence.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { readCalendarSettings, readPracticeHours } from '#renderer/lines/hours/calendarSettings.ts'
import { isClosedDay, knownZone } from '#shared/lines/lineRouting.ts'
import { myLines } from '#shared/lines/lines.ts'
import { WAITING_DAYS } from '#shared/messages/waiting.ts'
import { addDays, dayOf, startOfDay } from '#shared/time/day.ts'
import { listOf } from '#shared/values/read.ts'

/** What was begun before a long weekend is still there on the day after it. */
const DAYS = 5
/** The last days on which somebody was here, each from midnight. The others don't count, or a week off would forget clients. */
const workedDays = storedValue(
  'kivo.today.workedDays',
  (days) => listOf(days).filter((day) => typeof day === 'number'),
  { outlivesSignOut: true },
)

/** Whether the practice is closed, or there is time off on every calendar of the person's lines. */
async function isDayOff(now: number): Promise<boolean> {
  const hours = await readPracticeHours().catch(() => null)
  if (hours && isClosedDay(hours, now)) return true
  const lines = myLines(await window.kivo.lines.list())
  const settings = await Promise.all(lines.map(({ id }) => readCalendarSettings(id)))
  const calendars = settings.flatMap(({ config }) => config ?? [])
  return (
    calendars.length > 0 &&
    calendars.every(({ blocked_dates, timezone }) => blocked_dates?.includes(dayOf(now, knownZone(timezone))))
  )
}

/** Somebody on holiday may look in every evening. */
async function noteWorkedDay(day: number): Promise<void> {
  if (workedDays.get().includes(day) || (await isDayOff(Date.now()).catch(() => false))) return
  workedDays.set((days) => [...new Set([...days, day])].slice(-DAYS - 1))
}

function openSince(today: number, days: readonly number[]): number {
  const before = days.filter((day) => day < today).slice(-DAYS)
  // Whoever is seldom here isn't asked about clients of last season.
  return Math.max(addDays(today, -WAITING_DAYS), Math.min(addDays(today, -DAYS), ...before))
}

/** The time since which something that was begun is still open. */
export function useOpenSince(now: number): number {
  const today = startOfDay(now)
  // Kivo may run through the holidays.
  useEffect(() => whenUsedSince(today, () => void noteWorkedDay(today)), [today])
  return openSince(today, useStore(workedDays))
}
