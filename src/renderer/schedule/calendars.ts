import { FORMS_CALENDAR, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { CalendarSettings } from '#renderer/lines/hours/calendarSettings.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

const CALENDAR_COLOURS = ['#2A9D8F', '#7C6FD6', '#D9822B', '#3B82C4', '#C95C8A', '#6A9A3B']
const GREY = '#6B7280'

export interface NamedCalendar {
  /** The line's id, or `FORMS_CALENDAR`. */
  id: string
  name: string
  colour: string
}

export type Calendar = NamedCalendar & CalendarSettings

export const PAGES_CALENDAR: NamedCalendar = { id: FORMS_CALENDAR, name: 'Booking pages', colour: GREY }

/** Of a line that isn't listed. Only owners and admins see every line, and know by that that it was removed. */
export const unlistedLine = (seesAllLines: boolean): NamedCalendar => ({
  id: FORMS_CALENDAR,
  name: seesAllLines ? 'A line that was removed' : 'A line you aren’t on',
  colour: GREY,
})

/** A line's colour follows from its place among all lines, so setting up one calendar never recolours another. */
export const namedCalendars = (lines: readonly LineRecord[]): NamedCalendar[] =>
  lines.map(({ id, display_name, telnyx_number }, index) => ({
    id,
    name: display_name || formatLineNumber(telnyx_number),
    colour: CALENDAR_COLOURS[index % CALENDAR_COLOURS.length] ?? GREY,
  }))

export const calendarNamed = (calendars: readonly NamedCalendar[], id: string): NamedCalendar =>
  [...calendars, PAGES_CALENDAR].find((calendar) => calendar.id === id) ?? { id, name: 'Calendar', colour: GREY }

export const calendarOfVisit = (
  calendars: readonly NamedCalendar[],
  { kind, lineId, calendarId }: ScheduleItem,
  seesAllLines: boolean,
): NamedCalendar => (kind === 'booking' && lineId ? unlistedLine(seesAllLines) : calendarNamed(calendars, calendarId))
