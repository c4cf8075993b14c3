import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { withPracticeHours, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { schedulingConfigFrom, type HoursSource, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { textOrNull } from '#shared/values/read.ts'

/** A line's booking calendar. */
export interface CalendarSettings {
  /** Null while booking isn't set up for the line. */
  config: SchedulingConfig | null
  enabled: boolean
  notifyLineId: string | null
  /** Null when the service offers no such choice. */
  hoursSource: HoursSource | null
  practiceSummary: string | null
}

/** One request at a time for each calendar, so that none overtakes another: the whole record is sent. */
export const calendarInTurn = createInTurn()

/** As it is stored, for whoever edits it: a calendar on practice hours keeps those that it had of its own. */
export async function readCalendarSettings(lineId: string): Promise<CalendarSettings> {
  const answer = await window.kivo.lines.getScheduling(lineId)
  const data = answer.data ?? {}
  // Saves send the whole record, so a calendar without a zone would be moved to the default one.
  const timezone = textOrNull(data.timezone) ?? (answer.form_id ? await readPracticeZone().catch(() => null) : null)
  return {
    config: answer.form_id ? schedulingConfigFrom({ ...data, ...(timezone && { timezone }) }) : null,
    enabled: answer.enabled,
    notifyLineId: answer.notify_line_id,
    hoursSource: answer.hours_source ?? null,
    practiceSummary: answer.practice_hours_summary ?? null,
  }
}

export const readPracticeHours = async (): Promise<PracticeHours | null> =>
  (await window.kivo.lineControls.hours())?.hours ?? null

/** Reads calendars as clients can book them, and the practice's hours once for all of them. */
export function createBookableReader() {
  let hours: Promise<PracticeHours | null> | undefined
  return async function readBookable(lineId: string): Promise<CalendarSettings> {
    const settings = await readCalendarSettings(lineId)
    if (!settings.config || settings.hoursSource !== 'practice') return settings
    return { ...settings, config: withPracticeHours(settings.config, await (hours ??= readPracticeHours())) }
  }
}
