/*
 * Runs the registration logic with the real identity logic and row store on a test database, an
 * in-memory keychain and a fake service. Each test calls setUp for its own state, steers the
 * service's answers and the clock, then checks which device ids were sent to the register route.
 * That order of ids shows whether an identity was reused, claimed or replaced.
 */
import { expect, test, vi } from 'vitest'

import type { ApiClient, ApiResponse } from '#main/core/api/makeClient.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createKeychain, memoryKeychain } from '#main/core/secrets/keychainCore.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { createDeviceIdentity } from './deviceIdentityCore.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'
import { createDeviceRegistration } from './deviceRegistrationCore.ts'

const ANA = testToken({ sub: 'ana' })

function setUp() {
  const { getDb } = createTestDatabase()
  // One clock object for keychain, identity and registration: moving clock.now moves time for all
  // three.
  const clock = { now: 1_000 }
  const rows = createDeviceKeysStore(getDb)
  const log = { info: () => {}, warn: () => {} }
  const identity = createDeviceIdentity({
    keychain: createKeychain({
      load: async () => memoryKeychain(),
      testMode: () => false,
      environment: 'production',
      now: () => clock.now,
      warn: () => {},
    }),
    rows,
    meta: createMetaStore(getDb),
    noteKeyMissing: () => {},
    forgetPracticeKeys: () => {},
    now: () => clock.now,
    ...log,
  })
  // Tests change these answers between calls. A null device list makes the request throw, as if
  // offline; queued register answers are used up in order, after which each registration succeeds
  // with key id k1.
  const service = {
    devices: { status: 200, data: { devices: [] } } as ApiResponse | null,
    register: [] as ApiResponse[],
  }
  const registered: string[] = []
  const api = vi.fn<ApiClient>(async (path, options) => {
    if (path === '/devices') {
      if (!service.devices) throw new Error('offline')
      return service.devices
    }
    // Recorded before the answer is chosen, so refused attempts count too.
    registered.push(textOf(recordOf(options?.body).device_id))
    return service.register.shift() ?? { status: 200, data: { key_id: 'k1' } }
  })
  const registration = createDeviceRegistration({
    api,
    identity,
    setKeyId: rows.setKeyId,
    describeComputer: async () => ({ os: 'linux' }),
    appId: 'app',
    activeSession: async () => null,
    lastKnownSignIn: async () => ({ sub: 'ana', practiceId: 'p1' }),
    now: () => clock.now,
    ...log,
  })
  return { identity, registration, service, registered, api, clock, getDb }
}

test('registers at most every six hours for the same identity, and again after sign-out', async () => {
  const { registration, registered, api, clock, getDb, identity } = setUp()
  const once = () => registration.registerDeviceKeyOnce('p1', ANA)
  expect([await once(), await once()]).toEqual([true, true])
  expect(registered).toHaveLength(1)
  expect(api).toHaveBeenCalledWith(
    '/devices/register',
    expect.objectContaining({
      token: ANA,
      headers: { 'X-Kivo-Device-Id': registered[0] },
      body: expect.objectContaining({ platform: 'electron', os: 'linux', app_id: 'app' }),
    }),
  )
  expect(getDb().prepare('SELECT key_id FROM device_keys').pluck().all()).toEqual(['k1'])
  // One millisecond past the limit of 21,600,000, so the next call registers again; the one after
  // it does so only because the memo was cleared. With the first, that makes three requests for
  // one device id.
  clock.now += 21_600_001
  await once()
  registration.forgetRegistrations()
  await once()
  expect(registered).toHaveLength(3)
  expect(new Set(registered)).toEqual(new Set([identity.ownDeviceIdFor('p1', 'ana')]))
})

test('an identity from before owners were recorded goes only to its owner', async () => {
  const { identity, registration, service, registered } = setUp()
  // A null owner makes the unclaimed row that the check has to settle.
  const { deviceId } = await identity.ensureDeviceKeypair('p1', null)

  // With no device list, nobody can say whose identity it is, so nothing is registered and no
  // second identity is made for Ana.
  service.devices = null
  expect(await registration.registerDeviceKeyOnce('p1', ANA)).toBe(false)
  expect(registered).toEqual([])

  // The list lacks the unclaimed device, so Ben gets an identity of his own and the old one stays
  // unclaimed.
  service.devices = { status: 200, data: { devices: [{ device_id: 'phone' }] } }
  expect(await registration.registerDeviceKeyOnce('p1', testToken({ sub: 'ben' }))).toBe(true)
  expect(registered).toEqual([identity.ownDeviceIdFor('p1', 'ben')])
  expect(identity.unclaimedDeviceIds()).toEqual([deviceId])

  // The failed check did not mark Ana as checked, so she is asked about again; now her list names
  // the device and she takes it over.
  service.devices = { status: 200, data: { devices: [{ device_id: deviceId }] } }
  expect(await registration.registerDeviceKeyOnce('p1', ANA)).toBe(true)
  expect(registered[1]).toBe(deviceId)
  expect(identity.unclaimedDeviceIds()).toEqual([])
})

test('a computer that was removed starts over once with a new identity', async () => {
  const { registration, service, registered, identity } = setUp()
  await registration.registerDeviceKey('p1', ANA)
  const removed = { status: 409, data: { error: { code: 'DEVICE_REMOVED' } } }
  // One refusal: the old id is sent and refused, then a new id is sent and accepted, which brings
  // the requests to three.
  service.register = [removed]
  expect(await registration.registerDeviceKey('p1', ANA)).toBe(true)
  expect(registered[1]).toBe(registered[0])
  expect(registered[2]).toBe(identity.ownDeviceIdFor('p1', 'ana'))
  expect(registered[2]).not.toBe(registered[0])

  // Two refusals in a row: the retry is refused as well and there is no third attempt, so the
  // total ends at five.
  service.register = [removed, removed]
  expect(await registration.registerDeviceKey('p1', ANA)).toBe(false)
  expect(registered).toHaveLength(5)
})

test('a sign-in reports whether the existing identities are kept or paused', async () => {
  const { registration, identity } = setUp()
  expect(await registration.noteSignInIdentity('ben')).toBe('none')
  await identity.ensureDeviceKeypair('p1', 'ana')
  // Ana was the last known sign-in, so only Ben differs from her. An unknown person, null, counts
  // as kept.
  expect(await Promise.all(['ana', 'ben', null].map(registration.noteSignInIdentity))).toEqual([
    'kept',
    'paused',
    'kept',
  ])
  // The activeSession stub gives null, so the repair stops before any request.
  await expect(registration.repairDeviceKeys()).rejects.toThrow('No active session')
})
