/*
 * Runs device signing from end to end against a service held in memory and simulated computers. A
 * computer keeps its disk, password key and clock, and each launch builds a new signing instance
 * on top of them. Requests pass through signedInAs to the service, which logs them and answers
 * from its maps unless a test has planned another answer. Tests steer the outcome by planning
 * failures, editing the service's maps or salt, or moving a computer's clock, then look at
 * results, logged events and what was stored. The service is replaced before each test.
 */
import { randomBytes } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import { toB64 } from '#main/core/crypto/base64.ts'
import { decryptField, deriveLineKey, encryptField } from '#main/core/crypto/lineCrypto.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { verifyEd25519 } from '#main/core/crypto/signatures.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import type { SigningRoot } from '#shared/account/keyApi.ts'

import { createDeviceSigning } from './deviceSigningCore.ts'
import type { Pins } from './deviceTrust.ts'
import type { PendingRewrap } from './signingContext.ts'

/**
 * A status of 0 with null data plays the lost connection.
 */
type Answer = { status: number; data: unknown }
/**
 * With `never` as the value type, a field of the body can be read as whatever type its map wants,
 * without a cast at each use.
 */
type Body = Record<string, never>
const refused = (status: number, code: string): Answer => ({ status, data: { error: { code } } })
const ok = (data: unknown = {}): Answer => ({ status: 200, data })

/**
 * The service stamps approvals with this instant, and computers read it plus their own `ahead`.
 */
const NOW = Date.parse('2026-01-05T10:00:00Z')
/**
 * The salt tells which password is in force, so a computer that moves to the new password needs
 * both SALTS.new and newKey.
 */
const SALTS = { old: Buffer.alloc(16, 1), new: Buffer.alloc(16, 2) }
const oldKey = await deriveLineKey('old', SALTS.old)
const newKey = await deriveLineKey('new', SALTS.new)

/** The parts of the service that device signing needs. */
function newService() {
  const signingKeys = new Map<string, string>()
  const approvals = new Map<string, { record: object; signature_b64: string }>()
  const roots = new Map<string, SigningRoot>()
  const calls: string[] = []
  // Keyed by method and path, such as "POST /users/me/signing-root"; an entry stays in force until
  // it is cleared.
  const failures = new Map<string, Answer>()
  const salts = { current: SALTS.old as Buffer }

  function answer(sub: string, call: string, body: Body): Answer {
    // "POST /devices/second/approval/backfill" gives the device "second" and the rest
    // "approval/backfill". Other calls don't match and leave `what` undefined.
    const [, deviceId = '', what] = /^POST \/devices\/([^/]+)\/(.*)$/.exec(call) ?? []
    if (what === 'signing-key') {
      const known = signingKeys.get(deviceId)
      // The first key registered for a device stays. Sending the same one again succeeds, while a
      // different one gets a 409.
      if (known && known !== body.signing_public_key_b64) return refused(409, 'SIGNING_KEY_EXISTS')
      signingKeys.set(deviceId, body.signing_public_key_b64 ?? '')
      return ok({ created: !known })
    }
    if (what) {
      // Backfills and ordinary approvals land in the same map, and signatures aren't checked: that
      // is left to the computers that read the listing.
      approvals.set(deviceId, body as never)
      return ok()
    }
    if (call === 'GET /practice/devices/approvals')
      return ok({
        devices: [...signingKeys.keys()].map((device_id) => {
          // A device is listed once its signing key is registered, approved or not. Deleting it
          // from signingKeys therefore hides it, even though its approval stays in the map.
          const { record, signature_b64 } = approvals.get(device_id) ?? {}
          const created_at = new Date(NOW).toISOString()
          // The signature and the creation time go inside the record, because that is where
          // approvalListingFromApi looks for them.
          return record
            ? { sub: 'dana', device_id, state: 'signed', record: { ...record, signature_b64, created_at } }
            : { sub: 'dana', device_id, state: 'not_yet_signed', reason: 'no_record' }
        }),
        roots: [...roots].map(([of, root]) => ({ sub: of, version: 1, public_key_b64: root.public_key_b64 })),
      })
    if (call === 'GET /users/me/key-salt') return ok({ salt: toB64(salts.current) })
    if (call === 'GET /users/me/signing-root') return roots.has(sub) ? ok(roots.get(sub)) : refused(404, 'NO_ROOT')
    // Whatever reaches this point is stored as the caller's signing root, so a further kind of
    // request needs a branch of its own above.
    roots.set(sub, body as never)
    return ok()
  }

  return {
    signingKeys,
    approvals,
    roots,
    calls,
    failures,
    salts,
    request:
      (sub: string) =>
      async (path: string, call: { method?: string; body?: unknown } = {}) => {
        const name = `${call.method ?? 'GET'} ${path}`
        calls.push(name)
        // The call has been logged by now, so refused attempts count too. A planned answer
        // replaces the real one and leaves the service's maps unchanged.
        const planned = failures.get(name)
        return planned ?? answer(sub, name, (call.body ?? {}) as Body)
      },
  }
}

