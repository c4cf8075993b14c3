// One appointment as an iCalendar file (RFC 5545).
import { createHash } from 'node:crypto'

import { cutText } from '#main/ipc/handlers.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { identifier, momentOf } from './scheduleRequests.ts'

const LINE_OCTETS = 75

const stamp = (at: number) => new Date(at).toISOString().replace(/[-:]|\.\d+/g, '')

/** Clients type their own names, so no kind of line break may start a property of its own. */
const escaped = (text: string) =>
  text
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/g, '\\n')
    .replace(/\p{Cc}/gu, '')

function folded(line: string): string {
  let [text, octets] = ['', 0]
  for (const character of line) {
    const size = Buffer.byteLength(character)
    if (octets + size > LINE_OCTETS) [text, octets] = [`${text}\r\n `, 1]
    text += character
    octets += size
  }
  return text
}

/** Calendars replace an event by another with the same UID, so unusual ids are hashed rather than given one name. */
function uidOf(uid: unknown, start: number): string {
  const given = textOf(uid) || `appointment ${start}`
  return identifier(given) || createHash('sha256').update(given).digest('hex').slice(0, 32)
}

export function calendarFile(event: unknown, uidDomain: string, now: number): string {
  const given = recordOf(event)
  const [start, end] = [momentOf(given.start), momentOf(given.end)]
  if (start === null || end === null) throw new Error('ics_bad_time')
  const [description, location] = [cutText(given.description, 600, ''), cutText(given.location, 500, '')]
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Kivo//Schedule//EN',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    'BEGIN:VEVENT',
    `UID:${uidOf(given.uid, start)}@${uidDomain}`,
    `DTSTAMP:${stamp(now)}`,
    `DTSTART:${stamp(start)}`,
    `DTEND:${stamp(end)}`,
    `SUMMARY:${escaped(cutText(given.summary, 200, 'Appointment'))}`,
    description && `DESCRIPTION:${escaped(description)}`,
    location && `LOCATION:${escaped(location)}`,
    'END:VEVENT',
    'END:VCALENDAR',
  ]
  return lines.map((line) => line && `${folded(line)}\r\n`).join('')
}
