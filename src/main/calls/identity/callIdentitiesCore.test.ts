/*
 * Exercises the identity cache against fake requests, a clock that the tests move by hand and a
 * map in place of the disk. The setup function builds the cache with the real ring state store and
 * notice, so a test can follow a refusal from the response to the notice. Ordinary requests
 * succeed with the token 'first' unless a test says otherwise. The last table checks separately
 * which identity results let a line fall back to its shared login.
 */
import { expect, test, vi } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'

import { createCallIdentities, type CallIdentitiesDeps } from './callIdentitiesCore.ts'
import { ringIdentityResult, unavailable, type IdentityResult } from './identityRecords.ts'
import { createRingOnlyNotice } from './ringOnlyNoticeCore.ts'
import { createRingStateStore } from './ringStateStore.ts'
import { createSipCredentials } from './sipCredentialsCore.ts'

const HOUR = 3_600_000
/**
 * The body has no expiry, so the default of 24 hours applies, counted from the clock at the time
 * of the response. With six hours reserved for renewal, such a login is reused for 18 hours.
 */
const login = (login_token: string, telnyx_number = '+15035550110'): ApiResponse => ({
  status: 200,
  data: { sip_username: 'desk', login_token, telnyx_number },
})
/**
 * Without a code the body is null, which is how a 404 from a server that lacks the route differs
 * from a 404 about the line.
 */
const refusal = (status: number, code?: string): ApiResponse => ({ status, data: code ? { error: { code } } : null })
/**
 * A result without a login is returned whole, so a failed expectation shows the reason.
 */
const tokenOf = (result: IdentityResult) => (result.kind === 'ok' ? result.identity.token : result)

/**
 * Passing the disk of an earlier setup imitates a restart: the stored ring state survives, while
 * the cached logins are gone.
 */
function setUp(disk = new Map<string, string>(), clock = { now: 0 }) {
  const request = vi.fn<CallIdentitiesDeps['request']>().mockResolvedValue(login('first'))
  // This has no response of its own, so a test that answers an ordinary request with 401 must
  // supply one.
  const ringOnly = vi.fn<CallIdentitiesDeps['ringOnly']>()
  const notify = vi.fn<(...values: unknown[]) => void>()
  const notice = createRingOnlyNotice({ notify, push: () => {}, log: () => {} })
  const state = createRingStateStore({
    get: (key) => disk.get(key) ?? null,
    set: (key, value) => void disk.set(key, value),
  })
  const identities = createCallIdentities({
    deviceId: () => 'device',
    request,
    ringOnly,
    onRingOnly: notice.change,
    // Reading and noting use the same practice, so a line that obtained a login counts as having
    // rung here.
    rangHere: (lineId) => state.rangHere('willow', lineId),
    noteRinging: (lineId) => state.noteRingReady('willow', lineId),
    persist: state,
    now: () => clock.now,
    log: () => {},
  })
  return { identities, request, ringOnly, notify, notice, clock, disk }
}

test.each([
  [refusal(404), { status: 'legacy' }],
  [refusal(404, 'LINE_NOT_FOUND'), { status: 'unavailable', transient: false, retry: true }],
  [refusal(403, 'DEVICE_NOT_LINKED'), { status: 'not_linked' }],
  [refusal(403, 'FORBIDDEN'), { status: 'unavailable', transient: false, retry: false }],
  [refusal(503), { status: 'unavailable', transient: true, retry: false }],
])('the response %j reaches the page as %j', async (response, result) => {
  const { identities, request } = setUp()
  request.mockResolvedValue(response)
  expect(ringIdentityResult(await identities.forRing('front'))).toEqual(result)
})

// At time 0 the first refusal replaces the login at once, as none was recorded before. The second
// comes 0 ms later and keeps 'second'; at 60,000 ms the minute is over and 'third' is fetched.
test('a login that the provider refuses is replaced, once a minute at most', async () => {
  const { identities, request, clock } = setUp()
  await identities.forRing('front')
  request.mockResolvedValue(login('second'))
  expect(tokenOf(await identities.forRing('front'))).toBe('first')
  expect(tokenOf(await identities.forRing('front', true))).toBe('second')
  request.mockResolvedValue(login('third'))
  expect(tokenOf(await identities.forRing('front', true))).toBe('second')
  clock.now = 60_000
  expect(tokenOf(await identities.forRing('front', true))).toBe('third')
})

test('an identity is shared and reused until its last six hours; a failure is remembered for a minute', async () => {
  const { identities, request, clock } = setUp()
  // Both calls start before the response arrives, so they must share one request.
  await Promise.all([identities.fresh('front'), identities.fresh('front')])
  // One millisecond more than six hours is left here, which still counts as fresh.
  clock.now = 18 * HOUR - 1
  await identities.fresh('front')
  expect(request).toHaveBeenCalledTimes(1)

  // Now exactly six hours are left, which is no longer enough, so the next call renews.
  clock.now += 1
  request.mockRejectedValueOnce(new Error('offline')).mockResolvedValue(login('second'))
  // The second request would succeed, so getting the same failure twice shows that the first one
  // was remembered.
  expect([await identities.fresh('front'), await identities.fresh('front')]).toEqual([
    unavailable(0, 'NETWORK'),
    unavailable(0, 'NETWORK'),
  ])
  clock.now += 60_000
  expect(tokenOf(await identities.fresh('front'))).toBe('second')
})