let service: ReturnType<typeof newService>
beforeEach(() => {
  service = newService()
})

function newComputer(deviceId: string, sub = 'dana') {
  const box = toB64(generateLineKeypair().publicKey)
  const seed = randomBytes(32)
  // Outlives a launch: instances started by the same computer share these pins and the pending
  // copy.
  const disk = { pins: new Map() as Pins, pending: null as PendingRewrap | null, full: false }
  // The vault reads this at each call, so changing it in place switches even a running instance to
  // another password.
  const unlocked = { key: oldKey, salt: SALTS.old }
  const clock = { ahead: 0 }
  const events: string[] = []
  const who = { practiceId: 'harbor', sub, deviceId, devicePublicKeyB64: box }
  // Builds an instance that holds no signing key yet. Its request reads `service` when someone
  // asks who is signed in, not when the computer is made.
  const launch = () =>
    createDeviceSigning({
      now: () => NOW + clock.ahead,
      whoIsSignedIn: async () => signedInAs(who, service.request(sub)),
      vault: {
        canWrap: () => true,
        wrap: (key) => encryptField(key, unlocked.key),
        unwrap: (copy) => decryptField(copy, unlocked.key),
        salt: () => unlocked.salt,
        opensCopies: async () => true,
        noteOutdated: () => {},
        persist: async () => events.push('persisted'),
      },
      pins: {
        read: async () => disk.pins,
        update: async (_practiceId, change) => {
          const result = change(disk.pins)
          disk.pins = result.pins
          return result
        },
      },
      pendingRewrap: {
        read: async () => disk.pending,
        write: async (record) => {
          if (disk.full) throw new Error('ENOSPC')
          disk.pending = record
        },
      },
      // The seed stays the same for the computer, and each caller gets a copy that it may wipe.
      signingSeed: async () => Buffer.from(seed),
      whenRestored: async () => {},
      info: (event) => events.push(event),
    })
  const signing = launch()
  /** The next launch, with the signing key from the keychain. */
  function relaunch() {
    const next = launch()
    // Only keys that the first instance still holds are carried over, through the same held and
    // restore pair that the key scope offers.
    for (const { scope_id, keys } of signing.scope.held()) next.scope.restore(scope_id, keys, 'harbor')
    return next
  }
  return { box, disk, unlocked, clock, events, launch, relaunch, signing }
}

const unwrapOld = (copy: SigningRoot['wrapped_private']) => decryptField(copy, oldKey)
const wrapNew = (key: Uint8Array) => encryptField(key, newKey)
/**
 * Covers approvals and backfills, but not the posting of signing keys or roots.
 */
const posts = () => service.calls.filter((call) => call.startsWith('POST') && call.includes('approval'))

