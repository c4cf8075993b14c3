/*
 * Runs the device identities against a keychain in memory, a test database and a clock that the
 * tests move by hand, along with the erasure of practice keys and the cleaning of computer names.
 * Tests reach the keychain on two levels: through `system`, the raw store, they plant entries or
 * make it fail, and through `keychain` they use the same wrapper as the code under test. Each test
 * calls `setUp` for its own set, so nothing carries over.
 */
import { createHmac, hkdfSync } from 'node:crypto'

import sodium from 'sodium-native'
import { expect, test } from 'vitest'

import { generateLineKeypair, sealPayload } from '#main/core/crypto/lineSealedBox.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createKeyErasure } from '#main/core/erasure/keyErasureCore.ts'
import { createKeychain, memoryKeychain } from '#main/core/secrets/keychainCore.ts'
import { ringLoginTranscript } from '#main/core/session/ringLogin.ts'

import { cleanComputerName } from './computerName.ts'
import { createDeviceIdentity } from './deviceIdentityCore.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'

const SERVICE = 'ZivoRiri'

function setUp() {
  const system = memoryKeychain()
  // An object, so that a test can move the time that the closures below read.
  const clock = { now: 1_000 }
  const database = createTestDatabase()
  const silent = { info: () => {}, warn: () => {} }
  const keychain = createKeychain({
    load: async () => system,
    testMode: () => false,
    environment: 'production',
    now: () => clock.now,
    warn: () => {},
  })
  const meta = createMetaStore(database.getDb)
  const forgotten: string[] = []
  // Records the practices in order, repeats included, so that tests can tell how often each was
  // forgotten.
  const forgetPracticeKeys = (practiceId: string) => void forgotten.push(practiceId)
  const trouble = { keyIsMissing: false }
  const devices = createDeviceIdentity({
    keychain,
    rows: createDeviceKeysStore(database.getDb),
    meta,
    forgetPracticeKeys,
    noteKeyMissing: (isMissing) => void (trouble.keyIsMissing = isMissing),
    now: () => clock.now,
    ...silent,
  })
  const erasure = createKeyErasure({ keychain, forgetPracticeKeys, ...database, ...silent })
  // Cuts each account after its last `::`, which leaves the device id, or the practice in the case
  // of a master key.
  const accounts = async () => (await system.list(SERVICE)).map(({ account }) => account.replace(/^.*::/, ''))
  return { system, clock, database, keychain, meta, devices, erasure, forgotten, accounts, trouble }
}

test('each person on a shared computer has an identity of their own', async () => {
  const { devices, meta } = setUp()
  // The two calls for `ana` run at the same time and have to share one creation; otherwise each
  // would store a key pair of its own.
  const [ana, again, ben] = await Promise.all([
    devices.ensureDeviceKeypair('p1', 'ana'),
    devices.ensureDeviceKeypair('p1', 'ana'),
    devices.ensureDeviceKeypair('p1', 'ben'),
  ])
  expect(again).toEqual(ana)
  expect(ben.deviceId).not.toBe(ana.deviceId)
  expect(devices.ownDeviceIdFor('p1', 'ben')).toBe(ben.deviceId)
  // Without a person the last sign-in decides, and none is stored yet. The lookup is then for an
  // identity without an owner, which doesn't exist here.
  expect(devices.ownDeviceIdFor('p1')).toBeNull()
  meta.set('last_sign_in', '{"sub":"ana","practice_id":"p1"}')
  expect(devices.ownDeviceIdFor('p1')).toBe(ana.deviceId)
  expect(devices.currentOwnDeviceId()).toBe(ana.deviceId)

  expect(await devices.forgetIdentity('p1', 'ana', 'removed')).toBe(1)
  // The old identity must not come back from memory: a forgotten person gets a new device id,
  // while Ben's stays.
  expect((await devices.ensureDeviceKeypair('p1', 'ana')).deviceId).not.toBe(ana.deviceId)
  expect(devices.holdsIdentity('p1', 'ben')).toBe(true)
})

test('an identity whose private key is missing is kept, and checked again later', async () => {
  const { devices, keychain, clock, system } = setUp()
  const { deviceId } = await devices.ensureDeviceKeypair('p1', 'ana')
  const account = `kivo_line_device_private_key::p1::${deviceId}`
  const secret = await system.get(SERVICE, account)
  // Deletes the private key but leaves the row, which is the state this test is about.
  await devices.forgetDeviceKeys({})
  expect((await devices.ensureDeviceKeypair('p1', 'ana')).deviceId).toBe(deviceId)
  await expect(devices.getDeviceKeypair('p1', 'ana')).rejects.toThrow('missing from keychain')

  await keychain.setPassword(SERVICE, account, secret ?? '')
  // Exactly the interval after which a row seen without its key is no longer answered from memory.
  clock.now += 600_000
  expect((await devices.ensureDeviceKeypair('p1', 'ana')).deviceId).toBe(deviceId)
  expect((await devices.getDeviceKeypair('p1', 'ana')).privateKeyB64).toBe(secret)
})

