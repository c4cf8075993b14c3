/*
 * Gets a new session by signing a fresh message with the stored key and sending it to the broker.
 * The shared state is one record in the meta store: enrolment writes it, renewal reads it and
 * removes it once it no longer serves, and `forget` deletes it. A renewal goes from the record to
 * a signature to the broker's answer, which is sorted into a few outcomes before a session is
 * stored or the key dropped. The epoch guard is taken before that work and asked again after the
 * answer, so a late result isn't stored.
 */
import { randomBytes } from 'node:crypto'

import type { ApiResponse, ApiClient } from '#main/core/api/makeClient.ts'
import { oneRun } from '#main/core/async/oneRun.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { shortError, warnOf } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import type { RenewStatus } from '#shared/account/session.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { errorIn, numberOrNull, oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { createRenewalEnrolment, type Enrolment, type EnrolmentDeps } from './renewalEnrolment.ts'
import { readRenewalKey, renewalMessage, signWithPem, type RenewalKey } from './renewalKey.ts'

const RENEW_WITHIN_MS = HOUR_MS
const RENEW_PROMPT = 'unlock Kivo'
const RECORD_KEY = 'kivo_session_renewal_key'
/**
 * In seconds, 12 hours; used when the answer gives no positive lifetime.
 */
const RENEWED_LIFETIME_S = 43_200
/** A sign-out waits for it. */
const FORGET_LIMIT_MS = 5000

/**
 * A 401 with one of these reasons deletes the stored key. A reason that isn't listed leaves it for
 * another try, so adding one here means that a new enrolment is needed after it.
 */
const KEY_FINISHED = [
  'NO_SESSION_KEY',
  'SESSION_KEY_EXPIRED',
  'DEVICE_REVOKED',
  'MEMBERSHIP_INACTIVE',
  'BAD_SIGNATURE',
  'PRACTICE_UNAVAILABLE',
  'PASSWORD_NOT_SET',
] as const

export interface SessionRenewalDeps extends EnrolmentDeps {
  broker: ApiClient
  meta: MetaStore
  activeSession: () => Promise<ActiveSession | null>
  storeSession: (session: ActiveSession) => Promise<void>
  revoke: () => Promise<void>
}

/**
 * The kinds double as the statuses that `runRenewal` returns, so renaming one changes what callers
 * receive.
 */
type RenewAnswer =
  | { kind: 'renewed'; token: string; expiresInS: number; practiceId: string | null }
  | { kind: 'refused'; reason: (typeof KEY_FINISHED)[number] }
  | { kind: 'wrong_password' | 'offline' }

/**
 * A 200 without a token is no success. Like a 500, or a 401 with an unknown reason, it ends as
 * `offline`, which keeps the key.
 */
function classifyRenewResponse({ status, data }: ApiResponse): RenewAnswer {
  const session = recordOf(recordOf(data).session)
  const token = textOrNull(session.kivo_access_token)
  if (status === 200 && token) {
    const given = numberOrNull(session.expires_in) ?? 0
    return {
      kind: 'renewed',
      token,
      expiresInS: given > 0 ? given : RENEWED_LIFETIME_S,
      practiceId: textOrNull(session.practice_id),
    }
  }
  const reason = status === 401 ? errorIn(data).reason : null
  if (reason === 'PASSWORD_INCORRECT') return { kind: 'wrong_password' }
  const finished = oneOf(KEY_FINISHED, reason)
  return finished ? { kind: 'refused', reason: finished } : { kind: 'offline' }
}