test('the first computer approves itself with a new root, and vouches for the next one', async () => {
  const [laptop, phone] = [newComputer('laptop'), newComputer('phone')]
  expect(await laptop.signing.afterUnlock()).toBe('signed')
  expect(await laptop.signing.afterUnlock()).toBe('already_signed')
  expect(laptop.disk.pins.get('dana')).toBe(service.roots.get('dana')?.public_key_b64)

  // Without this the phone wouldn't be in the listing, and its state would be "unknown" rather
  // than "not_yet_signed".
  await phone.signing.prepareRequest()
  expect(await phone.signing.ownApprovalState()).toBe('not_yet_signed')
  const asking = {
    requester_sub: 'dana',
    device_id: 'phone',
    device_public_key_b64: phone.box,
    device_signing_public_key_b64: service.signingKeys.get('phone') ?? '',
  }
  // Two refusals before the real request: a device doesn't approve for another person, and "x" is
  // no valid signing key.
  expect(await laptop.signing.signApprovalFor({ ...asking, requester_sub: 'kim' })).toBe(false)
  expect(await laptop.signing.signApprovalFor({ ...asking, device_signing_public_key_b64: 'x' })).toBe(false)
  expect(await laptop.signing.signApprovalFor(asking)).toBe(true)

  expect(await phone.signing.ownApprovalState()).toBe('signed')
  expect(await phone.signing.afterUnlock()).toBe('already_signed')
  const colleague = newComputer('kims', 'kim')
  // Kim's computer has no pins, so it has to reach the phone through Dana's root and the laptop. A
  // null expected key means that the answer is to name the key.
  expect(await colleague.signing.verifyTarget('phone', null, 'dana')).toMatchObject({
    decision: 'ok',
    devicePublicKeyB64: phone.box,
  })
  // The laptop's key is offered as the phone's, which is refused and logged.
  expect(await colleague.signing.verifyTarget('phone', laptop.box, 'dana')).toMatchObject({ reason: 'key_mismatch' })
  expect(colleague.events).toContain('wrap_refused_unsigned')

  // After a forgotten password, the first computer asks the second one for its keys.
  const askingBack = {
    requester_sub: 'dana',
    device_id: 'laptop',
    device_public_key_b64: laptop.box,
    device_signing_public_key_b64: service.signingKeys.get('laptop') ?? '',
  }
  // True, but without a new record: the laptop is already trusted with this key. A record signed
  // by the phone would replace the root's, and the two would vouch only for each other.
  expect(await phone.signing.signApprovalFor(askingBack)).toBe(true)
  // A new computer has neither pins nor a cached listing, so the chain is judged afresh.
  expect(await newComputer('kims', 'kim').signing.verifyTarget('phone', null, 'dana')).toMatchObject({ decision: 'ok' })

  const signed = await phone.signing.signWithDeviceKey(Buffer.from('readers'))
  const believed = await colleague.signing.trustedSigningKey('phone', 'dana')
  expect(believed).toMatchObject({ signingPublicKeyB64: signed?.signing_public_key_b64 })
  // The signature is checked with the key that colleagues were told to trust, not just with any
  // key the phone returned.
  expect(verifyEd25519(Buffer.from('readers'), signed?.signature_b64, signed?.signing_public_key_b64)).toBe(true)
})

test('a swapped key is found even when the signer is gone', async () => {
  const [laptop, phone, colleague] = [newComputer('laptop'), newComputer('phone'), newComputer('kims', 'kim')]
  await laptop.signing.afterUnlock()
  await phone.signing.prepareRequest()
  await laptop.signing.signApprovalFor({
    requester_sub: 'dana',
    device_id: 'phone',
    device_public_key_b64: phone.box,
    device_signing_public_key_b64: service.signingKeys.get('phone') ?? '',
  })
  // The phone's signer vanishes from the listing, but the phone's own signed record remains, and
  // swappedKeys compares with that whatever the chain's verdict.
  service.signingKeys.delete('laptop')
  const swapped = async (public_key_b64: string) => [
    ...(await colleague.signing.swappedKeys([{ device_id: 'phone', sub: 'dana', public_key_b64 }])),
  ]
  expect([await swapped(phone.box), await swapped(colleague.box)]).toEqual([[], ['phone']])
})

