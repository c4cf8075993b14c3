/*
 * Plays guarded calls through the step-up flow: a fake service holds a refund back, a fake Touch
 * ID helper signs a challenge, and the refund goes out again with the proof. mac() builds a fresh
 * set for each test, with a real key pair and a meta store on a test database. Tests steer it
 * through its options, the queue of outcomes and the changeable clock and session, and then look
 * at what was sent and prompted.
 */
import { generateKeyPairSync, sign, verify } from 'node:crypto'

import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import type { ApiResponse, CallOptions } from '#main/core/api/makeClient.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { createSignedInRequest } from '#main/core/signedInRequest.ts'

import { canonicalJson } from './canonicalJson.ts'
import { hashOf, prepareCall, promptFor, type GuardedCall } from './guardedCall.ts'
import { PROOF_RECORD_KEY } from './proofKey.ts'
import { createStepUpProof } from './stepUpProofCore.ts'

/**
 * Divides evenly by 1000, so the same moment can be written in whole seconds in tokens and signed
 * texts.
 */
const NOW = 1_800_000_000_000
const CHALLENGE = 'c'.repeat(43)
/**
 * A sign-in one minute old, with a token that is good for another hour.
 */
const tokenOf = (sub: string) =>
  testToken({ sub, aud: ['kivo-platform'], auth_time: NOW / 1000 - 60, exp: NOW / 1000 + 3600 })
const REFUND: GuardedCall = {
  action: 'payments_refund_over_threshold',
  method: 'POST',
  route: '/payments/requests/:id/refunds',
  pathParams: { id: 'r1' },
  body: { reason: 'duplicate', amount_cents: 125_000 },
  idempotencyKey: 'refund-key',
  boundAmountCents: 125_000,
}
/**
 * What the service answers to a refund without a proof. The amount equals the one bound in REFUND.
 */
const HELD: ApiResponse = {
  status: 403,
  data: {
    error: {
      code: 'STEP_UP_REQUIRED',
      details: { action: REFUND.action, methods: ['device_proof', 'fresh_sign_in'], bound_amount_cents: 125_000 },
    },
  },
}

/** A Mac with Touch ID, signed in, and a service that holds refunds back until they are proven. */
async function mac({ payload = (text: string) => text, helperCode = '' } = {}) {
  // A real P-256 pair, so that the first test can verify the signature and not just look for one.
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })
  const meta = createMetaStore(createTestDatabase().getDb)
  const clock = { now: NOW }
  const session = { practiceId: 'willow', token: tokenOf('kivo:dana'), tokenExpiry: null, userEmail: null }
  const sent: { path: string; call: CallOptions }[] = []
  const prompts: string[] = []
  // Answers for guarded calls, used up in order before the usual one. An Error is thrown, not
  // returned.
  const outcomes: (ApiResponse | Error)[] = []

  async function client(path: string, call: CallOptions = {}): Promise<ApiResponse> {
    sent.push({ path, call })
    // Enrolling and forgetting share this path. It is handled before outcomes, so it never uses
    // one up, and neither does the challenge below.
    if (path === '/devices/proof-key') return { status: 200, data: null }
    if (path === '/auth/proof/challenge') {
      const { request_id, body_sha256 } = call.body as Record<string, string>
      // Written out by hand and not built with signPayload, so that a change in the order or form
      // of the lines makes the tests fail.
      const lines = ['kivo-step-up-v1', CHALLENGE, 'kivo:dana', 'mac', 'POST', REFUND.route, 'id=r1', request_id]
      const sign_payload = payload([...lines, body_sha256, 125_000, NOW / 1000 + 60].join('\n'))
      // Half a second beyond the signed expiry: 60,500 ms must be cut to 60 seconds, or the two
      // texts differ.
      const expires_at = new Date(NOW + 60_500).toISOString()
      return { status: 200, data: { challenge_id: CHALLENGE, expires_at, sign_payload } }
    }
    // By default, the proof header decides: with it the refund goes through, without it the call
    // is held.
    const answer = outcomes.shift() ?? (call.headers?.['X-Kivo-Proof'] ? { status: 200, data: 'refunded' } : HELD)
    if (answer instanceof Error) throw answer
    return answer
  }

  const stepUp = createStepUpProof({
    platform: () => 'darwin',
    helper: {
      isSupported: async () => true,
      create: async () => ({ ok: true, publicKey: 'point', handle: 'chip' }),
      sign: async (_handle, message, reason) => {
        // Noted before helperCode is looked at, so a prompt that ends in a failure is noted too.
        prompts.push(reason)
        if (helperCode) return { ok: false, code: helperCode }
        return { ok: true, signature: sign('sha256', Buffer.from(message), privateKey).toString('base64') }
      },
    },
    meta,
    api: client,
    deviceId: async () => 'mac',
    devicePlatform: 'desktop',
    // Hands out the same object each time, so a test that sets session.token changes who is signed
    // in.
    session: async () => session,
    requestAs: (token) => createSignedInRequest({ client, token: async () => token }),
    // The epoch never changes here, so enrolling isn't cut short.
    epochGuard: () => () => true,
    now: () => clock.now,
    info: () => {},
    warn: () => {},
  })
  // Leaves a proof key record behind, which the tests need before they can approve by Touch ID.
  await stepUp.enrollAfterSignIn(session)
  // Sends the refund without a proof and returns the reference under which it waits, or an empty
  // text if it wasn't held.
  const hold = async () => (await stepUp.send(REFUND)).stepUp?.requestRef ?? ''
  return { stepUp, hold, meta, clock, session, sent, prompts, outcomes, publicKey }
}

