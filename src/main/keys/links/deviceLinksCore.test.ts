/*
 * Tests `createDeviceLinks` on one simulated computer with a scripted service. `newLinks` takes a
 * map from method and path to an answer, and returns the object under test together with the
 * arrays and sets that its fakes write to. Line keys are really sealed and opened, so a test can
 * open what was sent with the recipient's own key pair. Most tests call one method and then check
 * the requests sent, the side effects recorded or the refusal thrown.
 */
import { expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair, openSealedKeys, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import { scopeKeyPayload } from '#main/keys/handOver.ts'
import { createLineKeyCache } from '#main/keys/lines/lineKeyCache.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { testEntry } from '#main/keys/testEntry.ts'
import type { KeyUpdate, SealedScopeKey } from '#shared/account/keyApi.ts'

import { createDeviceLinks } from './deviceLinksCore.ts'

/**
 * The simulated computer's own key pair. Hand-overs addressed to it are sealed to the public half,
 * and the `openForDevice` fake opens them with the pair.
 */
const device = generateLineKeypair()

/** A computer that holds the lines "front" and "back", and a service that answers as planned. */
function newLinks(answers: Record<string, unknown> = {}) {
  const sent: { call: string; body: unknown }[] = []
  // Entries have the form `line:<id>`. The revocation fakes below read and write this one set, so
  // a removal noted during a call is visible to the next check. "gone" starts out as removed.
  const removed = new Set(['line:gone'])
  const imported: string[] = []
  const signed: string[] = []
  const rotated: string[] = []
  // Handed out by reference, so a test can mark a device as swapped between two calls on the same
  // links.
  const swapped = new Set<string>()
  const cache = createLineKeyCache()
  // Versions 1 and 2 are held for both lines. An answer that speaks of version 3 therefore makes
  // this computer's copy outdated, and any other line id counts as not held.
  for (const line of ['front', 'back']) for (const version of [1, 2]) cache.cacheLineKeypair(line, testEntry(version))

  const request = async (path: string, { method = 'GET', body }: { method?: string; body?: unknown } = {}) => {
    // The lookup is an exact match, query string included. A call that no test planned gets status
    // 200 with an empty object, so a mistyped key shows up as missing data, not as an error.
    const call = `${method} ${path}`
    sent.push({ call, body })
    const given = answers[call]
    const answer = typeof given === 'function' ? (given as (body: unknown) => unknown)(body) : given
    // An answer with a top-level `status` is taken as the whole response; anything else becomes
    // the data of a 200. Planned data must therefore not carry a `status` of its own at the top
    // level.
    return (answer as ApiResponse | undefined)?.status ? (answer as ApiResponse) : { status: 200, data: answer ?? {} }
  }
  const links = createDeviceLinks({
    whoIsSignedIn: async () =>
      signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, request),
    appId: () => 'kivo',
    cache,
    lineKeys: () => ({
      mayMakeKeys: () => true,
      waitsForKeys: () => false,
      importLineKey: async (lineId, keys) => {
        imported.push(lineId)
        // Imported keys land in the same cache that the links read, so later calls in a test hold
        // them too.
        for (const key of keys) cache.cacheLineKeypair(lineId, key)
        return { kept: keys.length, stored: 0 }
      },
      rotateLineKeypair: async (lineId) => ({ keyVersion: 3, devices: rotated.push(lineId) }),
    }),
    practiceKeys: { ready: () => true, sealForDevice: () => 'sealed practice key' },
    // `push` returns the new length, which is at least 1, so signing succeeds each time and leaves
    // the device id behind.
    signApprovalFor: async ({ device_id = '' }) => Boolean(signed.push(device_id)),
    approved: () => {},
    swappedKeys: async () => swapped,
    verifyTarget: async (deviceId) =>
      deviceId === 'stranger'
        ? { decision: 'wait', reason: 'not_yet_signed' }
        : { decision: 'ok', sub: 'dana', devicePublicKeyB64: '', signingPublicKeyB64: '' },
    noteHandOver: () => {},
    openForDevice: async (ciphertext_b64) => openSealedKeys({ ciphertext_b64 }, device),
    openApproved: async (ciphertext_b64) => openSealedKeys({ ciphertext_b64 }, device),
    approval: { mark: () => {}, isRequired: () => false },
    linkRevoked: {
      list: () => [...removed],
      has: (_deviceId, name) => removed.has(name),
      add: (_deviceId, name) => Boolean(removed.add(name)),
      remove: (_deviceId, name) => void removed.delete(name),
      clear: () => {},
    },
    noteLinkRevoked: async (_deviceId, { scope_id }) => Boolean(removed.add(`line:${scope_id}`)),
    // Fixed, because the ages of the `last_seen_at` values in the rotation test are measured
    // against it.
    now: () => Date.parse('2026-03-31'),
    info: () => {},
    warn: () => {},
  })
  const lastBody = <T>() => sent[sent.length - 1]?.body as T
  return { links, sent, lastBody, removed, imported, signed, rotated, swapped }
}