test('no row is written for a key that the keychain refused', async () => {
  const { devices, system } = setUp()
  const { set } = system
  // The refusal has to come before the row is inserted, or the database would name a device whose
  // private key was never stored.
  system.set = async () => Promise.reject(new Error('locked'))
  await expect(devices.ensureDeviceKeypair('p1', 'ana')).rejects.toThrow('locked')
  expect(devices.hasDeviceIdentity()).toBe(false)
  system.set = set
  // A failed attempt isn't remembered, so the next call starts afresh and succeeds.
  await expect(devices.ensureDeviceKeypair('p1', 'ana')).resolves.toBeTruthy()
})

test('an unclaimed identity can be claimed once', async () => {
  const { devices } = setUp()
  const { deviceId } = await devices.ensureDeviceKeypair('p1', null)
  expect(devices.unclaimedDeviceIds()).toEqual([deviceId])
  // `other` has no row and doesn't count.
  expect(devices.claimIdentity([deviceId, 'other'], 'ana')).toBe(1)
  expect(devices.claimIdentity([deviceId], 'ben')).toBe(0)
  expect((await devices.ensureDeviceKeypair('p1', 'ana')).deviceId).toBe(deviceId)
  // The claimed identity now has an owner, so asking for one without an owner creates another.
  expect((await devices.ensureDeviceKeypair('p1', null)).deviceId).not.toBe(deviceId)
})

test('a lost database gets its identities back from the keychain, except one that is damaged', async () => {
  const { system, devices, database } = setUp()
  const ana = await devices.ensureDeviceKeypair('p1', 'ana')
  // An entry under the right prefix from which no public key can be computed. It is skipped, and
  // the count below stays at one.
  await system.set(SERVICE, 'kivo_line_device_private_key::a::damaged', 'AAAA')
  database.getDb().exec('DELETE FROM device_keys')
  expect(await devices.restoreFromKeychain()).toBe(1)
  // The public key was computed anew from the private one and matches the first. The row is found
  // under null because restored identities have no owner yet.
  expect(devices.ownDeviceRow('p1', null)).toEqual({ device_id: ana.deviceId, public_key_b64: ana.publicKeyB64 })
})

test('sign-out keeps the keys of every identity and sweeps those without one', async () => {
  const { devices, system, accounts, forgotten } = setUp()
  const { deviceId } = await devices.ensureDeviceKeypair('p1', 'ana')
  await system.set(SERVICE, 'kivo_line_device_private_key::p1::stray', 'x')
  await system.set(SERVICE, 'kivo_line_db_master_key::__onboarding__', 'x')
  // Two are removed: the stray key that no row names, and the onboarding key. The key of Ana's
  // identity stays until the call without `keepIdentity` below.
  expect(await devices.forgetDeviceKeys({ keepIdentity: true, onboardingKey: true })).toBe(2)
  expect(await accounts()).toEqual([deviceId])
  expect(forgotten).toEqual(['__onboarding__'])
  expect(await devices.forgetDeviceKeys({})).toBe(1)
})

test('opens what was sealed for this computer, and tells when the keychain lacks the key for it', async () => {
  const { devices, meta, keychain, trouble } = setUp()
  // Opening takes no person as an argument, so the identity is that of the last sign-in.
  meta.set('last_sign_in', '{"sub":"ana","practice_id":"p1"}')
  const { publicKeyB64 } = await devices.ensureDeviceKeypair('p1')
  const { ciphertext_b64 } = sealPayload({ line: 'l1' }, Buffer.from(publicKeyB64, 'base64url'))
  expect(await devices.openSealedForDevice(ciphertext_b64, 'p1')).toEqual({ line: 'l1' })
  // Sealed to a different key pair, so the private key is there but doesn't fit. That is an error
  // of its own, not a missing key.
  const other = sealPayload({}, generateLineKeypair().publicKey).ciphertext_b64
  await expect(devices.openSealedForDevice(other, 'p1')).rejects.toThrow('Failed to open sealed key update')

  const { getPassword } = keychain
  // Swaps in one answer of the keychain, ignores whether the opening worked, and returns what was
  // noted about the key.
  const read = async (answer: typeof getPassword) => {
    keychain.getPassword = answer
    await devices.openSealedForDevice(ciphertext_b64, 'p1').catch(() => {})
    return trouble.keyIsMissing
  }
  // A locked keychain says nothing about whether the key exists, so the note stays as it was. Only
  // an answer without a key sets it, and the next successful read takes it back.
  expect(await read(() => Promise.reject(new Error('locked')))).toBe(false)
  expect(await read(async () => null)).toBe(true)
  expect(await read(getPassword)).toBe(false)
})

