import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { createBookableReader } from '#renderer/lines/hours/calendarSettings.ts'
import { hourForClient } from '#shared/clients/clientReach.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'

export interface Calendar {
  /** Empty if everybody may be booked there, and for a calendar that can't be read. */
  clinicians: string[]
  zone: string | null
}

/** Of the lines on which these visits are. */
export async function readCalendars(visits: readonly ScheduleItem[], lines: readonly LineRecord[]) {
  const ids = lines.map(({ id }) => id).filter((id) => visits.some(({ calendarId }) => calendarId === id))
  // A calendar that follows the practice's hours is on its clock too.
  const readBookable = createBookableReader()
  const read = async (id: string): Promise<Calendar> => {
    const { config } = await readBookable(id).catch(() => ({ config: null }))
    return { clinicians: config?.clinician_subs ?? [], zone: config?.timezone ?? null }
  }
  return new Map(await Promise.all(ids.map(async (id) => [id, await read(id)] as const)))
}

/** For a client without a number here. It may have been sealed to a colleague's line, and then the colleague can call. */
export function whyNoNumber(
  { phoneShut, calendarId }: Pick<ScheduleItem, 'phoneShut' | 'calendarId'>,
  lines: readonly LineRecord[],
): string {
  const line = phoneShut && lines.find(({ id }) => id === calendarId)
  return line ? `only people on ${lineLabel(line)} can read their number` : 'no phone number'
}

/** Writes the hour of a visit as its client was told it. */
export async function readHourWords(calendars: ReadonlyMap<string, Calendar>) {
  const practiceZone = await readPracticeZone().catch(() => null)
  return ({ start, calendarId }: Pick<ScheduleItem, 'start' | 'calendarId'>): string =>
    hourForClient(start, calendars.get(calendarId)?.zone ?? null, practiceZone)
}