/** A new session without the browser: the computer signs with a key that the last full sign-in left behind. */
export function createSessionRenewal(deps: SessionRenewalDeps) {
  const { api, broker, helper, encryption, meta, now, info, warn } = deps
  const readKey = () => readRenewalKey(meta.get(RECORD_KEY))
  const writeKey = (key: RenewalKey) => meta.set(RECORD_KEY, JSON.stringify(key))
  const dropKey = (reason: string) => {
    info('session_renewal_key_dropped', { reason })
    meta.delete(RECORD_KEY)
  }
  const canEncrypt = () =>
    encryption()
      .available()
      .catch(() => false)
  // Enrolment stores through `writeKey`, so a new key replaces the previous one under the same
  // record.
  const enroll = createRenewalEnrolment(deps, writeKey)

  async function currentSession() {
    const stored = await deps.activeSession()
    if (!stored?.token) return null
    const claims = decodeJwtPayload(stored.token)
    const exp = numberOrNull(claims?.exp)
    // A positive stored expiry wins over the token's `exp`, which is in seconds: an `exp` of
    // 1,000,060 becomes 1,000,060,000. Null means that the end isn't known.
    const endsAt = stored.tokenExpiry && stored.tokenExpiry > 0 ? stored.tokenExpiry : exp === null ? null : exp * 1000
    return { ...stored, endsAt, sub: textOrNull(claims?.sub) }
  }

  async function isDue(): Promise<boolean> {
    const session = await currentSession()
    // No session counts as due. One that ends in exactly 60 minutes is due, one with 61 minutes
    // left isn't, and one without a known end isn't either.
    return !session || (session.endsAt !== null && session.endsAt - now() <= RENEW_WITHIN_MS)
  }

  // An unavailable keychain, a failed decryption and a failed signature all end in the catch,
  // which drops the key; after that only a new enrolment brings one back.
  async function signWithPasswordKey(key: RenewalKey & { kind: 'password' }, message: string): Promise<string | null> {
    try {
      if (!(await canEncrypt())) throw new Error('keychain_unavailable')
      const { text, encryptAgain } = await encryption().decrypt(Buffer.from(key.wrapped, 'base64'))
      const signature = signWithPem(text, message)
      // The signature already exists at this point, so a failure to encrypt or write again is
      // ignored and the old record stays.
      if (encryptAgain)
        await encryption()
          .encrypt(text)
          .then((bytes) => writeKey({ ...key, wrapped: Buffer.from(bytes).toString('base64') }))
          .catch(() => {})
      return signature
    } catch {
      dropKey('keychain_unreadable')
      return null
    }
  }

  async function signRenewal(
    key: RenewalKey,
    message: string,
  ): Promise<{ signature: string } | { status: RenewStatus }> {
    if (key.kind === 'password') {
      const signature = await signWithPasswordKey(key, message)
      return signature ? { signature } : { status: 'unavailable' }
    }
    const signed = await helper.sign(key.handle, message, RENEW_PROMPT)
    if (signed.ok) return signed
    // Cancelling keeps the key, and so does any failure below other than an invalidated key, so
    // the same handle can be tried again.
    if (signed.code === 'CANCELLED') return { status: 'cancelled' }
    if (signed.code === 'KEY_INVALIDATED') dropKey('key_invalidated')
    else info('session_renewal_sign_failed', { code: signed.code })
    return { status: 'unavailable' }
  }

  async function runRenewal(password: string | null): Promise<{ status: RenewStatus }> {
    const key = readKey()
    if (!key || (key.kind === 'password' && !password)) return { status: 'unavailable' }
    // Taken before the session is read, so that the guard covers every await that follows.
    const isCurrent = deps.epochGuard()
    const session = await currentSession()
    // A key serves one person in one practice. A session whose token has no readable `sub` is
    // compared by practice alone, and with no session at all the key may be used.
    if (session && (session.practiceId !== key.practice_id || (session.sub && session.sub !== key.sub))) {
      meta.delete(RECORD_KEY)
      return { status: 'unavailable' }
    }
    // The same number goes into the signed message and the request body; reading the clock twice
    // could give two values and spoil the signature. The nonce below makes two messages differ
    // even within one second.
    const signedAt = Math.floor(now() / 1000)
    const nonce = randomBytes(16).toString('hex')
    const signed = await signRenewal(key, renewalMessage(key, signedAt, nonce))
    if ('status' in signed) return signed

    let answer: ApiResponse
    try {
      answer = await broker('/session/renew-device', {
        method: 'POST',
        headers: { 'X-Kivo-Device-Id': key.device_id },
        body: {
          sub: key.sub,
          device_id: key.device_id,
          signed_at: signedAt,
          nonce,
          signature: signed.signature,
          ...(key.kind === 'password' ? { password } : {}),
        },
      })
    } catch (error) {
      warn('session_renewal_no_answer', { error: shortError(error) })
      return { status: 'offline' }
    }
    const outcome = classifyRenewResponse(answer)
    // Signed out or switched meanwhile: the new session belongs to no one here.
    if (!isCurrent()) return { status: 'unavailable' }
    if (outcome.kind === 'renewed') {
      // The practice named in the answer wins; the key's own is used when there is none.
      const practiceId = outcome.practiceId ?? key.practice_id
      await deps.storeSession({
        practiceId,
        token: outcome.token,
        tokenExpiry: now() + outcome.expiresInS * 1000,
        userEmail: session?.userEmail ?? key.email,
      })
      info('session_renewed', { practice_id: practiceId })
      return { status: 'renewed' }
    }
    if (outcome.kind === 'refused') {
      // The key is dropped before `revoke` runs, and a failure there is only logged, so the caller
      // still gets `refused`.
      dropKey(outcome.reason)
      if (outcome.reason === 'DEVICE_REVOKED')
        await deps.revoke().catch(warnOf(warn, 'revoke_wipe_from_renewal_failed'))
    }
    if (outcome.kind === 'offline') warn('session_renewal_no_answer', { status: answer.status })
    return { status: outcome.kind }
  }

  // Both ways of renewing go through this one wrapped function, so `oneRun` governs them together.
  const renewOnce = oneRun(runRenewal)

  return {
    enrollAfterSignIn: oneRun((session: Enrolment) =>
      enroll(session).catch(warnOf(warn, 'session_renewal_enroll_failed')),
    ),
    due: async () => readKey() !== null && (await isDue()),
    dueWithPassword: async () => readKey()?.kind === 'password' && (await isDue()),
    // A session without a known end counts as signed in, one that ends exactly now doesn't.
    signedIn: async (): Promise<boolean> => {
      const session = await currentSession()
      return session !== null && (session.endsAt === null || session.endsAt > now())
    },
    // Names the kind only if the key can be used at the moment; an unusable key gives null but
    // stays stored.
    method: async (): Promise<RenewalKey['kind'] | null> => {
      const key = readKey()
      if (!key) return null
      const usable = key.kind === 'password' ? await canEncrypt() : await helper.isSupported()
      return usable ? key.kind : null
    },
    renew: (): Promise<{ status: RenewStatus }> =>
      readKey()?.kind === 'password' ? Promise.resolve({ status: 'unavailable' }) : renewOnce(null),
    // If the stored key is a `touchid` one, the password is neither needed nor sent.
    renewWithPassword: (password: string) => renewOnce(password),
    forget: async (token: string | null): Promise<void> => {
      const key = readKey()
      if (!key) return
      // First, so that a crash in between can't leave a computer that renews a session it has given up.
      meta.delete(RECORD_KEY)
      // The service is asked only with a token whose `exp` is still ahead. Without one, the local
      // deletion above is all that happens, and a failed request doesn't undo it.
      const exp = token ? numberOrNull(decodeJwtPayload(token)?.exp) : null
      if (token && exp !== null && exp * 1000 > now())
        await api('/devices/session-key', {
          method: 'DELETE',
          token,
          headers: { 'X-Kivo-Device-Id': key.device_id },
          silenceMs: FORGET_LIMIT_MS,
        }).catch(() => null)
    },
  }
}