test('once a device’s key is known, nothing that the service answers lets another one through', async () => {
  const [laptop, colleague, thief] = [newComputer('laptop'), newComputer('kims', 'kim'), newComputer('thief')]
  await laptop.signing.afterUnlock()
  const swapped = async (public_key_b64: string) => [
    ...(await colleague.signing.swappedKeys([{ device_id: 'laptop', sub: 'dana', public_key_b64 }])),
  ]
  // This first look leaves the laptop's key pinned on the colleague's computer, which the rest of
  // the test relies on.
  expect(await swapped(laptop.box)).toEqual([])

  const approvals = 'GET /practice/devices/approvals'
  const record = { device_public_key_b64: thief.box }
  // First the laptop is missing from the listing, then it is listed with the thief's key and no
  // signature. The pin outweighs both, so the laptop's key passes and the thief's is reported.
  for (const devices of [[], [{ sub: 'dana', device_id: 'laptop', state: 'signed', record }]]) {
    service.failures.set(approvals, ok({ devices, roots: [] }))
    expect([await swapped(laptop.box), await swapped(thief.box)]).toEqual([[], ['laptop']])
  }
  // Even ROUTE_NOT_FOUND has to reject here. Were it read as "email_off", swappedKeys would fall
  // back on the pin and resolve with "laptop" instead.
  for (const failure of [refused(500, 'BUSY'), refused(404, 'ROUTE_NOT_FOUND'), { status: 0, data: null }]) {
    service.failures.set(approvals, failure)
    await expect(swapped(thief.box)).rejects.toThrow('couldn’t check')
  }
  service.failures.clear()
  expect(await swapped(thief.box)).toEqual(['laptop'])
})

test('a computer whose clock was wrong is trusted once it is right', async () => {
  const laptop = newComputer('laptop')
  // One hour ahead, against the ten minutes of ISSUED_AT_WINDOW_MS: the record says 11:00 and the
  // service's stamp 10:00.
  laptop.clock.ahead = 3_600_000
  await laptop.signing.afterUnlock()
  expect(await laptop.signing.verifyTarget('laptop', null, 'dana')).toMatchObject({ reason: 'issued_at_mismatch' })
  laptop.clock.ahead = 0
  // Running again with the right clock has to replace the record, since the old one would keep its
  // wrong time.
  await laptop.signing.afterUnlock()
  expect(await laptop.signing.verifyTarget('laptop', null, 'dana')).toMatchObject({ decision: 'ok' })
})

test('a positive decision may be cached for 15 seconds, a negative one never', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  const listings = () => service.calls.filter((call) => call === 'GET /practice/devices/approvals').length
  await laptop.signing.verifyTarget('laptop', null, 'dana')
  const before = listings()
  await laptop.signing.verifyTarget('laptop', null, 'dana')
  expect(listings()).toBe(before)
  // The phone isn't listed, so the cached listing gives no "ok" and decide fetches a fresh one
  // before it answers: exactly one more call.
  await laptop.signing.verifyTarget('phone', null, 'dana')
  expect(listings()).toBe(before + 1)
})

test('the signing key survives a relaunch, and one that is damaged does not', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  // The service accepts only one key for this computer, so it is never told of one that a crash could lose.
  expect(laptop.events.slice(0, 3)).toEqual([
    'device_signing_key_created',
    'persisted',
    'device_signing_key_registered',
  ])
  const [held] = laptop.signing.scope.held()
  if (!held) throw new Error('nothing held')
  const next = laptop.launch()
  // Without its first byte a 64-byte key has 63, so the part from byte 32 on is 31 long instead of
  // 32. restore returns 0 and holds nothing.
  expect(
    next.scope.restore(
      'laptop',
      held.keys.map((key) => ({ ...key, priv: key.priv.subarray(1) })),
      'harbor',
    ),
  ).toBe(0)
  expect(next.scope.restore('laptop', held.keys, 'harbor')).toBe(1)
  // Wipes the arrays that were handed to restore. An instance that still leaned on them would now
  // be signing with zeros.
  zero(...held.keys.map((key) => key.priv))
  expect(await next.afterUnlock()).toBe('already_signed')
})

