/*
 * Checks the wording and the rules of line routing against one fixed week in March 2026, so that
 * no result depends on the day the tests run. The fixtures describe a New York practice open on
 * weekdays from 8 to 6 with one person, Ana, on the line. The large table lays small changes over
 * a default line and context and compares the whole status text; the tests after it cover time
 * zones, saving rules, the call flow rows and the summary of hours.
 */
import { expect, test } from 'vitest'

import { modeNow, nextChange, onPracticeHours, routeOf, type ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { RingingPerson, ServerLine } from '#shared/lines/lines.ts'
import { hoursSummary, type PracticeHours } from '#shared/lines/practiceHours.ts'

import { flowRows } from './flowRows.ts'
import { lineStatus, type StatusContext } from './lineStatus.ts'

const DAY = [{ start: '08:00', end: '18:00' }]
const HOURS: PracticeHours = {
  timezone: 'America/New_York',
  weekly: { mon: DAY, tue: DAY, wed: DAY, thu: DAY, fri: DAY },
  closed_days: [],
}
/**
 * Noon at -05:00 is 17:00Z, which is what the UTC times in the fixtures below are to be measured
 * against.
 */
const FRIDAY_NOON = Date.parse('2026-03-06T12:00-05:00')
/**
 * Exactly the closing time. The cases that use it show that the end of a range already counts as
 * closed.
 */
const FRIDAY_SIX = Date.parse('2026-03-06T18:00-05:00')
const NUMBER = '+15125550100'
const ON_HOURS: ForwardingRule = { hours: 'practice', closed_mode: 'voicemail' }
/**
 * The line's own schedule, with no reference to the practice hours. Its times are read in the
 * line's time zone.
 */
const OWN_WEEK: ForwardingRule = {
  default_mode: 'voicemail',
  schedule: [{ days: ['fri'], start_time: '09:00', end_time: '17:00', mode: 'ring' }],
}
const device = { device_id: 'd', name: null, platform: 'ios', rings: true }
const ANA: RingingPerson = { sub: 'a', name: 'Ana', role: null, me: false, paused_until: null, devices: [device] }
/**
 * Has no end, so it stays active until a case sets `until`.
 */
const closure = {
  closed_at: '2026-03-06T16:00Z',
  closed_by: 'a',
  until: null,
  reason: 'Lunch',
  mode: 'ai',
  forward_to: null,
}
/**
 * The default check time is 30 seconds before FRIDAY_NOON, recent enough for "checking" to count
 * as running. A case that passes 16:57Z is 3 minutes old, past the limit of 2, and reads as not
 * checked.
 */
const forwarded = (status: string, at = '2026-03-06T16:59:30Z') => ({
  forwarded_from: { number: NUMBER, check: { status, at } },
})

/**
 * The given fields are spread last, so a case can also replace the default rule, even with null.
 */
const lineWith = (fields: Partial<ServerLine> = {}): ServerLine => ({
  id: 'l',
  display_name: 'Desk',
  telnyx_number: '',
  forwarding_rule: ON_HOURS,
  ...fields,
})
const CONTEXT: StatusContext = {
  zone: null,
  hours: HOURS,
  ringing: { people: [ANA] },
  // Gives a full name, so the closure case also shows that just the first name reaches the text.
  nameOf: () => 'Ana Ruiz',
  now: FRIDAY_NOON,
  computer: null,
}
/**
 * Monday to Friday of the following week. With all five closed, the next opening after Friday is
 * Mar 16, ten days off, which brings out the form with a date instead of a weekday.
 */
const holiday = ['09', '10', '11', '12', '13'].map((day) => ({ date: `2026-03-${day}` }))

// Each row holds the expected text, the fields that differ on the line and those that differ in
// the context. An empty object keeps the defaults: practice hours, Ana ringing, Friday noon.
test.each<[string, Partial<ServerLine>, Partial<StatusContext>]>([
  ['Open · ringing Ana until 6:00 pm, then voicemail', {}, {}],
  ['Paused', { line_status: 'paused' }, {}],
  ['Closed · voicemail until Mon 8:00 am, then ringing the team', {}, { now: FRIDAY_SIX }],
  [
    'Closed · voicemail until Mar 16, 8:00 am, then ringing the team',
    {},
    { now: FRIDAY_SIX, hours: { ...HOURS, closed_days: holiday } },
  ],
  ['Open · ringing Ana · closes 6:00 pm', { forwarding_rule: { hours: 'practice', default_mode: 'ring' } }, {}],
  ['Open · ringing Ana', { forwarding_rule: null }, { now: FRIDAY_SIX }],
  ['Open · ringing Ana', {}, { compact: true, hours: { ...HOURS, timezone: 'Mars/Olympus' }, now: FRIDAY_SIX }],
  ['Couldn’t load practice hours', {}, { hours: null, hoursUnread: true }],
  ['Open all day · practice hours not set', {}, { hours: null, hoursNotSet: true }],
  ['Open', {}, { compact: true, ringing: null }],
  [
    'Rings nobody right now · calls go to voicemail',
    {},
    { ringing: { people: [{ ...ANA, paused_until: '2027-01-01' }] } },
  ],
  [
    'Rings nobody right now · voicemail is off',
    { voicemail_enabled: false },
    { ringing: { people: [{ ...ANA, devices: [{ ...device, rings: false }] }] } },
  ],
  ['May ring nobody · Ana has no device yet', {}, { ringing: { people: [{ ...ANA, devices: [] }] } }],
  ['AI receptionist answers every call', { forwarding_rule: { default_mode: 'ai' } }, {}],
  ['Open · voicemail', { forwarding_rule: { default_mode: 'ai' } }, { aiOff: true }],
  ['Couldn’t load the AI receptionist', { forwarding_rule: { default_mode: 'ai' } }, { aiOff: null }],
  ['Closed by Ana · Lunch · no end time', { closure, ...forwarded('works') }, { compact: true }],
  ['Open · ringing Ana', { closure: { ...closure, until: '2026-03-06T17:00Z' } }, { compact: true }],
  ['Open · forwarded from (512) 555-0100 · ringing Ana', forwarded('works'), { compact: true }],
  ['Forwarded from (512) 555-0100 · checking now', forwarded('checking'), { compact: true }],
  ['Forwarded from (512) 555-0100 · not checked yet', forwarded('checking', '2026-03-06T16:57Z'), { compact: true }],
])('status %#: %s', (text, fields, context) => {
  // The zone is named only where the computer that runs the test is in another one.
  const status = lineStatus(lineWith(fields), { ...CONTEXT, ...context }).text.replaceAll(/ E[DS]T/g, '')
  // Compares the whole text, so a changed separator or word order fails too.
  expect(status).toBe(text)
})

test('the practice opens by its own clock across a change to daylight time, and a schedule by the line’s', () => {
  // Daylight time starts on Sunday, Mar 8, between the two moments. Opening stays at 8:00 on the
  // wall clock, so the expected offset is -04:00, although the starting moment has -05:00.
  expect(nextChange(HOURS, FRIDAY_SIX)).toEqual({ at: Date.parse('2026-03-09T08:00-04:00'), open: true })
  // A week without any open range has no next change, which must give null and not search on for
  // ever.
  expect(nextChange({ ...HOURS, weekly: {} }, FRIDAY_SIX)).toBeNull()
  const modeIn = (timezone: string) => modeNow({ forwarding_rule: OWN_WEEK, timezone }, HOURS, FRIDAY_SIX).mode
  // 6 pm in New York is 3 pm in Los Angeles, inside the 9 to 5 schedule, and 5 pm in Chicago,
  // exactly its end. So the first still rings and the second has moved on to voicemail.
  expect([modeIn('America/Los_Angeles'), modeIn('America/Chicago')]).toEqual(['ring', 'voicemail'])
})

test.each<{ why: string; rule: ForwardingRule; open: object }>([
  {
    why: 'an all-day forward keeps its number',
    rule: { default_mode: 'forward', default_forward_to: NUMBER },
    open: { mode: 'forward', forwardTo: NUMBER },
  },
  { why: 'a line that rings by its own schedule goes on ringing', rule: OWN_WEEK, open: { mode: 'ring' } },
])('saving the closed side: $why', ({ rule, open }) => {
  // Just the closed side is passed, which leaves the function to carry the open side over from the
  // old rule.
  const forwarding_rule = onPracticeHours({ ...rule, ring_targets: 'both' }, { closed: routeOf('ai') })
  expect(modeNow({ forwarding_rule }, HOURS, FRIDAY_NOON)).toMatchObject(open)
  // The old fields must survive next to the new closed mode, `ring_targets` included.
  expect(forwarding_rule).toMatchObject({ ...rule, ring_targets: 'both', closed_mode: 'ai' })
})

// The rule has no practice hours, so its closed mode never comes into play and the AI receptionist
// must not appear as a step.
test('a line that rings all night says so, and voicemail that is off can be turned on again', () => {
  const line = lineWith({ forwarding_rule: { default_mode: 'ring', closed_mode: 'ai' }, voicemail_enabled: false })
  const rows = flowRows(line, { ...CONTEXT, admin: true })
  expect(rows.slice(-2)).toMatchObject([
    { title: 'Ring Ana', sub: expect.stringContaining('The same day and night') },
    { title: 'Off', action: { opens: 'voicemail' } },
  ])
  // Since voicemail is off, no row may be marked as the fallback.
  expect(rows.filter(({ fallback }) => fallback)).toEqual([])
})

test('a line that forwards to a number that the practice gave up says so', () => {
  const line = lineWith({ forwarding_rule: { default_mode: 'forward', default_forward_to: NUMBER } })
  // Reads the second row, the one that describes the forward.
  const subs = (formerNumbers: string[]) => flowRows(line, { ...CONTEXT, admin: true, formerNumbers })[1]?.sub
  expect([subs([]), subs([NUMBER])]).toEqual([
    'Calls go to that number',
    expect.stringContaining('no longer one of your lines'),
  ])
})

test('the summary joins only neighbouring days with equal hours', () => {
  const split = [
    { start: '09:30', end: '12:00' },
    { start: '13:00', end: '24:00' },
  ]
  // Tuesday is missing, so Monday stays apart from Wednesday although their hours are equal.
  // Wednesday and Thursday are neighbours and join.
  expect(hoursSummary({ ...HOURS, weekly: { mon: DAY, wed: DAY, thu: DAY, sun: DAY } })).toBe(
    'Mon 8–6 · Wed–Thu 8–6 · Sun 8–6',
  )
  // An end of 24:00 is midnight and reads "12 am", and two ranges in a day are joined by a comma.
  expect(hoursSummary({ ...HOURS, weekly: { sat: split } }, { ampm: true })).toBe('Sat 9:30 am–12 pm, 1 pm–12 am')
  expect(hoursSummary({ ...HOURS, weekly: {} })).toBe('Closed')
})
