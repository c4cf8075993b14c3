/*
 * Checks the line controls against a played service: a test builds controls over a table of
 * routes, calls them, and looks at the result, the requests seen or the refreshes counted. The
 * table is read when a call is made, so a test can replace a route between two calls to play a
 * service whose answer changes. The cases centre on answers that are missing, refused, empty, lost
 * or of the wrong type.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'

import { createLineControls } from './lineControlsCore.ts'

/**
 * Uses a fixed clock, counted ids and a store that knows no line. With signedIn false,
 * requireSession rejects. The result also spreads the played request, which is where seen comes
 * from.
 */
function newControls(routes: Parameters<typeof createTestRequest>[0], signedIn = true) {
  const played = createTestRequest(routes)
  let ids = 0
  const refreshed: true[] = []
  const controls = createLineControls({
    request: played.request,
    requireSession: async () => {
      if (!signedIn) throw new Error('No active session')
      return {}
    },
    unsettled: createUnsettled({ now: () => 0, newId: () => `id${(ids += 1)}` }),
    store: { get: () => null },
    // void discards the number that push returns, so the callback fits Promise<void>. The array's
    // length counts the refreshes.
    refreshPlace: async () => void refreshed.push(true),
  })
  return { ...played, controls, refreshed }
}

test('a missing feature reads as null, and a refusal carries the service’s message', async () => {
  // No route is given for /me/calls, and its null below shows that such a path answers like a 404.
  const routes = { 'GET /practice/emergency-addresses': refuses(404), 'GET /lines': gives({}) }
  const { controls } = newControls(routes)
  expect([await controls.emergencyAddresses(), await controls.myCalls(), await controls.all()]).toEqual([
    null,
    null,
    [],
  ])
  // A 409 is a definite refusal and throws the service's words alone. A 500 leaves the outcome
  // unknown and throws the coded error instead.
  routes['GET /practice/emergency-addresses'] = refuses(409, 'BUSY', 'Come back later')
  await expect(controls.emergencyAddresses()).rejects.toThrow(/^Come back later$/)
  routes['GET /practice/emergency-addresses'] = refuses(500, 'BUSY', 'Come back later')
  await expect(controls.emergencyAddresses()).rejects.toThrow('kivo_api_error|line_controls_failed|500|BUSY|')
  // A 200 without a body fails too, rather than reading as an empty address list.
  routes['GET /practice/emergency-addresses'] = { status: 200, data: null }
  await expect(controls.emergencyAddresses()).rejects.toThrow('kivo_api_error|line_controls_failed|200|')
  await expect(newControls({}, false).controls.all()).rejects.toThrow('Not signed in')
})

test('a change with an empty answer is not called refused, since it was probably made', async () => {
  // ask treats a null body as unusable, so the outcome is unknown although the status is 200.
  const { controls } = newControls({ 'POST /lines/front/reopen': gives(null) })
  expect(await controls.reopen('front').catch(parseApiError)).toMatchObject({ status: 200, message: null })
})

test('values of an unexpected type count as missing, unknown fields stay, and a released line goes', async () => {
  // The phone numbers are numeric here, so they read as null and are not converted to text. The
  // absent display_name and telnyx_number become empty strings.
  const front = {
    id: 'front',
    forwarded_from: { number: 5035550110 },
    owner: { kind: 'person', person_name: 7 },
    forwarding_rule: { default_mode: 'forward', default_forward_to: 5035550111 },
    later_field: [1],
  }
  expect(
    await newControls({
      'GET /lines': gives({ lines: [front, { id: 'old', line_status: 'RELEASED' }] }),
    }).controls.all(),
  ).toEqual([
    {
      id: 'front',
      display_name: '',
      telnyx_number: '',
      forwarded_from: null,
      owner: { kind: 'person', person_name: null },
      forwarding_rule: { default_mode: 'forward', default_forward_to: null },
      later_field: [1],
    },
  ])
})