const phone = generateLineKeypair()
const asking = {
  request_id: 'r1',
  scope_type: 'line',
  device_id: 'phone',
  requester_sub: 'sam',
  device_public_key_b64: phone.publicKey.toString('base64url'),
}
/**
 * The first request comes from "laptop", the signed-in computer itself, and must not be approvable
 * there. The second is the one from another person's phone.
 */
const pending = {
  'GET /link-requests/pending?app_id=kivo': { items: [{ ...asking, device_id: 'laptop', request_id: 'own' }, asking] },
}

test('an approval seals each chosen line once, to the very device that asked', async () => {
  const { links, sent, lastBody, signed, swapped } = newLinks(pending)
  await links.approve('r1', ['front', '', 'front'])
  const { sealed_keys } = lastBody<{ sealed_keys: SealedScopeKey[] }>()
  expect(sealed_keys.map((key) => key.scope_id)).toEqual(['front'])
  // Opening with the phone's pair proves that the keys were sealed to the key named in the
  // request.
  const payload = openSealedKeys({ ciphertext_b64: sealed_keys[0]?.ciphertext_b64 ?? '' }, phone)
  // The newest version comes first, and the outer `key_version` repeats it. The older one goes
  // along too.
  expect(payload).toMatchObject({
    v: 1,
    scope_id: 'front',
    key_version: 2,
    keys: [{ key_version: 2 }, { key_version: 1 }],
  })
  expect(signed).toEqual(['phone'])

  for (const [request, lines, refusal] of [
    ['own', ['front'], 'no longer pending'],
    ['r1', [''], 'Choose at least one line'],
    ['r1', ['unheld'], 'does not hold the key'],
  ] as const)
    await expect(links.approve(request, lines)).rejects.toThrow(refusal)
  swapped.add('phone')
  await expect(links.approve('r1', ['front'])).rejects.toThrow('DEVICE_KEY_MISMATCH')
  // The refused approvals neither signed anything nor sent a request; both records still show just
  // the first, successful one.
  expect(signed).toEqual(['phone'])
  expect(sent.filter((one) => one.call.endsWith('/approve'))).toHaveLength(1)
})

