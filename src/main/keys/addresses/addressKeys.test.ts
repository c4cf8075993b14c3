/*
 * Runs the address key manager and the reader-list check against a service kept in memory.
 * `playAddress` builds that service and the dependencies around one address; tests change its
 * fields between runs, then read the manager's status or what the service has stored. A second
 * manager built from the same dependencies plays a restart or another computer: it meets the same
 * service and the same pins file. Signatures are real, while wrapping merely compares a password,
 * so a password change is one assignment.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'
import { copyOf } from '#main/core/crypto/secretBytes.ts'
import { generateSigningKeypair, signBytes } from '#main/core/crypto/signatures.ts'
import { createRecordFile } from '#main/keys/recordFile.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { createAddressKeyManager, type AddressKeysDeps } from './addressKeyManagerCore.ts'
import { createAddressListing } from './addressListing.ts'
import { createAddressPinFile } from './addressPins.ts'
import type { StoredReaderList } from './addressRecords.ts'
import { createAddressRights } from './addressRights.ts'
import { createAddressSessions } from './addressSession.ts'
import { createHeldKeys } from './heldKeys.ts'
import { createReaderLists } from './readerLists.ts'

/**
 * Signed lists carry this same instant as `issued_at`, which lets the stale case pin a time just
 * one millisecond later.
 */
const NOW = Date.parse('2026-03-02T10:00:00Z')
/**
 * Shared by all tests: `signing` signs with it and `trustedSigningKey` answers with its public
 * half, so a list signed by hand below verifies as one from 'laptop'.
 */
const device = generateSigningKeypair()

let folder: string
// A new folder for each test, so pins saved by one can't decide another. `void` drops the assigned
// string, because vitest gives a meaning to what a hook returns.
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'kivo-addresses-'))))
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * The service counts in `version`, while the listing and the answers to a new key say
 * `key_version`; the listing below sends both.
 */
interface ListedKey {
  version: number
  public_key_b64: string
}

