import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { addDay, dayOf } from '#shared/time/day.ts'

const MAX_DAYS_AHEAD = 365

/** Those of all calendars, earliest first. Rejects when one couldn't be read. */
export async function visitsAhead(): Promise<ScheduleItem[]> {
  const lines = await window.kivo.lines.list()
  const today = dayOf(Date.now())
  const { rows, incomplete } = await readVisits(
    lines,
    // Its own zone may have an earlier day than this computer.
    { from: addDay(today, -1), to: addDay(today, MAX_DAYS_AHEAD) },
  )
  if (incomplete) throw new Error('visits_unread')
  return rows
    .filter(({ start, status }) => start > Date.now() && isLive(status))
    .sort((one, other) => one.start - other.start)
}