test('a computer whose own keys are shut reopens only a signed one of the same person, and no line that it was taken off', async () => {
  const own = (device_id: string) => ({ ...asking, requester_sub: 'dana', device_id, request_id: `of ${device_id}` })
  const link = (device_id: string, scope_id: string, status = 'active') => ({
    device_id,
    scope_type: 'line',
    scope_id,
    status,
  })
  // Each pending request fails for a different reason except the phone's: one is from another
  // person, "stranger" is linked but not verified, and "unlinked" has no link. The phone's link to
  // "back" is revoked, so only "front" may be sealed for it, although this computer holds both.
  const links = ['phone', 'stranger', 'third'].map((id) => link(id, 'front')).concat(link('phone', 'back', 'revoked'))
  const { links: service, lastBody } = newLinks({
    'GET /link-requests/pending?app_id=kivo': { items: [asking, own('phone'), own('stranger'), own('unlinked')] },
    'GET /device-links?app_id=kivo&all=true': { links },
  })
  expect((await service.listShutToo()).map((one) => one.request_id)).toEqual(['of phone'])
  await expect(service.reopenOther('of stranger')).rejects.toThrow('no longer pending')
  await service.reopenOther('of phone')
  expect(lastBody<{ sealed_keys: SealedScopeKey[] }>().sealed_keys.map((key) => key.scope_id)).toEqual(['front'])
})

test('a line that an administrator removed is left out, and the others are declared', async () => {
  const refusal = { error: { code: 'LINK_REVOKED', details: { scope_type: 'line', scope_id: 'back' } } }
  const { links, sent } = newLinks({
    'POST /device-links/self': ({ scope_ids }: { scope_ids: string[] }) =>
      scope_ids.includes('back') ? { status: 409, data: refusal } : { links: scope_ids },
  })
  // The duplicate "front" and the already removed "gone" drop out before the first call. The
  // service then refuses with 409 and names "back", so a second call declares the remaining two.
  expect(await links.selfDeclare(['front', 'back', 'front', 'gone', 'side'])).toBe(2)
  expect(sent.map((one) => (one.body as { scope_ids: string[] }).scope_ids)).toEqual([
    ['front', 'back', 'side'],
    ['front', 'side'],
  ])
})

test('a new hand-over undoes a key’s revocation; one for another line is skipped', async () => {
  const sealedFor = (line: string) => sealKeys(scopeKeyPayload('line', line, [testEntry()]), device.publicKey)
  // The first update claims "front" but its sealed payload names "back", and the second cannot be
  // opened. Neither stops the third, whose import also takes "gone" off the removed set.
  const { links, removed, imported } = newLinks({
    'GET /line-key-updates/me': {
      updates: [
        { line_id: 'front', ...sealedFor('back') },
        { line_id: 'back', ciphertext_b64: '?' },
        { line_id: 'gone', ...sealedFor('gone') },
      ],
    },
  })
  expect(await links.applyKeyUpdates()).toBe(1)
  expect([imported, [...removed]]).toEqual([['gone'], []])
})

test('a hand-over skips broken and swapped devices, and needs the right to list waiting ones', async () => {
  const target = (device_id: string, public_key_b64 = toB64(phone.publicKey)) => ({
    device_id,
    sub: 'sam',
    public_key_b64,
  })
  const { links, lastBody, swapped } = newLinks({
    'GET /lines/front/linked-devices': { devices: [target('broken', 'x'), target('thief'), target('good')] },
    'GET /lines/front/members/pending-devices': { status: 403, data: null },
    'POST /lines/front/key-updates': { count: 5 },
  })
  swapped.add('thief')
  // The result is the count that the service reports, 5, not the number of updates sent, which is
  // 1.
  expect(await links.distributeLineKey('front', { keyVersion: 2 })).toBe(5)
  const { updates } = lastBody<{ updates: KeyUpdate[] }>()
  expect(updates.map((update) => update.device_id)).toEqual(['good'])
  // A 403 on the list of waiting devices gives 0 instead of an error, whereas a line without a
  // held key throws.
  expect(await links.distributeLineKey('front', { pendingOnly: true })).toBe(0)
  await expect(links.distributeLineKey('unheld')).rejects.toThrow('does not hold the key')
})

