/*
 * Reads the stored lines, the practice's hours and the line controls together, then asks the lines
 * for their scheduling in parallel and merges the answers.
 */
import { readPracticeHours } from '#renderer/lines/hours/calendarSettings.ts'
import { sharedFirst } from '#shared/lines/lines.ts'
import { bookingCalendarOf } from '#shared/schedule/bookingStep.ts'

/** The booking calendars of the practice's lines. A line that can't be read is left out. */
export async function loadBookingCalendars() {
  // Only the line controls have a fallback. If the stored lines or the hours can't be read, the
  // whole load rejects.
  const [stored, hours, listed] = await Promise.all([
    window.kivo.lines.list(),
    readPracticeHours(),
    window.kivo.lineControls.all().catch(() => []),
  ])
  const lines = sharedFirst(stored, listed)
  const answers = await Promise.allSettled(
    lines.map(async (line) => {
      const scheduling = await window.kivo.lines.getScheduling(line.id)
      const calendar = bookingCalendarOf(line, scheduling, hours)
      return { calendar: calendar ?? [], linkSupported: scheduling.booking_pages_link === true }
    }),
  )
  // A line without a calendar still counts here, with an empty list, so a shorter result means
  // failures: 3 lines with 1 failure give 2 < 3.
  const read = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  return {
    hours,
    calendars: read.flatMap(({ calendar }) => calendar),
    linkSupported: read.some(({ linkSupported }) => linkSupported),
    incomplete: read.length < lines.length,
  }
}