/** A service with one address of Dana's, and her computer. */
function playAddress(more: Record<string, unknown> = {}) {
  // `more` is spread last, so a test can replace any default. The object is changed in place
  // afterwards, by the routes and by the tests.
  const address = {
    sender_id: 'dana',
    kind: 'personal',
    owner_sub: 'dana',
    versions: [] as ListedKey[],
    copies: [] as Record<string, unknown>[],
    rotation_required: false,
    ...more,
  }
  // Holds every request in order, including those whose answer is then lost.
  const calls: string[] = []
  // What a test can turn: `password` is at once the salt and the mark on each wrapped copy, `lost`
  // names one "METHOD path" whose answer never arrives, and `unread` makes the service report that
  // the address has no reader.
  const service = {
    address,
    calls,
    password: 'first',
    list: null as StoredReaderList | null,
    requests: [] as Record<string, unknown>[],
    handedOver: [] as unknown[],
    lost: '',
    unread: false,
  }
  const done = (data: unknown = {}): ApiResponse => ({ status: 200, data })

  // Serves the first key and rotations alike. The number is the count plus one: none stored gives
  // 1, one stored gives 2. A rotation sent twice would therefore leave a third version behind,
  // which is what the tests count.
  function addVersion(body: Record<string, unknown>): ApiResponse {
    const [version, public_key_b64] = [address.versions.length + 1, textOf(body.public_key_b64)]
    address.versions.push({ version, public_key_b64 })
    // Nonce and ciphertext lie flat beside the version, so a test can tell from a copy's `nonce`
    // which password it was wrapped under.
    address.copies.push({ version, public_key_b64, ...recordOf(body.wrapped_private_key) })
    address.rotation_required = false
    return done({ scope_key_id: 'key-dana', key_version: version, public_key_b64 })
  }

  const answers: Record<string, (body: Record<string, unknown>) => ApiResponse> = {
    'GET /users/me/key-salt': () => done({ salt: toB64(Buffer.from(service.password)) }),
    'GET /team/people': () =>
      done({
        people: [
          { user_id: 'dana', role: 'owner' },
          { user_id: 'sam', role: 'clinician' },
        ],
      }),
    'GET /email/address-keys': () => {
      // Before the first key `at(-1)` is undefined and spreading `key` adds nothing, so the
      // address is listed with neither key nor `scope_key_id`. Later the newest version is the one
      // listed.
      const current = address.versions.at(-1)
      const key = current && { ...current, key_version: current.version, scope_key_id: 'key-dana' }
      return done({ addresses: [{ ...address, ...key, wrapped_private_keys: address.copies }] })
    },
    'GET /email/senders/dana/pending-wraps': () => done({ reader_list: service.list, requests: service.requests }),
    'PUT /email/senders/dana/readers': ({ signed_list, ...list }) => {
      // The signature arrives as `signed_list` but is handed out again as `signature_b64`, with
      // the signer filled in by the service.
      service.list = { ...list, signature_b64: signed_list, signer_sub: 'dana' } as StoredReaderList
      return done()
    },
    'POST /email/senders/dana/key-updates': ({ updates }) => {
      // Just recorded: the request that led to it stays open.
      service.handedOver.push(updates)
      return done()
    },
    'GET /email/senders': () => done({ senders: [{ id: 'dana', no_reader: service.unread ? {} : null }] }),
    'POST /email/senders/dana/key': addVersion,
    'POST /email/senders/dana/key/rotate': addVersion,
    'POST /email/senders/dana/key/wrapped': (body) => {
      const { key_version: version, public_key_b64, wrapped_private_key } = body
      // The earlier copy of this version goes first, so storing again replaces it and doesn't pile
      // up a second one.
      address.copies = address.copies.filter((copy) => copy.version !== version)
      address.copies.push({ version, public_key_b64, ...recordOf(wrapped_private_key) })
      return done()
    },
  }

  const deps: AddressKeysDeps = {
    whoIsSignedIn: async () =>
      signedInAs(
        { practiceId: 'willow', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null },
        async (path, { method = 'GET', body } = {}) => {
          const call = `${method} ${path}`
          calls.push(call)
          // The route runs before `lost` is looked at. A lost call has thus already changed the
          // service, and the caller sees just status 0. Routes without an entry succeed with an
          // empty object.
          const answer = answers[call]?.(recordOf(body)) ?? done()
          return call === service.lost ? { status: 0, data: null } : answer
        },
      ),
    appId: () => 'kivo',
    vault: {
      canWrap: () => true,
      mayMakeKeys: () => true,
      // The nonce is the password at the time of wrapping. A copy made under 'first' throws in
      // `unwrap` once `service.password` is 'second'.
      wrap: (priv) => ({ nonce: service.password, ciphertext: toB64(priv) }),
      unwrap: ({ nonce, ciphertext }) => {
        if (nonce !== service.password) throw new Error('wrapped_by_another_key')
        // Decoded anew at each call, since `openCopies` zeroes the buffer it gets.
        return copyOf(Buffer.from(ciphertext, 'base64'))
      },
      salt: () => Buffer.from(service.password),
      opensCopies: async () => true,
      noteOutdated: () => {},
    },
    openForDevice: () => Promise.reject(new Error('not_sealed_to_this_device')),
    signing: {
      settled: async () => {},
      ownApprovalState: async () => 'signed',
      signWithDeviceKey: async (message) => ({
        signature_b64: signBytes(message, device.secretKey),
        signer_device_id: 'laptop',
        signing_public_key_b64: toB64(device.publicKey),
      }),
      // As a target for keys, 'phone' alone is approved, and just when its public key is given.
      verifyTarget: async (id, devicePublicKeyB64, sub) =>
        id === 'phone' && devicePublicKeyB64
          ? { decision: 'ok', sub, devicePublicKeyB64, signingPublicKeyB64: '' }
          : { decision: 'wait', reason: 'not_yet_signed' },
      // As a signer, 'laptop' alone is known; any other device id has to wait.
      trustedSigningKey: async (id, sub) =>
        id === 'laptop'
          ? { decision: 'ok', sub, signingPublicKeyB64: toB64(device.publicKey) }
          : { decision: 'wait', reason: 'not_yet_signed' },
    },
    pins: createRecordFile(
      () => join(folder, 'pins.json'),
      'pins',
      () => {},
    ),
    adminUnlink: { has: () => false, seen: () => null, note: () => {} },
    awaitsApproval: () => false,
    notice: () => {},
    now: () => NOW,
    info: () => {},
  }
  return { service, deps }
}