test('a hand-over that lacks a version held here is completed, once; nobody gets outdated keys, or some of them', async () => {
  const devices = [{ device_id: 'phone', sub: 'sam', public_key_b64: toB64(phone.publicKey) }]
  // Brings versions 3 and 1 while this computer also holds 2. That gap is what triggers the one
  // key update expected below, even though the same hand-over is applied twice.
  const withGap = sealKeys(scopeKeyPayload('line', 'front', [testEntry(3), testEntry(1)]), device.publicKey)
  const { links, sent } = newLinks({
    'GET /line-key-updates/me': { updates: [{ line_id: 'front', ...withGap }] },
    'GET /lines/front/linked-devices': { key_version: 3, devices },
    'GET /lines/back/linked-devices': { key_version: 3, devices },
    'GET /lines/back/members/pending-devices': { key_version: 3, devices },
  })
  await links.applyKeyUpdates()
  await links.applyKeyUpdates()
  // The service is at version 3 and this computer has "back" only up to 2, so neither linked nor
  // waiting devices may be sent its keys.
  await links.distributeLineKey('back')
  await links.distributeLineKey('back', { pendingOnly: true })
  expect(sent.map(({ call }) => call).filter((call) => call.startsWith('POST'))).toEqual([
    'POST /lines/front/key-updates',
  ])
})

test('only held lines that someone shares can be handed to them, and only flagged ones rotate', async () => {
  const members = { members: [{ user_id: 'sam' }] }
  const { links } = newLinks({
    'GET /lines': {
      lines: [{ id: 'front', telnyx_number: '+1555' }, { id: 'back', key_rotation_required: true }, { id: 'unheld' }],
    },
    'GET /lines/front/members': members,
    'GET /lines/back/members': [],
  })
  expect(await links.linesForRequester('sam')).toEqual([{ id: 'front', name: '+1555' }])
  // The line given as second argument is left out of the offer, and "front" was the only
  // candidate.
  expect(await links.linesForRequester('sam', 'front')).toEqual([])
  expect(await links.rotateFlaggedLines()).toBe(1)
})

test('a flagged line gets a new key from a computer without the old one only if nobody else has it', async () => {
  // Who else is linked to each flagged line; the cache holds none of them. In "lost", the laptop
  // is this computer itself and the phone's link is revoked, so nobody is left. In "kept", another
  // person's active device still counts.
  const holders: Record<string, object[]> = {
    lost: [{ device_id: 'laptop' }, { device_id: 'phone', status: 'revoked' }],
    kept: [{ device_id: 'phone', sub: 'sam' }],
    // The person's own, one of them in a drawer.
    replaced: [{ device_id: 'old', sub: 'dana' }],
    both: ['old', 'desk'].map((device_id) => ({ device_id, sub: 'dana' })),
    // This computer was taken off it.
    gone: [],
  }
  const lines = Object.entries(holders)
  const { links, rotated } = newLinks({
    'GET /lines': { lines: lines.map(([id]) => ({ id, key_rotation_required: true })) },
    'GET /devices': {
      devices: [
        { device_id: 'old', last_seen_at: '2026-03-01T09:00:00Z' },
        { device_id: 'desk', last_seen_at: '2026-03-30T09:00:00Z' },
      ],
    },
    ...Object.fromEntries(
      lines.map(([scope_id, devices]) => [
        `GET /device-links?app_id=kivo&all=true&scope_id=${scope_id}`,
        { links: devices.map((one) => ({ scope_id, status: 'active', ...one })) },
      ]),
    ),
  })
  await links.rotateFlaggedLines()
  expect(rotated).toEqual(['lost', 'replaced'])
})

test.each(['/lines', '/lines/front/members'])('while %s cannot be read, no line counts as unshared', async (path) => {
  // For the "/lines" case the computed key repeats the first one, and the later entry wins.
  // Swapping the two would bring back the readable list.
  const { links } = newLinks({
    'GET /lines': { lines: [{ id: 'front' }] },
    [`GET ${path}`]: { status: 503, data: null },
  })
  // Treating the failed read as an empty list would make a shared line look unshared, so the error
  // has to reach the caller.
  await expect(links.linesForRequester('sam')).rejects.toThrow('503')
})
