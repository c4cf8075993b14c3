/*
 * Runs the session store, the device release call and the pending-switch record against fakes for
 * the keychain, the clock, the service and string encryption. The store tests start from setUp,
 * which builds a store over a test database and hands back the parts a test needs to disturb:
 * keys, time, practice writes. Sign-ins go through upsertSession, and the results are read back
 * through the store's getters or straight from the database. The epoch is the module's own and
 * carries over from test to test, so the tests check guards taken on the spot, not its value.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import type { HttpRequest } from '#main/core/api/httpRequest.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createSwitchPending } from '#main/core/pendingRecords.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'

import { createSessionStore } from './sessionCore.ts'
import { createSessionDevice } from './sessionDevice.ts'
import { sessionEpoch } from './sessionEpoch.ts'
import { createSessionRowsStore } from './sessionRowsStore.ts'
import { testToken } from './testToken.ts'

function setUp() {
  const database = createTestDatabase()
  const keys = new Map<string, string>()
  const keychain = {
    // Null stands for an account that has no secret yet, which is a different answer from an empty
    // buffer.
    getSecret: async (_service: string, account: string) =>
      keys.has(account) ? Buffer.from(keys.get(account) ?? '') : null,
    setSecret: async (_service: string, account: string, secret: Buffer) => void keys.set(account, secret.toString()),
  }
  const fields = createFieldEncryption({
    keychain,
    practiceWritesAreClosed: database.practiceWritesAreClosed,
    info: () => {},
  })
  const accountChanged = vi.fn<() => void>()
  const meta = createMetaStore(database.getDb)
  // An object, so that a test can move the time on after the store has been built around it.
  const clock = { now: 1_000 }
  const session = createSessionStore({
    rows: createSessionRowsStore(database.getDb),
    meta,
    fields,
    practiceWrites: {
      areClosed: database.practiceWritesAreClosed,
      open: database.openPracticeWrites,
      close: database.closePracticeWrites,
    },
    epoch: sessionEpoch,
    accountChanged,
    now: () => clock.now,
  })
  // The `at` claim makes tokens of the same person differ from one sign-in to the next. An
  // undefined `sub` is dropped by JSON.stringify, which gives a token without a person.
  const signIn = (sub: string | undefined, practiceId = 'p1') =>
    session.upsertSession({
      practiceId,
      token: testToken({ sub, practice_id: practiceId, at: clock.now }),
      tokenExpiry: 9_000,
      userEmail: `${sub}@example.com`,
    })
  return { database, fields, keychain, keys, meta, session, signIn, accountChanged, clock }
}

test('the newest sign-in is the active one, and its token is on disk only sealed', async () => {
  const { session, signIn, database, clock } = setUp()
  await signIn('ana')
  clock.now = 2_000
  await signIn('ana', 'p2')
  expect(await session.getActiveSession()).toEqual({
    practiceId: 'p2',
    token: testToken({ sub: 'ana', practice_id: 'p2', at: 2_000 }),
    tokenExpiry: 9_000,
    userEmail: 'ana@example.com',
  })
  // The second sign-in keeps the first row and takes only its active flag away.
  expect(database.getDb().prepare('SELECT active FROM session').pluck().all()).toEqual([0, 1])
  expect(session.getSessionRenewedAt()).toBe(2_000)
  expect(database.getDb().serialize().includes('head.')).toBe(false)

  // With both rows inactive, the practice and the ring-only identity come from the newest row,
  // which is still p2.
  session.clearSession()
  expect(await session.getActiveSession()).toBeNull()
  expect(session.storedSessionPracticeId()).toBe('p2')
  expect(await session.getRingOnlySession()).toEqual({ sub: 'ana', practiceId: 'p2' })
})

// Each case is a second sign-in after ana's in p1. It is news unless both the person and the
// practice match the remembered sign-in.
test.each([
  { why: 'a renewal', sub: 'ana', practiceId: 'p1', news: false },
  { why: 'another person', sub: 'ben', practiceId: 'p1', news: true },
  { why: 'another practice', sub: 'ana', practiceId: 'p2', news: true },
  { why: 'a token without a person', sub: undefined, practiceId: 'p1', news: true },
] as const)('$why is the sign-in of another account: $news', async ({ sub, practiceId, news }) => {
  const { signIn, accountChanged, session } = setUp()
  await signIn('ana')
  expect(accountChanged).toHaveBeenCalledOnce()
  // Taken after the first sign-in, because that one is news itself and raises the epoch.
  const isCurrent = sessionEpoch.guard()
  await signIn(sub, practiceId)
  expect(accountChanged).toHaveBeenCalledTimes(news ? 2 : 1)
  expect(isCurrent()).toBe(!news)
  expect(session.lastSignIn()).toEqual(sub ? { sub, practiceId } : null)
})

test('after sign-out the person is remembered, and no line rings for them', async () => {
  const { session, signIn, database } = setUp()
  await signIn('ana')
  // Onboarding is not a practice: the newest row now has no identity to give, while the newest
  // token is looked up among rows in a practice and is still the one from p1.
  await signIn('ana', '__onboarding__')
  expect(session.lastSignIn()).toEqual({ sub: 'ana', practiceId: null })
  expect(await session.getLastSessionIdentity()).toBeNull()
  expect(await session.getNewestSessionToken()).toBe(testToken({ sub: 'ana', practice_id: 'p1', at: 1_000 }))

  session.markSignedOut()
  session.markDeviceErased('session_revoked')
  database.purgeLineData({ keepDeviceKeys: true })
  // The rows are gone here, so the answer comes from the meta record. The onboarding sign-in did
  // not overwrite its p1, and the record holds no email.
  expect(await session.getLastSessionIdentity()).toEqual({ sub: 'ana', practiceId: 'p1', userEmail: null })
  expect([await session.getRingOnlySession(), await session.getNewestSessionToken()]).toEqual([null, null])
  // Any reason but a recovery is stored as the plain erasure, so 'session_revoked' comes back as
  // 'device_erased'.
  expect(session.lastEndReason()).toBe('device_erased')

  await signIn('ana')
  expect([session.isSignedOut(), session.lastEndReason()]).toEqual([false, null])
})

test('a session whose key is missing is distinguished from no session', async () => {
  const { session, signIn, keys, fields } = setUp()
  await signIn('ana')
  keys.clear()
  fields.forgetPracticeKeys('p1')
  await expect(session.getActiveSession()).rejects.toThrow('FIELD_UNREADABLE')
  expect(await session.getRingOnlySession()).toBeNull()
  // The row still names its practice in plain text, so this can be told even though the token
  // can't be read.
  expect(await session.unreadableRingOnlySession()).toEqual({ practiceId: 'p1' })
  expect(await session.getNewestSessionToken()).toBeNull()
})

test('a sign-out that overtakes a sign-in wins, and a failed one leaves practice writes closed', async () => {
  const { session, signIn, keychain, database } = setUp()
  await signIn('ana')
  database.closePracticeWrites()
  // Not awaited: the call runs up to its first await, so it has taken its guard and opened
  // practice writes before the next two lines play the sign-out.
  const late = signIn('ben')
  sessionEpoch.raise()
  database.closePracticeWrites()
  await expect(late).rejects.toThrow('SESSION_ENDED_MEANWHILE')

  // p3 has no key yet, so sealing its token has to ask the keychain and meets the error.
  keychain.getSecret = async () => Promise.reject(new Error('locked'))
  await expect(signIn('ben', 'p3')).rejects.toThrow('locked')
  expect(database.practiceWritesAreClosed()).toBe(true)
  // Both attempts failed before the transaction, so ana's row is untouched and active.
  expect((await session.getActiveSession())?.practiceId).toBe('p1')
})

test('tells the service that a session is over, as the device of its own person', async () => {
  const request = vi.fn<HttpRequest>(async () => ({ status: 200, headers: {}, bytes: Buffer.alloc(0) }))
  const device = createSessionDevice({
    ownDeviceIdFor: (practiceId, sub) => (practiceId === 'p1' && sub === 'ana' ? 'd1' : null),
    request,
    apiUrl: 'https://api.invalid',
    // The clock is in milliseconds and `exp` in seconds: `exp: 5` gives 5000 <= 5000 and counts as
    // expired, while `exp: 6` is still good for a second.
    now: () => 5_000,
    info: () => {},
  })
  // Nothing is sent for a person without a device here, for an expired token, or for a token that
  // names no practice.
  for (const claims of [{ sub: 'ben', practice_id: 'p1' }, { sub: 'ana', practice_id: 'p1', exp: 5 }, { sub: 'ana' }]) {
    await device.releaseSession(testToken(claims))
  }
  expect(request).not.toHaveBeenCalled()
  const token = testToken({ sub: 'ana', practice_id: 'p1', exp: 6 })
  await device.releaseSession(token)
  expect(request).toHaveBeenCalledWith(
    'https://api.invalid/devices/me/release',
    expect.objectContaining({
      body: '{}',
      headers: expect.objectContaining({ Authorization: `Bearer ${token}`, 'X-Kivo-Device-Id': 'd1' }),
    }),
  )
  // Sign-out must not fail because the service is out of reach, so the error ends up in the log.
  request.mockRejectedValueOnce(new Error('offline'))
  await expect(device.releaseSession(token)).resolves.toBeUndefined()
})

test('a practice switch survives a restart, its token never in the clear', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-switch-'))
  const file = join(folder, 'switch-pending.json')
  const encryption = {
    canEncrypt: true,
    available: async () => encryption.canEncrypt,
    // Reversing the bytes is enough to tell wrapped text from plain text and to undo it again.
    encrypt: async (text: string) => Buffer.from(text).reverse(),
    decrypt: async (bytes: Uint8Array) => ({ text: Buffer.from(bytes).reverse().toString(), encryptAgain: false }),
  }
  const pending = createSwitchPending(
    () => file,
    () => encryption,
  )
  expect(pending.read()).toBeNull()
  const wrapped = await pending.wrap('token')
  expect(await pending.unwrap(wrapped ?? '')).toBe('token')
  // Without encryption, wrap gives null instead of falling back to the plain token.
  encryption.canEncrypt = false
  expect(await pending.wrap('token')).toBeNull()

  const record = { from_practice_id: 'p1', to_practice_id: 'p2', at: 1, token_wrapped: wrapped, token_expiry: null }
  await pending.write({ ...record, user_email: null })
  expect(pending.read()).toEqual({ ...record, user_email: null })
  // A record lacking the target practice, one lacking its time and one that is broken JSON all
  // read as no pending switch.
  for (const damaged of ['{"at":1}', '{"to_practice_id":"p2"}', '{']) {
    writeFileSync(file, damaged)
    expect(pending.read()).toBeNull()
  }
  await pending.clear()
  expect(existsSync(file)).toBe(false)
  rmSync(folder, { recursive: true })
})