/**
 * Names the fields to overwrite once the list is signed, so the signature still covers the old
 * values.
 */
type Change = (list: StoredReaderList) => Partial<StoredReaderList>
const asSigned: Change = () => ({})

// In each row `change` alters the signed list, `address` what the service says of the address, and
// `pins` what this computer remembers of it.
test.each<{ why: string; gives: string; change?: Change; address?: Record<string, unknown>; pins?: unknown }>([
  { why: 'a list as its owner signed it', gives: 'ok' },
  { why: 'a reader whom the service added', gives: 'bad_signature', change: () => ({ readers: ['dana', 'eve'] }) },
  { why: 'a list that a colleague signed', gives: 'signer_not_owner', change: () => ({ signer_sub: 'sam' }) },
  {
    why: 'a list from a computer that nobody approved',
    gives: 'signer_not_yet_signed',
    change: () => ({ signer_device_id: 'new' }),
  },
  {
    why: 'a practice address whose signer isn’t an administrator',
    gives: 'signer_not_owner_or_admin',
    // The people route lists Sam as a clinician, and a practice address has no owner who could
    // sign instead.
    change: () => ({ signer_sub: 'sam' }),
    address: { kind: 'practice', owner_sub: null },
  },
  { why: 'an address that has another owner now', gives: 'address_identity_changed', address: { owner_sub: 'eve' } },
  {
    why: 'an address that a colleague who left handed over to her',
    gives: 'ok',
    pins: { kind: 'personal', owner_sub: 'sam', list: null },
  },
  {
    why: 'a list that is older than the last one',
    gives: 'stale_list',
    pins: { kind: 'personal', owner_sub: 'dana', list: { v: 9, t: NOW + 1, kv: 1 } },
  },
  { why: 'pins that can’t be read', gives: 'pins_unreadable', pins: 'damaged' },
])('$why: $gives', async ({ gives, change = asSigned, address, pins }) => {
  // Unless a row brings its own pins, the address was first seen as Dana's and of the kind it has
  // now. With `owner_sub: 'eve'` on the service, the two disagree and the listing notes a
  // conflict.
  const pinned = pins ?? { kind: recordOf(address).kind ?? 'personal', owner_sub: 'dana', list: null }
  const file = pinned === 'damaged' ? '{' : JSON.stringify({ willow: { senders: { dana: pinned } } })
  writeFileSync(join(folder, 'pins.json'), file)
  const { deps } = playAddress(address)
  const held = createHeldKeys()
  const filed = createAddressPinFile(deps.info, deps.pins)
  const listing = createAddressListing(deps.info, { held, pins: filed })
  const rights = createAddressRights(deps.info, listing)
  // The parts are wired by hand, as `check` is called directly. All of them share one `held`, one
  // pins file and one listing.
  const lists = createReaderLists(deps, { held, pins: filed, listing, rights })
  const turn = await createAddressSessions(deps.whoIsSignedIn, held.clear).begin()
  // Has to come before `check`: fetching compares the listed owner and kind with the pins and
  // notes what changed.
  const [record] = (turn && (await listing.fetch(turn))) ?? []
  if (!turn || !record) throw new Error('There is no address')

  const { sender_id: sender } = record
  const issued_at = new Date(NOW).toISOString()
  // The order of these keys matters, because `JSON.stringify` keeps it and the signature is over
  // the resulting bytes.
  const fields = { issued_at, list_version: 3, practice_id: 'willow', readers: ['dana', 'sam'], sender_id: sender }
  const signature_b64 = signBytes(Buffer.from(`kivo-reader-list-v1${JSON.stringify(fields)}`), device.secretKey)
  const list = { ...fields, signature_b64, signer_sub: 'dana', signer_device_id: 'laptop' }
  const checked = await lists.check(turn, record, { ...list, ...change(list) })
  expect(checked).toMatchObject(gives === 'ok' ? { ok: true, readers: ['dana', 'sam'] } : { ok: false, reason: gives })
})

const statusOf = (keys: ReturnType<typeof createAddressKeyManager>) => keys.status().addresses[0]

