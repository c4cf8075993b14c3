import type { BookingCalendar } from '#shared/bookingStep.ts'
import type { LineRecord } from '#shared/lines.ts'

async function calendarOf({ id, display_name, telnyx_number }: LineRecord) {
  const line = await window.kivo.lines.getScheduling(id)
  const linkSupported = line.booking_pages_link === true
  if (!line.form_id || !line.data) return { calendar: [], linkSupported }
  const calendar: BookingCalendar = {
    lineId: id,
    name: display_name || telnyx_number,
    enabled: line.enabled,
    hoursSource: line.hours_source ?? 'own',
    practiceSummary: line.practice_hours_summary ?? null,
    config: line.data,
  }
  return { calendar: [calendar], linkSupported }
}

/** The booking calendars of the practice's lines, in the lines' order. A line that can't be read is left out. */
export async function loadBookingCalendars() {
  const lines = await window.kivo.lines.list()
  const answers = await Promise.allSettled(lines.map(calendarOf))
  const read = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  return {
    calendars: read.flatMap(({ calendar }) => calendar),
    linkSupported: read.some(({ linkSupported }) => linkSupported),
    incomplete: read.length < lines.length,
  }
}
