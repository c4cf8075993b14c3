/*
 * Builds calendar files and reads them back with ical.js, so the tests judge what a calendar would
 * see and not the raw text.
 */
import ICAL from 'ical.js'
import { expect, test } from 'vitest'

import { calendarFile } from './calendarFile.ts'

/**
 * The odd forms are deliberate: 09:00 at -04:00 must come out as 13:00 UTC, and the half second
 * must be dropped.
 */
const VISIT = { uid: 'visit-1', start: '2026-03-09T09:00:00-04:00', end: '2026-03-09T13:45:00.500Z' }
const fileOf = (more: object) => calendarFile({ ...VISIT, ...more }, 'kivo.example', 0)
const eventsIn = (file: string) => ICAL.Component.fromString(file).getAllSubcomponents('vevent')

test.each(['\r', '\n', '\r\n', '\u2028'])('a name with the line break %j adds no property', (lineBreak) => {
  // Has the characters that iCalendar escapes, and letters of two and four bytes that folding
  // mustn't split.
  const name = `Zoë; O\\Neil, ${'é🙂'.repeat(30)}`
  const file = fileOf({ summary: `${name}\0${lineBreak}ATTACH:https://evil.example`, description: '' })
  const [event, ...others] = eventsIn(file)
  expect(others).toEqual([])
  expect(event?.getAllProperties().map((property) => [property.name, String(property.getFirstValue())])).toEqual([
    ['uid', 'visit-1@kivo.example'],
    ['dtstamp', '1970-01-01T00:00:00Z'],
    ['dtstart', '2026-03-09T13:00:00Z'],
    ['dtend', '2026-03-09T13:45:00Z'],
    ['summary', `${name}\nATTACH:https://evil.example`],
  ])
  // Lines may have 75 bytes, not characters, and no stray CR or LF may remain inside one.
  expect(file.split('\r\n').filter((line) => Buffer.byteLength(line) > 75 || /[\r\n]/.test(line))).toEqual([])
})

test('unusual ids stay distinct, and a day that doesn’t exist is refused', () => {
  const uids = ['a.1', 'a.2'].map((uid) => eventsIn(fileOf({ uid }))[0]?.getFirstPropertyValue('uid'))
  expect(new Set(uids).size).toBe(2)
  expect(() => fileOf({ end: '2026-02-30T10:00:00Z' })).toThrow('ics_bad_time')
})
