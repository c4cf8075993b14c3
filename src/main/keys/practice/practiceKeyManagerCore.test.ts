/*
 * Tests the practice key manager against a small in-memory service. `newService` keeps the key,
 * the wrapped copies and the hand-overs, and can lose an answer or change its state just before
 * answering; `newManager` builds a manager that talks to it with real encryption. Several managers
 * in one test share the service, the password key and the device key pair, so each stands for
 * another run or another member's computer. A test usually sets the service's state, calls
 * `unlock` or `sync`, and then checks status, events and what reached the service.
 */
import { beforeEach, expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { deriveLineKey, encryptField, decryptField } from '#main/core/crypto/lineCrypto.ts'
import { generateLineKeypair, openSealedKeys, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import { scopeKeyPayload } from '#main/keys/handOver.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { testEntry } from '#main/keys/testEntry.ts'
import type { KeyCopy, KeyUpdate, NewKey, TargetDevice } from '#shared/account/keyApi.ts'

import { createPracticeKeyManager } from './practiceKeyManagerCore.ts'

const SALT = Buffer.alloc(16, 3)
/**
 * The key that the fake vault wraps and unwraps with. `oldKey` has the same salt but another
 * password, so a copy made with it is one that the vault can't open.
 */
const passwordKey = await deriveLineKey('right', SALT)
const oldKey = await deriveLineKey('old', SALT)
/**
 * Every manager opens hand-overs with this pair, so whatever `sealed` produces can be read by all
 * of them.
 */
const device = generateLineKeypair()

/**
 * A stored copy as the service lists it, wrapped under the current password unless another key is
 * given.
 */
const copyOf = ({ key_version, pub, priv }: ScopeKeyEntry, key = passwordKey): KeyCopy => ({
  key_version,
  public_key_b64: pub,
  ...encryptField(priv, key),
})
const sealed = (payload: object) => sealKeys(payload, device.publicKey)

/**
 * Made anew before each test. `newManager` reads it at the time of a call, so no state carries
 * over between tests.
 */
let service: ReturnType<typeof newService>
beforeEach(() => void (service = newService()))

/** The practice's key as the service keeps it. */
function newService() {
  const state = {
    salt: SALT,
    current: null as Pick<ScopeKeyEntry, 'key_version' | 'pub'> | null,
    rotation_required: false,
    practice_unlinked: false,
    copies: [] as KeyCopy[],
    updates: [] as { ciphertext_b64: string }[],
    devices: [] as (TargetDevice & { linked: boolean })[],
    handed: [] as KeyUpdate[],
  }
  // Calls named here, as "POST /practice-key", take effect at the service but are answered with
  // status 0. Each entry works once.
  const losing = new Set<string>()
  /** What happens just before a call is answered. */
  const meanwhile = new Map<string, () => void>()
  const calls: string[] = []

  // Stores a key as the next version: 1 when there is none, 3 after version 2. It also ends a due
  // rotation and keeps the wrapped copy. An `expected_version` in the body isn't checked.
  function take({ public_key_b64, wrapped_private_key }: NewKey): ApiResponse {
    const key_version = (state.current?.key_version ?? 0) + 1
    state.current = { key_version, pub: public_key_b64 }
    state.rotation_required = false
    state.copies.push({ key_version, public_key_b64, ...wrapped_private_key })
    return { status: 200, data: { key_version } }
  }

  function answer(call: string, body: unknown): ApiResponse {
    const { current, copies, updates, devices, practice_unlinked, rotation_required } = state
    const key = current && { key_version: current.key_version, public_key_b64: current.pub, rotation_required }
    if (call === 'GET /users/me/key-salt') return { status: 200, data: { salt: toB64(state.salt) } }
    if (call === 'GET /practice-key')
      return { status: 200, data: { key, wrapped_private_keys: copies, practice_unlinked } }
    if (call === 'GET /practice-key-updates/me') return { status: 200, data: { updates } }
    if (call === 'GET /practice-key/devices')
      return { status: 200, data: { devices, key_version: current?.key_version } }
    // A first key is refused once there is one, so a manager that tries to create a second gets a
    // conflict instead of overwriting it.
    if (call === 'POST /practice-key' && current)
      return { status: 409, data: { error: { code: 'PRACTICE_KEY_EXISTS' } } }
    if (call === 'POST /practice-key' || call === 'POST /practice-key/rotate') return take(body as NewKey)
    // Hand-overs are only recorded. They don't show up in `updates` or mark a device as linked, so
    // a test has to arrange that itself.
    if (call === 'POST /practice-key/key-updates') state.handed.push(...(body as { updates: KeyUpdate[] }).updates)
    if (call === 'POST /practice-key/wrapped') {
      const { wrapped_private_key, ...version } = body as NewKey & { key_version: number }
      // A copy of the same version is replaced, not added, so there is one copy for each version
      // afterwards.
      state.copies = state.copies.filter((copy) => copy.key_version !== version.key_version)
      state.copies.push({ ...version, ...wrapped_private_key })
    }
    // Calls that need no special answer succeed with empty data, including the two above that only
    // store something.
    return { status: 200, data: {} }
  }

  async function request(path: string, { method = 'GET', body }: { method?: string; body?: unknown } = {}) {
    const call = `${method} ${path}`
    calls.push(call)
    // Runs before the answer is built, so that the answer already shows the change.
    meanwhile.get(call)?.()
    const given = answer(call, body)
    // `delete` returns true only if the call was listed, which both loses this answer and lets the
    // next one through. The state was already changed by `answer`.
    return losing.delete(call) ? { status: 0, data: null } : given
  }
  return { state, losing, meanwhile, calls, request }
}

/**
 * `unlocked` stands for having the password, `needsRecovery` forbids making keys although the
 * password is there, and `unlinked` collects the scopes that an administrator took away.
 */
function newManager({ unlocked = true, unlinked = new Set<string>(), needsRecovery = false } = {}) {
  const events: string[] = []
  return {
    events,
    unlinked,
    keys: createPracticeKeyManager({
      whoIsSignedIn: async () =>
        signedInAs(
          { practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null },
          service.request,
        ),
      appId: () => 'kivo',
      vault: {
        canWrap: () => unlocked,
        wrap: (key) => encryptField(key, passwordKey),
        unwrap: (copy) => decryptField(copy, passwordKey),
        salt: () => SALT,
        opensCopies: async () => true,
        noteOutdated: () => {},
        // Stricter than `canWrap`: a person who still has to recover may wrap keys but not make
        // new ones.
        mayMakeKeys: () => unlocked && !needsRecovery,
      },
      openForDevice: async (ciphertext_b64) => openSealedKeys({ ciphertext_b64 }, device),
      approval: { isRequired: () => false },
      adminUnlink: {
        has: (name) => unlinked.has(name),
        seen: () => null,
        note: ({ scope_type, scope_id }) => void unlinked.add(`${scope_type}:${scope_id}`),
      },
      changed: () => void events.push('changed'),
      swappedKeys: async () => new Set(),
      noteHandOver: () => {},
      isKeyLost: async () => false,
      // Does nothing, so no later pass starts by itself and each test decides when to sync again.
      lookAgain: async () => {},
      now: () => 0,
      info: (event) => void events.push(event),
    }),
  }
}

test('the first computer creates the key, and all members compute the same match hashes', async () => {
  const { keys } = newManager()
  // Before the first unlock the manager belongs to no practice, so `sync` sends no request and
  // stays locked.
  expect(await keys.sync()).toMatchObject({ state: 'locked' })
  expect(await keys.unlock()).toMatchObject({ state: 'ready', keyVersion: 1 })
  const sealedNote = keys.seal({ note: 'Grüße' })
  // The first two numbers are the same in international form. Seven digits are fewer than the ten
  // required, and the second address has no dot after the @, so both are dropped. Five inputs give
  // two hashes.
  const hashes = keys.matchHashes(
    ['(555) 123-4567', '+1 555 123 4567', '5551234'],
    [' Ana@Example.com ', 'ana@example'],
  )
  expect(hashes).toEqual([keys.matchHashOf('phone:+15551234567'), keys.matchHashOf('email:ana@example.com')])

  // The rotation makes version 2, yet the hashes below must stay equal, because the match key is
  // derived from version 1 and the practice id. Version 1 also still has to open the older note.
  service.state.rotation_required = true
  expect(await keys.sync()).toMatchObject({ state: 'ready', keyVersion: 2 })
  const { keys: colleague } = newManager()
  await colleague.unlock()
  expect(colleague.open(sealedNote.ciphertext_b64, sealedNote.key_version)).toEqual({ note: 'Grüße' })
  expect(colleague.matchHashes(['555.123.4567'], ['ANA@example.com'])).toEqual(hashes)
})

// The service has stored the key although the manager sees a failure. Making another one would
// leave the stored key without its private half.
test.each(['POST /practice-key', 'POST /practice-key/rotate'])('a lost answer to %s loses no key', async (call) => {
  if (call.endsWith('rotate')) {
    await newManager().keys.unlock()
    service.state.rotation_required = true
  }
  service.losing.add(call)
  const { keys } = newManager()
  await keys.unlock()
  expect(await keys.sync()).toMatchObject({ state: 'ready', keyVersion: call.endsWith('rotate') ? 2 : 1 })
  // A single call shows that the manager recognised its own key at the service instead of sending
  // another.
  expect(service.calls.filter((one) => one === call)).toHaveLength(1)
})

test('a hand-over is imported only when it matches what the service lists', async () => {
  // `forged` claims the same version as `second` but is a different pair, and `future` is newer
  // than what the service names.
  const [first, second, forged, future] = [testEntry(1), testEntry(2), testEntry(2), testEntry(3)]
  service.state.current = second
  const payload = (...keys: ScopeKeyEntry[]) => scopeKeyPayload('practice', 'harbor', keys)
  // Only the last update is usable: the first is for another practice, the second holds a version
  // that is too new and a false version 2, and the third can't be opened. The single pair without
  // a version counts as version 1.
  service.state.updates = [
    sealed({ ...payload(first), scope_id: 'willow' }),
    sealed(payload(future, forged)),
    { ciphertext_b64: 'AAAA' },
    // Before keys had versions, a payload held a single pair.
    sealed({ v: 1, scope_type: 'practice', scope_id: 'harbor', pub: first.pub, priv: first.priv }),
  ]
  const { keys } = newManager()
  expect(await keys.unlock()).toMatchObject({ state: 'waiting' })
  expect([1, 2, 3].filter(keys.hasVersion)).toEqual([1])
  // Holding version 1 isn't enough to seal, because new data goes to the version that the service
  // names, here 2.
  expect(() => keys.seal({})).toThrow('practice_key_unavailable')

  // The forged pair travels in the same payload as the genuine one and must not displace it.
  service.state.updates.push(sealed(payload(second, forged)))
  expect(await keys.sync()).toMatchObject({ state: 'ready' })
  // What was imported is also stored under the password, so the next unlock doesn't depend on the
  // hand-over.
  expect(service.state.copies.map((copy) => copy.key_version)).toEqual([1, 2])
})

test('whoever still has the older versions hands them to those who began anew, also after a lost connection', async () => {
  // This computer gets version 1 from its own copy and version 2 from a hand-over, so it ends up
  // with more than the sender handed out.
  const [older, newer] = [testEntry(1), testEntry(2)]
  const payload = scopeKeyPayload('practice', 'harbor', [newer])
  // `linked` means it has the newest version, and such a device is normally passed over. It is
  // served here only because the manager noted that others lack older versions.
  const colleague = { device_id: 'colleague', sub: 'sam', public_key_b64: toB64(device.publicKey), linked: true }
  Object.assign(service.state, {
    current: newer,
    copies: [copyOf(older)],
    updates: [sealed(payload)],
    devices: [colleague],
  })
  // The first attempt finds no devices. The note that others lack versions must outlast that
  // failure for a later sync to try again.
  service.losing.add('GET /practice-key/devices')
  const { keys } = newManager()
  await keys.unlock()
  // More passes than needed: the colleague must get the versions once, not with each sync.
  for (const _ of [1, 2, 3]) await keys.sync()
  const handed = service.state.handed.map(({ ciphertext_b64 }) => openSealedKeys({ ciphertext_b64 }, device))
  expect(handed).toMatchObject([{ keys: [{ key_version: 2 }, { key_version: 1 }] }])
})

test('one broken device stops no hand-over; those that have the key get none, and nobody gets an outdated one', async () => {
  await newManager().keys.unlock()
  const phone = generateLineKeypair()
  // Only the phone is due: the first key can't be read, and the tablet already has the key. The
  // phone's key is in the URL-safe alphabet, which must be accepted too.
  service.state.devices = [
    { device_id: 'broken', sub: 'sam', public_key_b64: '?', linked: false },
    { device_id: 'phone', sub: 'sam', public_key_b64: phone.publicKey.toString('base64url'), linked: false },
    { device_id: 'tablet', sub: 'sam', public_key_b64: toB64(phone.publicKey), linked: true },
  ]
  const { keys } = newManager()
  await keys.unlock()
  // `unlock` resolves as soon as the key is open, possibly before the hand-over is done, so the
  // result is read only after a further pass.
  await keys.sync()
  const [update, ...others] = service.state.handed
  expect([update?.device_id, others]).toEqual(['phone', []])
  expect(openSealedKeys({ ciphertext_b64: update?.ciphertext_b64 ?? '' }, phone)).toMatchObject({
    scope_id: 'harbor',
    keys: [{ key_version: 1, pub: service.state.current?.pub }],
  })

  // A colleague's computer rotates while this one is about to hand over again.
  service.meanwhile.set('GET /practice-key/devices', () => void (service.state.current = testEntry(2)))
  // The pass starts with version 1, but the device list already names version 2, which this
  // computer lacks. Handing on version 1 now would make the phone count as up to date, so the
  // count stays at one.
  await keys.sync()
  expect(service.state.handed).toHaveLength(1)
})

test('copies that the password doesn’t open are replaced, but never under a password that is no longer the person’s', async () => {
  const key = testEntry()
  service.state.current = key
  service.state.copies = [copyOf(key, oldKey)]
  // Restoring the key first means the manager holds it although the stored copy doesn't open. The
  // old password opening that copy at the end proves that it wasn't replaced.
  const unlockWith = async (more: object = {}) => {
    const { keys } = newManager(more)
    keys.restore('harbor', [key])
    await keys.unlock()
    await keys.sync()
    return decryptField(service.state.copies[0] as KeyCopy, oldKey)
  }
  // The manager may not make keys here, so the copy stays as it was.
  expect(await unlockWith({ needsRecovery: true })).toEqual(key.priv)
  // The service's salt now differs from the vault's, as after a password change elsewhere. A copy
  // wrapped with this vault's key would be of no use to the person.
  service.state.salt = Buffer.alloc(16, 9)
  expect(await unlockWith()).toEqual(key.priv)
  service.state.salt = SALT
  // With matching salts and no recovery pending the copy is replaced. The old password then fails,
  // and the current one opens the same private key.
  await expect(unlockWith()).rejects.toThrow('wrapped_by_another_key')
  expect(decryptField(service.state.copies[0] as KeyCopy, passwordKey)).toEqual(key.priv)
})

test('a revoked practice key is dropped, and a held key is never recreated', async () => {
  await newManager().keys.unlock()
  const { keys, unlinked } = newManager()
  await keys.unlock()
  // The service still names a key, but the manager drops what it holds and notes the practice as
  // unlinked. The state is therefore "waiting", not "no_key".
  service.state.practice_unlinked = true
  expect(await keys.unlock()).toMatchObject({ state: 'waiting' })
  expect([keys.hasVersion(1), [...unlinked]]).toEqual([false, ['practice:harbor']])

  // Restored but never confirmed by the service, so the manager isn't ready when the answer names
  // no key. That looks like a new practice, yet a fresh version 1 would compete with the one it
  // holds.
  const held = newManager()
  held.keys.restore('harbor', [testEntry()])
  service.state.current = null
  service.state.practice_unlinked = false
  expect(await held.keys.unlock()).toMatchObject({ state: 'no_key' })
  expect(held.events).toContain('practice_key_missing_on_service')
})

test('an answer that names no key closes none that is open', async () => {
  const { keys } = newManager()
  await keys.unlock()
  // Unlike in the test above, the key was confirmed before, so the empty answer is ignored and the
  // record kept.
  service.state.current = null
  expect(await keys.sync()).toMatchObject({ state: 'ready' })
})

test('without the password a due rotation waits, and what was restored still opens', async () => {
  await newManager().keys.unlock()
  const first = newManager()
  await first.keys.unlock()
  const { ciphertext_b64 } = first.keys.seal(1)
  service.state.rotation_required = true
  // Without the password nothing can be wrapped, so this manager can neither create nor rotate. It
  // has only the restored entries.
  const { keys, events } = newManager({ unlocked: false })
  keys.restore('harbor', first.keys.entries())
  // Restoring sets the practice but not what the service lists, and no request has been made yet.
  expect(keys.status()).toMatchObject({ state: 'no_key' })
  // Opening needs only the version that the data was sealed to, so it works before the service has
  // answered.
  expect(keys.open(ciphertext_b64, 1)).toBe(1)
  service.losing.add('GET /practice-key')
  expect(await keys.sync()).toMatchObject({ state: 'unanswered' })
  // The next answer gets through and confirms version 1. The rotation stays due until a computer
  // with the password does it.
  expect(await keys.sync()).toMatchObject({ state: 'ready', keyVersion: 1, rotationRequired: true })
  expect(events, 'what the keys open is read from now on').toEqual(['practice_key_fetch_failed', 'changed'])
})