test('Touch ID approves exactly the call that was held back', async () => {
  const { stepUp, sent, prompts, publicKey } = await mac()
  const { stepUp: held } = await stepUp.send(REFUND)
  expect(held).toMatchObject({ methods: ['device_proof', 'fresh_sign_in'], amountCents: 125_000 })
  expect(await stepUp.approve(held?.requestRef ?? '')).toMatchObject({ status: 'done', response: { data: 'refunded' } })
  expect(prompts).toEqual(['approve a refund of $1,250.00'])

  // The first was held back, the second carries the proof. Body and idempotency key must be the
  // same in both.
  const [first, again] = sent.filter(({ path }) => path === '/payments/requests/r1/refunds')
  expect(again?.call).toMatchObject({ body: first?.call.body, headers: { 'X-Idempotency-Key': 'refund-key' } })
  // The header has three parts joined by dots. Base64url contains no dot, so the split can't cut
  // the signature.
  const [version, challenge, signature = ''] = again?.call.headers?.['X-Kivo-Proof']?.split('.') ?? []
  expect([version, challenge]).toEqual(['v1', CHALLENGE])
  // The keys stand in another order than in REFUND; the canonical form sorts them, so the hash is
  // the same.
  const hash = hashOf({ ...REFUND, body: { amount_cents: 125_000, reason: 'duplicate' } })
  const signed = `kivo-step-up-v1\n${CHALLENGE}\nkivo:dana\nmac\nPOST\n${REFUND.route}\nid=r1\nrefund-key\n${hash}\n125000\n${NOW / 1000 + 60}`
  expect(verify('sha256', Buffer.from(signed), publicKey, Buffer.from(signature, 'base64url'))).toBe(true)
  // A finished approval uses up its reference.
  expect(await stepUp.approve(held?.requestRef ?? '')).toEqual({ status: 'expired' })
})

test('what the service wants signed is not signed if it differs from the call', async () => {
  // The service asks for 925000 where the call says 125000. The texts are compared before the
  // prompt, so the person never sees one.
  const { stepUp, hold, prompts } = await mac({ payload: (text) => text.replace('125000', '925000') })
  expect(await stepUp.approve(await hold())).toEqual({ status: 'failed' })
  expect(prompts).toEqual([])
})

test('a call whose answer is lost waits, and is approved again under its first key', async () => {
  const { stepUp, hold, sent, outcomes } = await mac()
  const ref = await hold()
  // Queued after the hold, so it meets the approved refund and not the first try.
  outcomes.push(new AnswerLostError('reset'))
  expect(await stepUp.approve(ref)).toMatchObject({ status: 'failed', response: { outcome: 'unknown' } })
  expect(await stepUp.approve(ref, { afterSignIn: true })).toMatchObject({ status: 'done' })
  const keys = sent.flatMap(({ call }) => call.headers?.['X-Idempotency-Key'] ?? [])
  // Three sends: held back, answer lost, repeated. Under one key the service can tell that they
  // are the same refund.
  expect(keys).toEqual(['refund-key', 'refund-key', 'refund-key'])
})