test('a new 911 address comes back, or what the service proposes; a lost answer is read back', async () => {
  const address = {
    street_address: '1 Main',
    extended_address: '',
    locality: 'Salem',
    administrative_area: 'OR',
    postal_code: '97301',
  }
  const path = 'POST /practice/emergency-addresses'
  // The POST loses its answer and the list has no route yet, so the look-up can't settle it and
  // the result stays UNKNOWN.
  const routes: Parameters<typeof newControls>[0] = { [path]: new AnswerLostError('ECONNRESET') }
  const { controls, seen } = newControls(routes)
  expect(await controls.addEmergencyAddress(address, true)).toMatchObject({ ok: false, code: 'UNKNOWN' })
  // The text contains '1 main' and '97301' when lower-cased, and 'a' is the default, so the
  // look-up accepts it as the address sent before.
  routes['GET /practice/emergency-addresses'] = gives({
    addresses: [{ id: 'a', text: '1 Main, Salem 97301' }],
    default_id: 'a',
  })
  expect(await controls.addEmergencyAddress(address, true)).toEqual({
    ok: true,
    address: { id: 'a', text: '1 Main, Salem 97301' },
  })
  // The second attempt found the address in the list, so no second POST went out.
  expect(seen.filter((call) => call.path === path)).toHaveLength(1)
  // The earlier attempt is settled by now, so the same address is posted anew and meets this
  // refusal.
  routes[path] = {
    status: 422,
    data: { error: { code: 'ADDRESS_SUGGESTED', message: 'Check it', suggested: { locality: 'Keizer' } } },
  }
  expect(await controls.addEmergencyAddress(address, true)).toMatchObject({
    ok: false,
    code: 'ADDRESS_SUGGESTED',
    message: 'Check it',
    suggested: { locality: 'Keizer', street_address: '' },
  })
})

test('requests carry only the intended fields', async () => {
  const done = gives({})
  const { controls, seen, refreshed } = newControls({
    'PUT /me/calls/pause': done,
    'DELETE /me/calls/pause': done,
    'PATCH /lines/a': gives({ data: { id: 'a', cnam: 'WILLOW' } }),
  })
  await controls.pause()
  await controls.pause(4)
  await controls.resume()
  expect(seen).toEqual([
    { path: 'PUT /me/calls/pause', body: {} },
    { path: 'PUT /me/calls/pause', body: { hours: 4 } },
    { path: 'DELETE /me/calls/pause' },
  ])
  expect(await controls.setCallerIdName('a', null)).toMatchObject({ ok: true, line: { id: 'a', cnam: 'WILLOW' } })
  expect(await controls.setCallerIdName('b', 'X')).toMatchObject({ ok: false, status: 404 })
  // Only the successful rename refreshes; the one for 'b' has no route and is refused with 404.
  expect(refreshed).toHaveLength(1)
  // The id is refused while the path is being built, before anything is sent. The count therefore
  // stays at five: three pause calls and two renames.
  expect(() => controls.setLineEmergency('', null)).toThrow('Invalid id')
  expect(seen).toHaveLength(5)
})

// Only a literal true counts for both flags. In the first case numbers_allowed is 1, which reads
// as false, and the missing status becomes not_started. In the second, enabled is the string
// 'true', so the check counts as off, which clears the status 'passed' and allows numbers.
test.each([
  {
    why: 'the practice’s own check',
    routes: { 'GET /practice/identity': gives({ enabled: true, numbers_allowed: 1 }) },
    identity: { enabled: true, status: 'not_started', numbers_allowed: false, source: 'practice' },
  },
  {
    why: 'an older service, and a check that is off',
    routes: { 'GET /onboarding/identity': gives({ enabled: 'true', status: 'passed' }) },
    identity: { enabled: false, status: null, numbers_allowed: true, source: 'self' },
  },
  { why: 'no answer', routes: { 'GET /practice/identity': refuses(500) }, identity: null },
])('practiceIdentity: $why', async ({ routes, identity }) => {
  expect(await newControls(routes).controls.practiceIdentity()).toEqual(identity)
})
