/*
 * Sends calls to the service and holds in memory any that it refuses until the person has
 * confirmed who they are. `send` returns such a refusal together with a random reference;
 * `approve` takes that reference, gets a proof signed by the device key unless the person has just
 * signed in again, and sends the same call once more. Both work on the `waiting` map, which lives
 * only as long as the process. Both also check the epoch again after waiting, because the session
 * may have changed in the meantime.
 */
import { randomBytes, randomUUID } from 'node:crypto'

import type { ActiveSession } from '#main/core/lateBound.ts'
import { shortError } from '#main/core/logEvent.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { StepUpRequest } from '#shared/practice/payments.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { hashOf, prepareCall, promptFor, readStepUpRefusal, signPayload, type GuardedCall } from './guardedCall.ts'
import { createProofKey, type ProofKey, type ProofKeyDeps } from './proofKey.ts'

const PENDING_TTL_MS = 10 * MINUTE_MS
const PENDING_MAX = 20
/**
 * Sixteen random bytes give 22 base64url characters without padding, the form `send` creates. In
 * `approve`, a string of another shape counts as expired without a lookup.
 */
const REQUEST_REF_RE = /^[A-Za-z0-9_-]{22}$/
const CHALLENGE_ID_RE = /^[A-Za-z0-9_-]{43}$/

interface PendingCall {
  call: GuardedCall
  path: string
  /**
   * The first sending, the challenge and the sending after approval all carry this one key.
   */
  requestKey: string
  sub: string | null
  practiceId: string
  amountCents: number | null
  createdAt: number
  /**
   * Set while an approval runs: a second approval is turned away, and the entry can't expire under
   * the first.
   */
  busy: boolean
}

/** With a response, the call went out again; "failed" has one when nobody knows whether it arrived. */
export interface ApproveResult {
  status: 'expired' | 'failed' | 'fresh_sign_in' | 'cancelled' | 'done'
  response?: ServiceAnswer
}

export interface StepUpDeps extends ProofKeyDeps {
  session: () => Promise<ActiveSession | null>
  requestAs: (token: string) => ApiRequest
}

/**
 * Request key, amount and age are left out on purpose: a repeat gets a new random key unless the
 * caller gave one, and must still match.
 */
function isSame(one: PendingCall, other: PendingCall): boolean {
  const whose = ({ sub, practiceId }: PendingCall) => `${practiceId} ${sub}`
  const what = ({ call, path }: PendingCall) => `${call.action} ${call.method} ${path} ${hashOf(call)}`
  return whose(one) === whose(other) && what(one) === what(other)
}

const NO_SESSION: ServiceAnswer = { status: 401, outcome: 'refused', data: { error: { code: 'AUTH_MISSING' } } }