test('after a sign-out, which removes the signing key, the next sign-in signs again', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  // A plain launch without restore, as after a sign-out. The key has to come out the same from the
  // seed, because the service would refuse a different one with a 409.
  const again = laptop.launch()
  expect(await again.afterUnlock()).toBe('already_signed')
  expect(await again.signWithDeviceKey(Buffer.from('readers'))).not.toBeNull()
})

test('no key is made while the service can’t be read, and none replaces the one it knows', async () => {
  const laptop = newComputer('laptop')
  service.failures.set('GET /practice/devices/approvals', { status: 0, data: null })
  expect(await laptop.signing.afterUnlock()).toBe('failed')
  expect(laptop.signing.scope.held()).toEqual([])
  service.failures.clear()
  // The service now knows a key for the laptop that the laptop doesn't have.
  service.signingKeys.set('laptop', 'another')
  expect(await laptop.signing.afterUnlock()).toBe('failed')
  expect(laptop.events).toContain('device_signing_key_conflict')
})

test('a pinned root is never replaced by a new one', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  // The service forgets everything, while the laptop's pin stays on its disk. The empty map
  // afterwards shows that no new root was posted.
  service.roots.clear()
  service.approvals.clear()
  expect(await laptop.signing.afterUnlock()).toBe('root_untrusted')
  expect(service.roots.size).toBe(0)
  // Dana's other computer has no pin, so it may start a new root. The laptop then sees a root that
  // differs from its pin, which is a second way to be untrusted.
  await newComputer('other').signing.afterUnlock()
  expect(await laptop.signing.afterUnlock()).toBe('root_untrusted')
  expect(laptop.events).toEqual(expect.arrayContaining(['signing_root_missing_but_pinned', 'signing_root_untrusted']))
})

test('another mode is tried once, then another device must approve', async () => {
  await newComputer('laptop').signing.afterUnlock()
  const second = newComputer('second')
  // Both ways of approving oneself are refused, so a loop between them would show up as more than
  // two posts.
  service.failures.set('POST /devices/second/approval/backfill', refused(403, 'BACKFILL_NOT_ELIGIBLE'))
  service.failures.set('POST /devices/second/approval', refused(403, 'APPROVAL_FROM_DEVICE_REQUIRED'))
  const before = posts().length
  expect(await second.signing.afterUnlock()).toBe('waiting_for_approval')
  expect(posts().slice(before)).toEqual(['POST /devices/second/approval/backfill', 'POST /devices/second/approval'])
  service.failures.clear()
  // After a recovery the ordinary approval goes out, not the backfill, as the last post shows.
  second.signing.noteRecovered()
  expect(await second.signing.afterUnlock()).toBe('signed')
  expect(posts().at(-1)).toBe('POST /devices/second/approval')
})

test.each([
  { code: 'NO_ROOT', reason: 'listing_unavailable' },
  { code: 'ROUTE_NOT_FOUND', reason: 'email_off' },
])('a 404 with $code leaves targets waiting: $reason', async ({ code, reason }) => {
  service.failures.set('GET /practice/devices/approvals', refused(404, code))
  // This computer hasn't read a listing before, so there is no cached one to fall back on.
  expect(await newComputer('laptop').signing.verifyTarget('laptop', null, 'dana')).toEqual({
    decision: 'wait',
    reason,
  })
})

