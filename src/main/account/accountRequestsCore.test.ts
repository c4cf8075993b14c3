/*
 * Tests the support report and the outage notice with made-up sources. play supplies a working
 * value for each source, and a test replaces just the one it is about. The report tests cover a
 * source that throws, a missing session and a service that never answers; the notice test covers
 * the four kinds of answer.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createAccountRequests, type AccountRequestsDeps } from './accountRequestsCore.ts'

// One test switches to fake timers; without this the tests after it would run on a stopped clock.
afterEach(() => void vi.useRealTimers())

const SESSION = { token: 'token', practiceId: 'pr_21', tokenExpiry: null, userEmail: 'dana@example.com' }

function play(parts: Partial<AccountRequestsDeps> = {}) {
  return createAccountRequests({
    request: createTestRequest({}).request,
    // Signed in by default, so the part of the report that needs a session is read unless a test
    // says otherwise.
    activeSession: async () => SESSION,
    computer: () => ({
      appVersion: '1.0.0',
      updateChannel: 'mac',
      platform: 'darwin',
      osRelease: '6',
      arch: 'x64',
      environment: 'staging',
    }),
    deviceIdFor: () => 'dev_1',
    apiHealth: () => ({ lastApiError: null, unauthorized24h: 2 }),
    lastError: () => null,
    sessionRenewedAt: () => 5,
    lastSyncAt: () => 7,
    signalConnected: () => true,
    inboxKey: () => ({ keyVersion: 3, state: 'ready' }),
    emergencyAddresses: async () => ({ addresses: [], default_id: 'a1', suggested: null, acknowledged: true }),
    ...parts,
  })
}

test('a failing source doesn’t keep the others out of the support report', async () => {
  const broken = () => {
    throw new Error('DATABASE_CLOSED')
  }
  // Both broken sources come out as null. e911Set is true although the address list is empty,
  // because default_id is a1.
  expect(await play({ lastSyncAt: broken, inboxKey: broken }).diagnostics()).toMatchObject({
    deviceId: 'dev_1',
    practiceId: 'pr_21',
    signedIn: true,
    sessionRenewedAt: 5,
    lastSyncAt: null,
    inboxKeyState: null,
    e911Set: true,
    unauthorized24h: 2,
  })
})

test('nobody signed in: nothing of a practice is read', async () => {
  const lastSyncAt = vi.fn<() => number>()
  // A session that can't be read counts as nobody signed in, while the facts about the computer
  // still appear.
  const about = await play({ activeSession: () => Promise.reject(new Error('no')), lastSyncAt }).diagnostics()
  expect(about).toMatchObject({ signedIn: false, practiceId: null, deviceId: null, appVersion: '1.0.0' })
  expect(lastSyncAt).not.toHaveBeenCalled()
})

test('a slow service doesn’t delay the report', async () => {
  vi.useFakeTimers()
  // This promise never settles, so only the time limit can end the wait.
  const report = play({ emergencyAddresses: () => new Promise(() => {}) }).diagnostics()
  // Equals the limit in the core. The async variant also lets promises run, which is needed
  // because the timer is set only after several awaited reads.
  await vi.advanceTimersByTimeAsync(3000)
  expect((await report).e911Set).toBeNull()
})

// The title is undefined when notice gives null, and unknown when it rejects. A 404 means that
// there is no notice, but a 503 says nothing about it and so must reject.
test.each([
  [gives({ notice: { title: 'Calls are slow', body: 'We’re on it.' } }), 'Calls are slow'],
  [gives({}), undefined],
  [refuses(404), undefined],
  [refuses(503), 'unknown'],
])('a notice is shown only when there is one, and a failed read doesn’t end it', async (answer, title) => {
  const { request } = createTestRequest({ 'GET /status/notice': answer })
  const notice = await play({ request })
    .notice()
    .catch(() => ({ title: 'unknown' }))
  expect(notice?.title).toBe(title)
})