/** Sends guarded calls. One that the service holds back waits in memory until the person has confirmed who they are. */
export function createStepUpProof(deps: StepUpDeps) {
  const { helper, now, info, warn } = deps
  const proofKey = createProofKey(deps)
  const waiting = new Map<string, PendingCall>()

  function dropExpired(): void {
    // An entry exactly ten minutes old still stays.
    for (const [ref, { createdAt, busy }] of waiting)
      if (!busy && now() - createdAt > PENDING_TTL_MS) waiting.delete(ref)
  }

  const signedIn = async () => {
    const session = await deps.session()
    // An empty token counts as no session.
    return session?.token ? { ...session, sub: tokenSub(session.token) } : null
  }

  function sendCall({ call, path, requestKey }: PendingCall, token: string, proof?: string): Promise<ServiceAnswer> {
    const keyHeader = call.idempotencyKey ? 'X-Idempotency-Key' : 'X-Kivo-Request-Id'
    return deps.requestAs(token)(path, {
      method: call.method,
      headers: { [keyHeader]: requestKey, ...(proof && { 'X-Kivo-Proof': proof }) },
      ...(call.body !== undefined && { body: call.body }),
    })
  }

  async function send(given: GuardedCall): Promise<ServiceAnswer & { stepUp?: StepUpRequest }> {
    const prepared = prepareCall(given)
    const session = await signedIn()
    if (!session) return NO_SESSION
    const pending: PendingCall = {
      ...prepared,
      requestKey: given.idempotencyKey ?? randomUUID(),
      sub: session.sub,
      practiceId: session.practiceId,
      amountCents: given.boundAmountCents ?? null,
      createdAt: now(),
      busy: false,
    }
    // Taken before the first sending, so that a change of session during any later wait is
    // noticed.
    const isCurrent = deps.epochGuard()
    const answer = await sendCall(pending, session.token)
    const refusal = readStepUpRefusal(answer.status, answer.data)
    if (!refusal || refusal.action !== given.action || !isCurrent()) return answer
    // The caller's own amount wins, and the refusal's only fills a gap. A call bound to 5000 but
    // refused with 4000 is not held, and the caller gets the bare refusal. A refusal that names no
    // amount passes.
    pending.amountCents ??= refusal.amountCents
    if (refusal.amountCents !== null && refusal.amountCents !== pending.amountCents) {
      warn('step_up_amount_mismatch', { action: given.action })
      return answer
    }

    const offersProof = refusal.methods.includes('device_proof')
    const byProof = offersProof && (await proofKey.usable(session.sub, session.practiceId)) !== null
    // Looking up the key took time. A call stored after the session ended would escape the
    // clearing that goes with it.
    if (!isCurrent()) return answer
    dropExpired()
    // Asked for twice, it is still one change: approving both would refund twice.
    for (const [ref, other] of waiting) if (isSame(other, pending)) waiting.delete(ref)
    // A Map iterates in insertion order, so the oldest goes first. With 20 waiting, one is removed
    // and the new one makes 20 again.
    for (const oldest of waiting.keys()) {
      if (waiting.size < PENDING_MAX) break
      waiting.delete(oldest)
    }
    const requestRef = randomBytes(16).toString('base64url')
    waiting.set(requestRef, pending)
    // Device proof is offered only with a usable key here. If the service allows both methods and
    // there is no key, `fresh_sign_in` alone is left.
    const methods: StepUpRequest['methods'] = [
      ...(byProof ? (['device_proof'] as const) : []),
      ...(refusal.methods.includes('fresh_sign_in') ? (['fresh_sign_in'] as const) : []),
    ]
    return { ...answer, stepUp: { requestRef, action: given.action, methods, amountCents: pending.amountCents } }
  }

  /** The proof for one sending of a call, or why there is none. */
  async function prove(pending: PendingCall, key: ProofKey, token: string): Promise<string | ApproveResult> {
    const { call, requestKey, amountCents } = pending
    const answer = await deps.requestAs(token)('/auth/proof/challenge', {
      method: 'POST',
      body: {
        action: call.action,
        method: call.method,
        route: call.route,
        path_params: call.pathParams ?? {},
        request_id: requestKey,
        body_sha256: hashOf(call),
        ...(amountCents !== null && { amount_cents: amountCents }),
      },
    })
    const { status, data } = answer
    if (status === 404) return { status: 'fresh_sign_in' }
    // Unlike the 404 above, this also drops the local key, so that it isn't offered for the next
    // call.
    if (status === 409) {
      proofKey.drop('server_has_none')
      return { status: 'fresh_sign_in' }
    }
    if (status !== 200 && status !== 201) {
      if (status === 0) warn('step_up_challenge_no_answer', { error: answer.outcome })
      else warn('step_up_challenge_refused', { status })
      return { status: 'failed' }
    }
    const { challenge_id, expires_at, sign_payload } = recordOf(data)
    const [challengeId, expiresAt] = [textOf(challenge_id), Date.parse(textOf(expires_at))]
    if (!CHALLENGE_ID_RE.test(challengeId) || Number.isNaN(expiresAt) || typeof sign_payload !== 'string') {
      warn('step_up_challenge_malformed')
      return { status: 'failed' }
    }
    const { sub, device_id: deviceId } = key
    const message = signPayload({ challengeId, sub, deviceId, call, requestKey, amountCents, expiresAt })
    // Only what was built here is signed: the person approves this call, not whatever the answer holds.
    if (message !== sign_payload) {
      warn('step_up_payload_mismatch', { action: call.action })
      return { status: 'failed' }
    }
    const signed = await helper.sign(key.handle, message, promptFor(call.action, amountCents))
    // The three parts are joined by dots, which base64url never contains, so they can be split
    // again without doubt.
    if (signed.ok) return `v1.${challengeId}.${Buffer.from(signed.signature, 'base64').toString('base64url')}`
    if (signed.code === 'CANCELLED') return { status: 'cancelled' }
    // Only an invalidated key is forgotten. After other signing errors it stays, and a new sign-in
    // serves for this call.
    if (signed.code === 'KEY_INVALIDATED') {
      info('step_up_proof_key_dropped', { reason: 'key_invalidated' })
      await proofKey.forget(token)
    } else info('step_up_proof_sign_failed', { code: signed.code })
    return { status: 'fresh_sign_in' }
  }

  async function approveCall(requestRef: string, pending: PendingCall, afterSignIn: boolean): Promise<ApproveResult> {
    const session = await signedIn()
    // The call stays in the map, so it can still be approved after signing in.
    if (!session) return { status: 'fresh_sign_in' }
    // A call belongs to one person in one practice. A missing `sub` matches nobody, not even
    // another missing one.
    if (session.practiceId !== pending.practiceId || !session.sub || session.sub !== pending.sub) {
      waiting.delete(requestRef)
      return { status: 'expired' }
    }
    const isCurrent = deps.epochGuard()
    let proof: string | undefined
    // After a new sign-in the call goes out under the new token alone, with no challenge and no
    // prompt.
    if (!afterSignIn) {
      const key = await proofKey.usable(session.sub, pending.practiceId)
      if (!key) return { status: 'fresh_sign_in' }
      const proven = await prove(pending, key, session.token)
      if (typeof proven !== 'string') return proven
      proof = proven
    }
    // Touch ID waits for up to two minutes.
    if (!isCurrent()) return { status: 'expired' }
    const response = await sendCall(pending, session.token, proof)
    // Until the service has decided, the call can be approved again under its first key.
    const decided = response.outcome === 'done' || (response.outcome === 'refused' && response.status !== 401)
    // A call refused with 422 is removed, for example. One refused with 401, or held back for
    // step-up again, stays.
    if (decided && !readStepUpRefusal(response.status, response.data)) waiting.delete(requestRef)
    // "done" means only that an answer came, which may itself be a refusal, so callers must read
    // `response`.
    return { status: response.status === 0 ? 'failed' : 'done', response }
  }

  async function approve(requestRef: string, { afterSignIn = false } = {}): Promise<ApproveResult> {
    dropExpired()
    const pending = REQUEST_REF_RE.test(requestRef) ? waiting.get(requestRef) : undefined
    if (!pending) return { status: 'expired' }
    if (pending.busy) return { status: 'failed' }
    // Set before anything is awaited, so two quick approvals can't both get past the check above.
    pending.busy = true
    try {
      // The `await` matters: without it a rejection would skip the `catch`, and `finally` would
      // clear `busy` while the call is still running.
      return await approveCall(requestRef, pending, afterSignIn)
    } catch (error) {
      warn('step_up_approve_failed', { error: shortError(error) })
      return { status: 'failed' }
    } finally {
      pending.busy = false
    }
  }

  return {
    enrollAfterSignIn: proofKey.enrollAfterSignIn,
    send,
    approve,
    /** The call that waits for an approval. */
    pendingCall(requestRef: string): GuardedCall | null {
      dropExpired()
      return waiting.get(requestRef)?.call ?? null
    },
    forgetCalls: () => waiting.clear(),
    forget: async (token: string | null): Promise<void> => {
      // Cleared before the wait, so no held call is left even if forgetting the key fails.
      waiting.clear()
      await proofKey.forget(token)
    },
  }
}
