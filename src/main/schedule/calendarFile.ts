// One appointment as an iCalendar file (RFC 5545).
import { createHash } from 'node:crypto'

import { cutText } from '#main/ipc/handlers.ts'
import { icsFile, icsText, icsTime } from '#shared/schedule/icalendar.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { identifier, momentOf } from './scheduleRequests.ts'

/** Calendars replace an event by another with the same UID, so unusual ids are hashed rather than given one name. */
function uidOf(uid: unknown, start: number): string {
  // Without an id the start in milliseconds stands in, so exporting the same appointment again
  // gives the same UID.
  const given = textOf(uid) || `appointment ${start}`
  // 32 hex digits keep 128 bits of the hash, which is enough to hold 'a.1' and 'a.2' apart.
  return identifier(given) || createHash('sha256').update(given).digest('hex').slice(0, 32)
}

export function calendarFile(event: unknown, uidDomain: string, now: number): string {
  const given = recordOf(event)
  // `momentOf` gives null for a time it can't read, such as 30 February. Compare with null, since
  // 0 is a valid moment.
  const [start, end] = [momentOf(given.start), momentOf(given.end)]
  if (start === null || end === null) throw new Error('ics_bad_time')
  // Text is cut before `icsText` escapes it; the other way round, a cut could split an escape in
  // two.
  const [description, location] = [cutText(given.description, 600, ''), cutText(given.location, 500, '')]
  // An empty description or location leaves '' in the list, and `icsFile` writes no property for
  // it.
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Kivo//Schedule//EN',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    'BEGIN:VEVENT',
    `UID:${uidOf(given.uid, start)}@${uidDomain}`,
    `DTSTAMP:${icsTime(now)}`,
    `DTSTART:${icsTime(start)}`,
    `DTEND:${icsTime(end)}`,
    `SUMMARY:${icsText(cutText(given.summary, 200, 'Appointment'))}`,
    description && `DESCRIPTION:${icsText(description)}`,
    location && `LOCATION:${icsText(location)}`,
    'END:VEVENT',
    'END:VCALENDAR',
  ]
  return icsFile(lines)
}
