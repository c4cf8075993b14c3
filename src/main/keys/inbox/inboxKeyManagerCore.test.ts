/*
 * Checks how submissions open, when a first inbox key is made and when the service is told that
 * this computer holds one. The manager and the sealing are real, while the vault and the service's
 * answers are set by each test. `newManager` records each request as "METHOD path", so a test can
 * compare the state that `unlock` or `sync` answers with the calls that led to it.
 */
import { expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair, sealPayload } from '#main/core/crypto/lineSealedBox.ts'
import { signedInAs } from '#main/keys/signedIn.ts'

import { createInboxKeyManager } from './inboxKeyManagerCore.ts'

/**
 * `unlocked` sets both `canWrap` and `mayMakeKeys`. By default no copy unwraps and no hand-over
 * opens, so a key gets in by `restore`, by being made, or through an `unwrap` that the test
 * passes.
 */
function newManager(
  answer: (call: string) => ApiResponse = () => ({ status: 200, data: {} }),
  unlocked = false,
  unwrap: () => Buffer = () => {
    throw new Error('wrapped_by_another_key')
  },
) {
  const calls: string[] = []
  const request = async (path: string, { method = 'GET' }: { method?: string } = {}) => {
    calls.push(`${method} ${path}`)
    return answer(`${method} ${path}`)
  }
  const keys = createInboxKeyManager({
    whoIsSignedIn: async () =>
      signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, request),
    appId: () => 'kivo',
    vault: {
      canWrap: () => unlocked,
      wrap: () => ({ nonce: 'n', ciphertext: 'c' }),
      unwrap,
      salt: () => Buffer.alloc(16),
      opensCopies: async () => true,
      noteOutdated: () => {},
      mayMakeKeys: () => unlocked,
    },
    openForDevice: async () => null,
    approval: { isRequired: () => false },
    adminUnlink: { has: () => false, seen: () => null, note: () => {} },
    changed: () => {},
    info: () => {},
  })
  return { keys, calls }
}

test('a submission opens with any key that is held, whatever version it names', () => {
  const { keys } = newManager()
  const pairs = [2, 3].map((key_version) => ({ key_version, ...generateLineKeypair() }))
  // With an empty ring the error comes before the ciphertext is looked at, so any text will do.
  expect(() => keys.openBytes('AAAA')).toThrow('inbox_key_unavailable')
  const entries = pairs.map(({ key_version, publicKey, privateKey }) => ({
    key_version,
    pub: publicKey.toString('base64url'),
    priv: privateKey,
  }))
  expect(keys.restore('harbor', 'dana', entries)).toBe(2)
  for (const { publicKey } of pairs) {
    const { ciphertext_b64 } = sealPayload({ answer: 42 }, publicKey)
    // The same bytes in the URL-safe alphabet with a line break at the end, which opening has to
    // accept too.
    const urlSafe = `${Buffer.from(ciphertext_b64, 'base64').toString('base64url')}\n`
    // Version 7 isn't held and null names none, so both try the keys newest first. A submission
    // sealed to 3 that names 2 fails with 2, then opens with 3.
    for (const version of [2, 3, 7, null]) expect(keys.open(urlSafe, version)).toEqual({ answer: 42 })
  }
  const stranger = sealPayload({}, generateLineKeypair().publicKey).ciphertext_b64
  expect(() => keys.open(stranger, 2)).toThrow('inbox_open_failed')
})

const none: ApiResponse = { status: 404, data: null }
const salt = { status: 200, data: { salt: toB64(Buffer.alloc(16)) } }
test.each([
  {
    why: 'a failure isn’t "no key"',
    answer: { status: 503, data: null },
    unlocked: true,
    state: 'locked',
    made: false,
  },
  { why: 'a locked computer makes none', answer: none, unlocked: false, state: 'no_key', made: false },
  { why: 'an unlocked one does', answer: none, unlocked: true, state: 'ready', made: true },
])('$why', async ({ answer, unlocked, state, made }) => {
  // A 404 says that there is no key. A 503 says nothing, so the state stays "locked" although the
  // vault is unlocked.
  const { keys, calls } = newManager((call) => {
    if (call === 'GET /inbox-keys/me') return answer
    return call === 'GET /users/me/key-salt' ? salt : { status: 200, data: { inbox_id: 'dana', key_version: 1 } }
  }, unlocked)
  expect(await keys.unlock()).toMatchObject({ state })
  expect(calls.includes('POST /inbox-keys')).toBe(made)
  expect(calls.includes('POST /device-links/self')).toBe(made)
})

test('the service hears of a computer whose sync opened the key before the unlock did, even after a failure', async () => {
  const { publicKey, privateKey } = generateLineKeypair()
  const [inbox_id, key_version, public_key_b64] = ['dana', 1, toB64(publicKey)]
  const copy = { key_version, public_key_b64, nonce: 'n', ciphertext: 'c' }
  let [waiting, linkStatus] = [true, 503]
  // `unwrap` gives a new buffer at each call: whoever unwraps a key zeroes it, and a later unlock
  // needs it whole.
  const { keys, calls } = newManager(
    (call) => {
      if (call === 'POST /device-links/self') return { status: linkStatus, data: {} }
      if (call !== 'GET /inbox-keys/me') return salt
      return {
        status: 200,
        data: { inbox_id, key_version, public_key_b64, wrapped_private_keys: waiting ? [] : [copy] },
      }
    },
    true,
    () => Buffer.from(privateKey),
  )
  const links = () => calls.filter((call) => call === 'POST /device-links/self').length
  expect(await keys.unlock()).toMatchObject({ state: 'waiting' })
  expect(links()).toBe(0)

  // Another device approves this one, so the service now gives out the copies.
  waiting = false
  // This sync opens the copy and reports the link, which fails with 503: the first of the two
  // calls counted below.
  expect(await keys.sync()).toMatchObject({ state: 'ready' })
  linkStatus = 200
  await keys.unlock()
  expect(links()).toBe(2)
  // The second report got through, so nothing is left to tell and the count stays at 2.
  await keys.unlock()
  expect(links()).toBe(2)
})