// The clock stands still, so an ordinary failure would be remembered here. Ringing drops a
// remembered 'not linked' before it asks.
test('a line rings as soon as this computer is linked to it', async () => {
  const { identities, request } = setUp()
  request.mockResolvedValueOnce(refusal(403, 'DEVICE_NOT_LINKED'))
  await identities.forRing('front')
  expect(tokenOf(await identities.forRing('front'))).toBe('first')
})

test('a response that arrives after sign-out is not kept', async () => {
  const { identities, request } = setUp()
  // Deliberately not awaited, so that the request is still open when the cache is cleared.
  const late = identities.fresh('front')
  identities.clear()
  expect(await late).toEqual(unavailable(0, 'SIGNED_OUT'))
  request.mockResolvedValue(login('next person'))
  expect(tokenOf(await identities.fresh('front'))).toBe('next person')
})

// A third request would return 'first', so 'ringing' at the end proves that the emergency login
// did not replace the ordinary one.
test('911 on a toll-free line gets a login of its own, and the line keeps ringing with the old one', async () => {
  const { identities, request } = setUp()
  request.mockResolvedValueOnce(login('ringing', '+18005550100')).mockResolvedValueOnce(login('local'))
  const results = [
    await identities.fresh('front'),
    await identities.fresh('front', 'emergency'),
    await identities.forRing('front'),
  ]
  expect(results.map(tokenOf)).toEqual(['ringing', 'local', 'ringing'])
})

// After 20 hours the login has four left: too few to count as fresh, but enough for an emergency.
// At 24 hours nothing is left. A refusal discards the login however long it would have lasted.
test.each([
  { why: 'an outage', renewal: refusal(503), hours: 20, usable: true },
  { why: 'an outage, once it has run out', renewal: refusal(503), hours: 24, usable: false },
  { why: 'a refusal', renewal: refusal(403, 'DEVICE_NOT_LINKED'), hours: 20, usable: false },
])('whether 911 may use the last login after $why', async ({ renewal, hours, usable }) => {
  const { identities, request, clock } = setUp()
  await identities.fresh('front')
  clock.now = hours * HOUR
  request.mockResolvedValue(renewal)
  await identities.forRing('front')
  expect(identities.lastResort('front', unavailable(0, 'TIMEOUT')).kind).toBe(usable ? 'ok' : 'unavailable')
})

test('without a session lines ring by the device key; refusals raise one notice and are retried after an hour', async () => {
  const { identities, request, ringOnly, notify, notice, clock } = setUp()
  request.mockResolvedValue(refusal(401))
  ringOnly.mockResolvedValue(refusal(403, 'RING_LOGIN_REFUSED'))
  // This also notes both lines as having rung here, without which their refusals would raise no
  // notice.
  identities.setRingLines(['front', 'dana'])
  await identities.forRing('never rang here')
  expect(notice.stopped()).toBe(false)

  // Removes the calls made for the line that never rang, so that the count below starts at zero.
  ringOnly.mockClear()
  for (const minutes of [0, 59]) {
    clock.now = minutes * 60_000
    await Promise.all([identities.forRing('front'), identities.forRing('dana')])
  }
  // At minute 0 each of the two lines asks twice, because this refusal is retried once
  // immediately, which makes four. At minute 59 the remembered refusals answer without a request.
  expect([ringOnly.mock.calls.length, notify.mock.calls.length]).toEqual([4, 1])

  clock.now = HOUR
  ringOnly.mockResolvedValue(login('ring only'))
  expect([tokenOf(await identities.forRing('front')), notice.stopped()]).toEqual(['ring only', true])
  // One line that rings again is not enough: the notice stays until the other recovers too.
  await identities.forRing('dana')
  expect(notice.stopped()).toBe(false)
})

test('a login that ran out while the computer was off and offline raises the notice, until a renewal succeeds', async () => {
  const before = setUp()
  await before.identities.forRing('front')
  // The first setup stored an expiry of 24 hours on this disk. At 23 hours being offline does no
  // harm yet; at 24 the stored time is reached and the notice appears.
  const { identities, request, notice, clock } = setUp(before.disk, { now: 23 * HOUR })
  request.mockRejectedValue(new Error('offline'))
  const stoppedAt = async (hours: number) => {
    clock.now = hours * HOUR
    await identities.forRing('front')
    return notice.stopped()
  }
  expect([await stoppedAt(23), await stoppedAt(24)]).toEqual([false, true])
  request.mockResolvedValue(login('second'))
  expect(await stoppedAt(25)).toBe(false)
})

// A computer that isn't linked gets no shared login for ordinary calls, but does for an emergency.
test.each([
  { identity: { kind: 'old_server' }, purpose: undefined, gets: 'shared' },
  { identity: { kind: 'not_linked' }, purpose: undefined, gets: undefined },
  { identity: { kind: 'not_linked' }, purpose: 'emergency', gets: 'shared' },
] as const)('$identity.kind with purpose $purpose gives the login $gets', async ({ identity, purpose, gets }) => {
  const { credentialsFor } = createSipCredentials({
    get: async () => ({ status: 200, data: { data: { sip_username: 'shared', sip_password: 'secret' } } }),
    identity: async () => identity,
    meta: { get: () => null, set: () => {}, delete: () => {} },
    epochGuard: () => () => true,
    info: () => {},
    warn: () => {},
  })
  expect((await credentialsFor('front', purpose))?.sipUsername).toBe(gets)
})
