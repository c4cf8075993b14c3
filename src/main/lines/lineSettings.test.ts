/*
 * Checks how a line's settings are saved and read back, which forwarding rules are refused, and
 * where a calendar may be connected. newSettings joins the settings and the features of a line
 * over one set of played routes, and records the requests in seen and the changes to the stored
 * line in mirrored. A request without a route is answered with 404, which several tests rely on.
 */
import { expect, test } from 'vitest'

import { NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'

import { createLineFeatures } from './lineFeatures.ts'
import { toLineRecord } from './lineRecords.ts'
import { createLineSettings } from './lineSettings.ts'

function newSettings(routes: Parameters<typeof createTestRequest>[0], stored: object = {}) {
  const { request, seen } = createTestRequest(routes)
  const mirrored: unknown[] = []
  const deps = { request, requireSession: async () => ({}) }
  return {
    seen,
    mirrored,
    ...createLineSettings({
      ...deps,
      // The session never changes during these tests.
      epochGuard: () => () => true,
      store: {
        // Whatever id is asked for, the stored line has this number, and the tests of forwarding
        // to itself are built on it. The rule given as stored is turned into JSON text by
        // toLineRecord.
        get: () => toLineRecord({ telnyx_number: '+15035550130', forwarding_rule: stored }, 'p1', 0),
        mirror: (_id, changes) => void mirrored.push(changes),
      },
    }),
    ...createLineFeatures({
      ...deps,
      unsettled: createUnsettled({ now: () => 0, newId: () => 'id' }),
    }),
  }
}

test('a setting is sent under its name; the response’s record wins over what was sent', async () => {
  const rule = { default_mode: 'ring' }
  const line = newSettings({
    'PATCH /lines/a/forwarding': gives({}),
    'PATCH /lines/a/call-recording': gives({ data: { on: true } }),
    'PATCH /lines/a/auto-reply': refuses(403, 'X', 'Only owners'),
    'PATCH /lines/a/calendar': gives({ data: true }),
  })
  // The empty answer holds no record, so the very object that was sent comes back.
  expect(await line.updateForwarding('a', rule)).toBe(rule)
  await line.updateForwarding('a', null)
  // The stored line keeps the rule as JSON text, and null when the rule is removed.
  expect(line.mirrored).toEqual([{ forwarding_rule: '{"default_mode":"ring"}' }, { forwarding_rule: null }])
  expect(await line.updateCallRecording('a', {})).toEqual({ on: true })
  const calendar = { provider: 'google' }
  // The answer's data is true, which isn't a record, so what was sent is returned instead.
  expect(await line.updateCalendarConfig('a', calendar)).toEqual(calendar)
  expect(line.seen.map(({ body }) => body)).toEqual([
    { forwarding_rule: rule },
    { forwarding_rule: null },
    { call_recording: {} },
    { calendar_config: calendar },
  ])
  await expect(line.updateAutoReply('a', {})).rejects.toThrow('Only owners')
  // No route exists for this setting, so the 404 has no words to show and the message is made of
  // the code and the status.
  await expect(line.updateMissedCallText('a', {})).rejects.toThrow('missed_call_text_update_failed:404')
  await expect(line.updateMissedCallText('a', undefined)).rejects.toThrow('Invalid settings')
})

// The own number stands once in the opening hours' target, once in a schedule entry and once in a
// temporary forward. The first is written in another format, so comparing the plain text would
// miss it. The end in 2999 keeps the temporary forward from having run out.
test.each([
  { hours: 'practice', open_mode: 'forward', open_forward_to: '(503) 555-0130' },
  { default_mode: 'ring', schedule: [{ days: ['mon'], mode: 'forward', forward_to: '+15035550130' }] },
  { temporary_forward: { forward_to: '+15035550130', ends_at: '2999-01-01T00:00:00Z' } },
])('a line can’t forward calls to itself: %j', async (rule) => {
  const line = newSettings({ 'PATCH /lines/a/forwarding': gives({}) })
  await expect(line.updateForwarding('a', rule)).rejects.toThrow('own number')
  expect(line.seen).toEqual([])
  // Whoever mends such a line changes one part of its rule after the other.
  const mended = newSettings({ 'PATCH /lines/a/forwarding': gives({}) }, rule)
  // The stored rule already forwards to the line itself, so the same rule is accepted here
  // although it was refused above.
  expect(await mended.updateForwarding('a', rule)).toBe(rule)
})

const closedTo = (to: string) => ({
  hours: 'practice',
  open_mode: 'ring',
  closed_mode: 'forward',
  closed_forward_to: to,
})
/**
 * Forwards on all seven days between the two times, and rings otherwise.
 */
const nightsTo = (to: string, start_time: string, end_time: string) => ({
  default_mode: 'ring',
  schedule: [
    { days: ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'], start_time, end_time, mode: 'forward', forward_to: to },
  ],
})
/**
 * OWN belongs to line a and BENS to line b. OLD forwards to line a, and OUTSIDE is no line's
 * number.
 */
const [OWN, BENS, OLD, OUTSIDE] = ['+15035550130', '+15035550131', '+15035550177', '+15035550188']

// The second case leaves refused out, which counts as false: once OLD is line c, it no longer
// leads back to a. In the last case the times only touch at 12:00, so a call at 09:00 goes from a
// to b and rings there.
test.each([
  { why: 'an old number that forwards back', rule: closedTo(OLD), refused: true },
  { why: 'an old number that has become a line', rule: closedTo(OLD), moved: [{ id: 'c', telnyx_number: OLD }] },
  { why: 'a line that forwards back at the same time', rule: closedTo(BENS), bens: closedTo(OWN), refused: true },
  { why: 'a line that answers then', rule: closedTo(BENS), bens: closedTo(OUTSIDE), refused: false },
  {
    why: 'a line that forwards back at other times',
    rule: nightsTo(BENS, '00:00', '12:00'),
    bens: nightsTo(OWN, '12:00', '24:00'),
    refused: false,
  },
])('forwarding calls to $why', async ({ rule, bens, refused, moved = [] }) => {
  // The practice is open on Mondays from 09:00 to 17:00 only, so two lines that forward when
  // closed do so at the same times for the rest of the week.
  const hours = { timezone: 'America/Chicago', weekly: { mon: [{ start: '09:00', end: '17:00' }] }, closed_days: [] }
  const line = newSettings({
    'GET /lines': gives([
      { id: 'a', telnyx_number: OWN, forwarded_from: { number: OLD } },
      { id: 'b', telnyx_number: BENS, forwarding_rule: bens },
      ...moved,
    ]),
    'GET /practice/hours': gives({ hours }),
    'PATCH /lines/a/forwarding': gives({}),
  })
  const saved = await line.updateForwarding('a', rule).then(
    () => 'saved',
    (error: Error) => error.message,
  )
  // The pattern for success is anchored, so an unrelated error fails the case instead of passing
  // for a saved rule.
  expect(saved).toMatch(refused ? /in a circle/ : /^saved$/)
})

test('a setting is null only when the service has no record', async () => {
  // Kept in a variable because routes are added after the settings were made, and each request has
  // to find the one of that moment.
  const routes: Parameters<typeof newSettings>[0] = {}
  const line = newSettings(routes)
  expect(await line.getCalendarConfig('a')).toBeNull()
  routes['GET /lines/a/calendar'] = refuses(503)
  // An outage must not look like a line without a calendar, so a 503 is thrown and only the 404
  // above gives null.
  await expect(line.getCalendarConfig('a')).rejects.toThrow('kivo_api_error|calendar_get_failed|503|')
  routes['GET /lines/a/calendar'] = new NotSentError('ENOTFOUND')
  // A request that never went out has no status, which the message gives as 0.
  await expect(line.getCalendarConfig('a')).rejects.toThrow('calendar_get_failed|0|NOT_SENT')
})

// The third address starts with the right host but belongs to another, so comparing the beginning
// isn't enough. An empty state counts as none.
test.each([
  { why: 'the provider’s page', url: 'https://accounts.google.com/o?state=s', opens: true },
  { why: 'no encryption', url: 'http://accounts.google.com/o?state=s', opens: false },
  { why: 'another host', url: 'https://accounts.google.com.example.com/o?state=s', opens: false },
  { why: 'another port', url: 'https://accounts.google.com:8443/o?state=s', opens: false },
  { why: 'no state', url: 'https://accounts.google.com/o?state=', opens: false },
  { why: 'no address', url: undefined, opens: false },
])('a calendar is connected on the provider’s own page: $why', async ({ url, opens }) => {
  const line = newSettings({ 'POST /oauth/google/start-url': gives({ url }) })
  const asked = await line.calendarConnectUrl('a', 'google').catch((error: Error) => error.message)
  // An accepted address comes back unchanged, and the refused ones share one message, whatever was
  // wrong with them.
  expect(asked).toBe(opens ? url : 'calendar_connect_failed')
})

test('an unknown calendar is asked for nowhere', async () => {
  const line = newSettings({})
  await expect(line.calendarConnectUrl('a', 'apple')).rejects.toThrow('Unknown calendar provider')
  // The provider is checked before the request, so nothing was sent.
  expect(line.seen).toEqual([])
})