test('work for one person stops when the session ends', async () => {
  const laptop = newComputer('laptop')
  // Left running on purpose: the session ends while the work is under way, and signedInAs then
  // rejects its requests, so neither the service nor the pins gain anything.
  const running = laptop.signing.afterUnlock()
  sessionEpoch.raise()
  expect(await running).toBe('failed')
  expect([service.signingKeys.size, service.roots.size, laptop.disk.pins.size]).toEqual([0, 0, 0])
})

test('the root is rewrapped under a new password, however late the service accepts it', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  const before = service.roots.get('dana')
  expect(await laptop.signing.prepareRootRewrap(unwrapOld, wrapNew)).toBe('prepared')

  // The password has changed, and the connection goes before the root's copy arrives.
  Object.assign(laptop.unlocked, { key: newKey, salt: SALTS.new })
  // The vault and the service now agree on the new salt, so the password change itself has gone
  // through; only the root's copy is still to come.
  service.salts.current = SALTS.new
  service.failures.set('POST /users/me/signing-root', { status: 0, data: null })
  expect(await laptop.signing.commitRootRewrap()).toBe(false)
  expect(service.roots.get('dana')).toEqual(before)

  service.failures.clear()
  // The relaunched instance finds the pending copy on disk and sends it, although nobody calls
  // commitRootRewrap again.
  expect(await laptop.relaunch().afterUnlock()).toBe('already_signed')
  expect(laptop.disk.pending).toBeNull()
  const copy = service.roots.get('dana')
  // Only the wrapping changes. The root's key pair stays the same, so the pins of other computers
  // still hold.
  expect(copy?.public_key_b64).toBe(before?.public_key_b64)
  expect(decryptField(copy?.wrapped_private ?? { nonce: '', ciphertext: '' }, newKey)).toHaveLength(64)
})

test('the copy for a password that may have changed stays until that is known', async () => {
  const laptop = newComputer('laptop')
  await laptop.signing.afterUnlock()
  await laptop.signing.prepareRootRewrap(unwrapOld, wrapNew)
  const pending = laptop.disk.pending

  // A run during the change, whose outcome nobody knows yet.
  await laptop.signing.afterUnlock()
  // Both salts are still the old ones, yet the copy stays, because this instance prepared it and
  // the change may be under way.
  expect(laptop.disk.pending).toBe(pending)
  // The change took effect and its answer was lost; this launch still works with the old key.
  service.salts.current = SALTS.new
  await laptop.relaunch().afterUnlock()
  expect(laptop.disk.pending).toBe(pending)
  // It never took effect.
  service.salts.current = SALTS.old
  // After a relaunch the service still has the salt that the vault unlocked with, so the copy made
  // for the new password is of no use and goes.
  await laptop.relaunch().afterUnlock()
  expect(laptop.disk.pending).toBeNull()
})

test('a refused change puts back what was pending, and a copy that can’t be kept stops it', async () => {
  const laptop = newComputer('laptop')
  // There is no root before the first unlock, hence nothing to rewrap.
  expect(await laptop.signing.prepareRootRewrap(unwrapOld, wrapNew)).toBe('none')
  await laptop.signing.afterUnlock()
  // Something already pending, here for another person, which preparing a new copy displaces.
  const earlier = { sub: 'kim', public_key_b64: 'k', wrapped_private: { nonce: 'n', ciphertext: 'c' }, prepared_at: '' }
  laptop.disk.pending = earlier
  expect(await laptop.signing.prepareRootRewrap(unwrapOld, wrapNew)).toBe('prepared')
  await laptop.signing.abandonRootRewrap()
  // A second call changes nothing: what was put back has to survive it.
  await laptop.signing.abandonRootRewrap()
  expect(laptop.disk.pending).toBe(earlier)
  // Writing the pending copy now throws, and prepareRootRewrap reports "failed", so a caller knows
  // that no copy was kept before the password changes.
  laptop.disk.full = true
  expect(await laptop.signing.prepareRootRewrap(unwrapOld, wrapNew)).toBe('failed')
})