test('a rotation whose answer was lost is found on the service, and not made twice', async () => {
  const { service, deps } = playAddress()
  const keys = createAddressKeyManager(deps)
  await keys.unlock()
  expect(statusOf(keys)).toMatchObject({ state: 'ready', key_version: 1 })

  service.address.rotation_required = true
  // The service makes version 2 and clears `rotation_required`, but the manager learns neither
  // from the answer.
  service.lost = 'POST /email/senders/dana/key/rotate'
  await keys.sync()
  await keys.sync()
  expect(statusOf(keys)).toMatchObject({ state: 'ready', key_version: 2, held_versions: 2 })
  // The status alone wouldn't show a second rotation that was made and lost again; the service's
  // own count does.
  expect(service.address.versions).toHaveLength(2)
})

test.each([
  { why: 'whose answer was lost', lost: 'POST /email/senders/dana/key/rotate' },
  { why: 'during which the reader list couldn’t be read', lost: 'GET /email/senders/dana/pending-wraps' },
])('after a rotation $why, other devices still get the new key', async ({ lost }) => {
  const { service, deps } = playAddress()
  const keys = createAddressKeyManager(deps)
  await keys.unlock()
  service.address.rotation_required = true
  service.lost = lost
  await keys.sync()

  service.lost = ''
  const device_public_key_b64 = toB64(generateLineKeypair().publicKey)
  // Dana's phone asks only after the troubled run, so a later run has to notice by itself that it
  // needs both versions.
  service.requests = [{ target_sub: 'dana', target_device_id: 'phone', state: 'open', device_public_key_b64 }]
  await keys.sync()
  // The outer array is the calls and the inner one the updates of a call: one call, for one
  // device, with the old and the new version together.
  expect(service.handedOver).toMatchObject([[{ device_id: 'phone', sealed: [{ version: 1 }, { version: 2 }] }]])
})

test('after a password change, the next run leaves no copy under the old password', async () => {
  const { service, deps } = playAddress()
  const keys = createAddressKeyManager(deps)
  await keys.unlock()
  service.password = 'second'
  await keys.sync()
  // One entry, not two: the copy under 'first' has been replaced.
  expect(service.address.copies).toMatchObject([{ version: 1, nonce: 'second' }])

  // Starts with no keys in memory, so it gets ready by opening the copy from the service under the
  // new password.
  const next = createAddressKeyManager(deps)
  await next.unlock()
  expect(statusOf(next)).toMatchObject({ state: 'ready' })
})

test('an address whose key is lost gets a new one only when nobody else can read it', async () => {
  const { service, deps } = playAddress()
  await createAddressKeyManager(deps).unlock()
  // The only copy is under a forgotten password, on a computer that never had the key.
  service.password = 'second'
  const keys = createAddressKeyManager(deps)
  await keys.unlock()
  // The copy fails to open, yet no new key is made, as another device might still hand the old one
  // over.
  expect(statusOf(keys)).toMatchObject({ state: 'waiting', waiting_for: 'hand_over' })
  service.unread = true
  await keys.sync()
  // Version 1 is still listed but its private key is gone, hence one held version of two.
  expect(statusOf(keys)).toMatchObject({ state: 'ready', key_version: 2, held_versions: 1 })
})

test('a new computer makes an address’s first key only once another one has let it in', async () => {
  const { service, deps } = playAddress()
  let waits = true
  // `waits` is read at each call, so the same manager sees the approval without being built again.
  const keys = createAddressKeyManager({ ...deps, awaitsApproval: () => waits })
  await keys.unlock()
  expect(service.address.versions).toEqual([])
  waits = false
  await keys.unlock()
  expect(statusOf(keys)).toMatchObject({ state: 'ready', key_version: 1 })
})

test('keys that arrive after a sign-out are not kept', async () => {
  const { service, deps } = playAddress()
  // Leaves a key and its copy on the service, so that the second manager has something to open.
  await createAddressKeyManager(deps).unlock()
  const keys = createAddressKeyManager(deps)
  const unlocking = keys.unlock()
  // `calls` counts both managers. Waiting here keeps the sign-out from coming before the listing
  // is asked for.
  await expect.poll(() => service.calls.filter((call) => call === 'GET /email/address-keys').length).toBe(2)
  keys.clear()
  // The interrupted run has to end before the checks, or a key kept late would go unnoticed. It
  // also mustn't reject.
  await unlocking
  expect(keys.held()).toEqual([])
  expect(keys.status().state).toBe('locked')
})
