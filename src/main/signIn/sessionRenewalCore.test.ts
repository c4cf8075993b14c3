/*
 * Runs enrolment and renewal together on a simulated computer with an in-memory store, a fake
 * helper and an encryption that merely reverses bytes. The signatures are real: the fake broker
 * verifies them with the public key that the enrolment registered. `computer` enrols before it
 * returns, so a test starts with whatever key its settings allow and then checks the status, the
 * stored sessions, the calls made and whether the key survived.
 */
import { createPublicKey, verify } from 'node:crypto'

import { expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import { createSessionRenewal, type SessionRenewalDeps } from './sessionRenewalCore.ts'

/**
 * In milliseconds, like `now()`. It is exactly 1,000,000 seconds, so the claims derived from it
 * need no rounding.
 */
const NOW = 1_000_000_000
/**
 * `more` is spread last, so it can add a claim or replace one.
 */
const signedInAt = (seconds: number, more = {}) =>
  testToken({
    sub: 'kivo:dana',
    aud: ['kivo-platform'],
    auth_time: NOW / 1000 - seconds,
    exp: NOW / 1000 + 60,
    ...more,
  })
/**
 * Exactly at the enrolment limit, so the tests that use it also show that 840 seconds are still
 * allowed; 841 is tried further down.
 */
const TOKEN = signedInAt(840)

/** A computer with a renewal key from its last sign-in, and a broker that checks what it signs. */
async function computer({
  platform = 'win32' as NodeJS.Platform,
  touchId = true,
  token = TOKEN,
  session = null as ActiveSession | null,
  answer = { status: 200, data: { session: { kivo_access_token: 'new', expires_in: 0 } } } as ApiResponse,
  protection = 'password',
} = {}) {
  const meta = new Map<string, string>()
  const stored: ActiveSession[] = []
  const calls: string[] = []
  let publicKey = ''
  const deps: SessionRenewalDeps = {
    platform: () => platform,
    api: async (path, call) => {
      calls.push(`${call?.method} ${path}`)
      // A call without a body, such as the DELETE, leaves the registered key in place.
      publicKey = textOrNull(recordOf(call?.body).public_key) ?? publicKey
      return { status: 200, data: { protection } }
    },
    broker: async (_path, call) => {
      const { sub, device_id, signed_at, nonce, signature } = recordOf(call?.body)
      // Written out by hand instead of calling `renewalMessage`, so a changed label, order or
      // separator there makes the verification here fail.
      const message = ['kivo-session-renew-v1', sub, device_id, signed_at, nonce].join('\n')
      const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
      const genuine = verify('sha256', Buffer.from(message), key, Buffer.from(String(signature), 'base64'))
      // A bad signature, or a request that carries a token, gets a 500, which renewal reports as
      // `offline`. The results `renewed`, `wrong_password` and `refused` can therefore only follow
      // a valid signature.
      return genuine && call?.token === undefined ? answer : { status: 500, data: null }
    },
    helper: {
      isSupported: async () => touchId,
      create: async () => ({ ok: true, publicKey: 'chip', handle: 'h' }),
      sign: async () => ({ ok: false, code: 'CANCELLED' }),
    },
    encryption: () => ({
      available: async () => true,
      encrypt: async (text) => Buffer.from(text).reverse(),
      decrypt: async (bytes) => ({ text: Buffer.from(bytes).reverse().toString(), encryptAgain: false }),
    }),
    meta: {
      get: (key) => meta.get(key) ?? null,
      set: (key, value) => void meta.set(key, value),
      delete: (key) => void meta.delete(key),
    },
    activeSession: async () => session,
    storeSession: async (renewed) => void stored.push(renewed),
    // Reports no change at any time, so no enrolment or renewal here is discarded as outdated.
    epochGuard: () => () => true,
    deviceId: async () => 'd1',
    devicePlatform: 'desktop',
    revoke: async () => void calls.push('wipe'),
    now: () => NOW,
    info: () => {},
    warn: () => {},
  }
  const renewal = createSessionRenewal(deps)
  // Enrolment goes by the token and doesn't look at `session`, so a computer where someone else
  // has signed in still gets its key here and loses it only on renewal.
  await renewal.enrollAfterSignIn({ token, practiceId: 'willow', email: 'dana@example.com' })
  return { renewal, stored, calls, hasKey: () => meta.size > 0, secrets: () => [...meta.values()].join() }
}

test('an ended session comes back with the password and a signature that the broker can check', async () => {
  const { renewal, stored, secrets, hasKey, calls } = await computer()
  expect(secrets()).not.toContain('PRIVATE KEY')
  expect([await renewal.method(), await renewal.dueWithPassword()]).toEqual(['password', true])
  // `renew` has no password to send, so with a password key it answers without signing or calling
  // the broker.
  expect(await renewal.renew()).toEqual({ status: 'unavailable' })
  expect(await renewal.renewWithPassword('right')).toEqual({ status: 'renewed' })
  // The broker's `expires_in` of 0 doesn't count as a lifetime, so the default of 43,200 seconds
  // applies. No session is active, which is why the email comes from the key.
  const tokenExpiry = NOW + 43_200_000
  expect(stored).toEqual([{ practiceId: 'willow', token: 'new', tokenExpiry, userEmail: 'dana@example.com' }])

  // The token has 60 seconds left, so the key is also withdrawn at the service; with an expired
  // one it would only be deleted here.
  await renewal.forget(TOKEN)
  expect([hasKey(), calls.at(-1)]).toEqual([false, 'DELETE /devices/session-key'])
})

const refusedWith = (reason: string) => ({ status: 401, data: { error: { reason } } })
/**
 * The token names the same person, but the practice is `harbor` instead of `willow`, and that
 * alone rules the key out.
 */
const other: ActiveSession = { practiceId: 'harbor', token: TOKEN, tokenExpiry: null, userEmail: null }
test.each([
  { why: 'a wrong password keeps the key', answer: refusedWith('PASSWORD_INCORRECT'), is: 'wrong_password', key: true },
  { why: 'an outage keeps the key', answer: { status: 503, data: null }, is: 'offline', key: true },
  { why: 'a finished key goes', answer: refusedWith('SESSION_KEY_EXPIRED'), is: 'refused', key: false },
  { why: 'a removed computer is wiped', answer: refusedWith('DEVICE_REVOKED'), is: 'refused', key: false, wipes: true },
  { why: 'someone else signed in since', session: other, is: 'unavailable', key: false },
])('renewal: $why', async ({ is, key, wipes = false, ...given }) => {
  const { renewal, stored, hasKey, calls } = await computer(given)
  expect(await renewal.renewWithPassword('typed')).toEqual({ status: is })
  // `stored` must be empty in every row, because none of them ends in a renewed session.
  expect([hasKey(), calls.includes('wipe'), stored]).toEqual([key, wipes, []])
})

test.each([
  { why: 'a Mac with Touch ID keeps it in its chip', given: { platform: 'darwin' as const }, method: 'touchid' },
  {
    why: 'a Mac without asks for the password',
    given: { platform: 'darwin' as const, touchId: false },
    method: 'password',
  },
  { why: 'Linux has none', given: { platform: 'linux' as const }, method: null },
  { why: 'too long after the sign-in', given: { token: signedInAt(841) }, method: null },
  { why: 'a renewed session leaves none', given: { token: signedInAt(0, { amr: ['device_key'] }) }, method: null },
  { why: 'a service that would renew without the password', given: { protection: '' }, method: null },
])('renewal key: $why', async ({ given, method }) => {
  const { renewal } = await computer(given)
  // Null means here that no key was kept: encryption is available throughout, and the helper gives
  // the same answer as during enrolment.
  expect(await renewal.method()).toBe(method)
})