test('proves the device key to a server that computes the same proof from its own half', async () => {
  const { devices } = setUp()
  const server = generateLineKeypair()
  const serverKey = server.publicKey.toString('base64url')
  const { deviceId, publicKeyB64 } = await devices.ensureDeviceKeypair('p1', 'ana')
  const transcript = ringLoginTranscript('c1', 'ana', deviceId)
  // The first line is a label of 18 printable characters, which the key derivation below uses
  // again.
  expect(transcript).toMatch(/^[ -~]{18}\nc1\nana\n[^\n]+$/)

  const shared = Buffer.alloc(32)
  const devicePublicKey = Buffer.from(publicKeyB64, 'base64url')
  // The server's private key with the device's public key gives the same shared secret as the
  // device's private key with the server's public key. That is why both sides reach one proof
  // without sending a private key.
  sodium.crypto_scalarmult(shared, server.privateKey, devicePublicKey)
  // The server's key comes first; the other order would give another key and another proof.
  const salt = Buffer.concat([server.publicKey, devicePublicKey])
  const key = Buffer.from(hkdfSync('sha256', shared, salt, transcript.slice(0, 18), 32))
  const expected = createHmac('sha256', key).update(transcript).digest('base64url')

  expect(await devices.deviceKeyRingProof('p1', deviceId, serverKey, transcript, 'ana')).toBe(expected)
  // Another device id and a malformed server key both give null instead of an error.
  expect(await devices.deviceKeyRingProof('p1', 'other', serverKey, transcript, 'ana')).toBeNull()
  expect(await devices.deviceKeyRingProof('p1', deviceId, 'short', transcript, 'ana')).toBeNull()
})

test('erasing a practice’s keys leaves those of others, and says when a step failed', async () => {
  const { erasure, system, keychain, forgotten } = setUp()
  // Gives `kivo_line_db_master_key::p1` and, for the other two, `kivo_scope_key::…`, the two forms
  // of account that belong to a practice.
  const entries = ['db_master_key::p1', 'scope_key::p1::line::l1::1', 'scope_key::p2::line::l1::1'].map((name) =>
    name.startsWith('db') ? `kivo_line_${name}` : `kivo_${name}`,
  )
  for (const account of [...entries, 'kivo_line_db_master_key::__onboarding__']) await system.set(SERVICE, account, 'x')
  const { list } = system
  // Without a list the scope keys can't be found, so the erasure reports a failure. The master
  // key's account follows from the practice id alone, and is gone all the same.
  system.list = async () => Promise.reject(new Error('locked'))
  expect(await erasure.cryptoErase(['p1'], 'signout')).toEqual({ ok: false })
  expect(await system.get(SERVICE, entries[0] ?? '')).toBeNull()

  system.list = list
  expect(await erasure.practicesWithKeys()).toEqual(['p1', 'p2'])
  // The repeated and the empty id are dropped: together with the failed attempt, `p1` is forgotten
  // twice in all, not three times.
  expect(await erasure.cryptoErase(['p1', 'p1', ''], 'revoke')).toEqual({ ok: true })
  expect(await erasure.practicesWithKeys()).toEqual(['p2'])
  // What remains is the scope key of `p2` and the onboarding key, which `practicesWithKeys`
  // doesn't report as a practice.
  expect((await keychain.findCredentials(SERVICE)).length).toBe(2)
  expect(forgotten).toEqual(['p1', 'p1'])
  expect(await erasure.cryptoErase([], 'signout')).toEqual({ ok: true })
})

test.each([
  { raw: 'My-Mac.local', platform: 'darwin', hostname: true, gives: 'My Mac' },
  { raw: 'front-desk.lan', platform: 'linux', hostname: true, gives: 'front-desk' },
  { raw: ' Dr. Ana’s\u0000\tMac ', platform: 'darwin', hostname: false, gives: 'Dr. Ana’s Mac' },
  { raw: 'LocalHost', platform: 'linux', hostname: true, gives: undefined },
  { raw: 'x'.repeat(150), platform: 'win32', hostname: false, gives: 'x'.repeat(100) },
] as const)('names the computer $gives', ({ raw, platform, hostname, gives }) =>
  expect(cleanComputerName(raw, platform, hostname)).toBe(gives),
)