test('a refund that was asked for twice can be approved once', async () => {
  const { stepUp, hold } = await mac()
  const other = await stepUp.send({ ...REFUND, pathParams: { id: 'r2' } })
  // Two references for the same call. Approving one expires the other, while the refund for r2
  // keeps waiting.
  const [first, second] = [await hold(), await hold()]
  expect(await stepUp.approve(second)).toMatchObject({ status: 'done' })
  expect(await stepUp.approve(first)).toEqual({ status: 'expired' })
  expect(stepUp.pendingCall(other.stepUp?.requestRef ?? '')).not.toBeNull()
})

// keeps tells whether the enrolled key's record survives. Only an invalidated key loses it; the
// held call stays in each case, so the person can confirm in another way.
test.each([
  { helperCode: 'CANCELLED', status: 'cancelled', keeps: true },
  { helperCode: 'KEY_INVALIDATED', status: 'fresh_sign_in', keeps: false },
  { helperCode: 'FAILED', status: 'fresh_sign_in', keeps: true },
])('$helperCode ends as $status', async ({ helperCode, status, keeps }) => {
  const { stepUp, hold, meta } = await mac({ helperCode })
  const ref = await hold()
  expect(await stepUp.approve(ref)).toEqual({ status })
  expect(meta.get(PROOF_RECORD_KEY) !== null).toBe(keeps)
  expect(stepUp.pendingCall(ref)).not.toBeNull()
})

test('a held-back call ends with its ten minutes, its person and its session', async () => {
  const { stepUp, hold, clock, session, sent } = await mac()
  const late = await hold()
  // One millisecond more than ten minutes.
  clock.now += 600_001
  expect(await stepUp.approve(late)).toEqual({ status: 'expired' })
  const others = await hold()
  // Another person in the same practice. Even a fresh sign-in of theirs can't approve what dana
  // asked for.
  session.token = tokenOf('kivo:sam')
  expect(await stepUp.approve(others, { afterSignIn: true })).toEqual({ status: 'expired' })
  session.token = tokenOf('kivo:dana')
  const left = await hold()
  // Forgetting the key also ends the calls that wait. The token is still valid by the moved clock,
  // so the service is told, and that request is the last one sent.
  await stepUp.forget(session.token)
  expect(await stepUp.approve(left)).toEqual({ status: 'expired' })
  expect(sent.at(-1)).toMatchObject({ path: '/devices/proof-key', call: { method: 'DELETE' } })
})

test('a call that must not go out is refused, and the others have one canonical form', () => {
  // Each entry breaks one rule: a parameter the route lacks, a slash in a value, one cent above
  // the limit, and a key under eight characters.
  for (const odd of [
    { pathParams: { id: 'r1', extra: 'x' } },
    { pathParams: { id: '../r1' } },
    { boundAmountCents: 10_000_001 },
    { idempotencyKey: 'short' },
  ])
    expect(() => prepareCall({ ...REFUND, ...odd })).toThrow('step_up_call_invalid')
  const read = prepareCall({ action: 'payments_export', method: 'GET', route: '/export', query: { b: 2, a: 'x y' } })
  // The address keeps the caller's order, while the canonical form sorts the names and shows 2 as
  // text.
  expect(read.path).toBe('/export?b=2&a=x+y')
  expect(canonicalJson(read.call.query)).toBe('{"a":"x y","b":"2"}')
  expect(hashOf({ ...REFUND, body: undefined })).toBe(hashOf({ ...REFUND, body: {} }))
  // Forty nested arrays, more than the 32 levels that canonicalJson accepts.
  const deep = JSON.parse('['.repeat(40) + ']'.repeat(40)) as unknown
  expect(() => canonicalJson(deep)).toThrow('canonical_body_too_deep')
  expect(promptFor('something_else', null)).toBe('approve this change')
})
