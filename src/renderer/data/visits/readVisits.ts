import { gather, type Gathered } from '#renderer/data/reading/gather.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { FORMS_CALENDAR, fromAppointment, fromBooking, mergeItems, type ScheduleItem } from './scheduleItems.ts'

/** Both days are included. */
export interface DayRange {
  from: string
  to: string
}

/** The visits of one line's calendar, or of the booking pages for `FORMS_CALENDAR`. */
export async function readCalendarVisits(calendarId: string, { from, to }: DayRange): Promise<ScheduleItem[]> {
  const items =
    calendarId === FORMS_CALENDAR
      ? (await window.kivo.schedule.formsBookings(from, to)).map(fromBooking)
      : (await window.kivo.lines.getSchedulingAppointments(calendarId, { from, to })).map((row) =>
          fromAppointment(row, calendarId),
        )
  return items.filter((item) => item !== null)
}

/** The visits of these lines and of the booking pages, each once. Rejects when no source answered. */
export async function readVisits(lines: readonly LineRecord[], range: DayRange): Promise<Gathered<ScheduleItem>> {
  const lineIds = lines.map(({ id }) => id)
  const { rows, incomplete } = await gather([...lineIds, FORMS_CALENDAR], (id) => readCalendarVisits(id, range))
  return { rows: mergeItems(rows, lineIds), incomplete }
}
