/*
 * Gives this computer a key for renewing its session after a full sign-in, and registers the
 * public half with the service. The returned function first checks the platform and the token's
 * claims, then takes one of two routes: a key made by the helper on a Mac that supports it, or a
 * key pair made here whose private half is encrypted before it is kept. A route that is refused
 * answers null, and nothing is stored. A record reaches `keep` only after the service has accepted
 * the key and the epoch guard still holds.
 */
import type { ApiClient, ApiResponse } from '#main/core/api/makeClient.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'
import type { StringEncryption } from '#shell/api.ts'

import type { DeviceKeyHelper } from './deviceKeyHelper.ts'
import { makePasswordKey, mayEnroll, type RenewalKey } from './renewalKey.ts'

export interface Enrolment {
  token: string
  practiceId: string
  email: string | null
}

export interface EnrolmentDeps {
  platform: () => NodeJS.Platform
  api: ApiClient
  helper: DeviceKeyHelper
  encryption: () => StringEncryption
  /**
   * Called once per enrolment; the function it returns tells, after the slow calls, whether the
   * result may still be kept.
   */
  epochGuard: () => () => boolean
  deviceId: (practiceId: string) => Promise<string>
  devicePlatform: string
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** What a full sign-in leaves behind for renewals: a key of this computer, whose public half the service knows. */
export function createRenewalEnrolment(deps: EnrolmentDeps, keep: (key: RenewalKey) => void) {
  const { api, helper, encryption, now, info, warn } = deps
  const notEnrolled = (meta: Record<string, unknown>) => info('session_renewal_not_enrolled', meta)

  function callKeys(method: 'POST' | 'DELETE', { token }: Enrolment, deviceId: string, body?: Record<string, string>) {
    return api('/devices/session-key', { method, token, headers: { 'X-Kivo-Device-Id': deviceId }, body })
  }

  function register(enrolment: Enrolment, deviceId: string, body: Record<string, string>): Promise<ApiResponse> {
    return callKeys('POST', enrolment, deviceId, { ...body, platform: deps.devicePlatform })
  }

  // The token's own email wins over the one passed in. Turning `sub` into text needs no check
  // here, because `enroll` goes on only when `mayEnroll` has found a string there.
  async function ownerOf({ token, practiceId, email }: Enrolment) {
    const claims = decodeJwtPayload(token)
    return {
      v: 1 as const,
      sub: String(claims?.sub),
      practice_id: practiceId,
      device_id: await deps.deviceId(practiceId),
      email: textOrNull(claims?.email) ?? email,
    }
  }

  async function makeTouchIdKey(enrolment: Enrolment): Promise<RenewalKey | null> {
    const owner = await ownerOf(enrolment)
    const created = await helper.create()
    if (!created.ok) {
      warn('session_renewal_not_enrolled', { reason: created.code })
      return null
    }
    const { status } = await register(enrolment, owner.device_id, { public_key: created.publicKey })
    if (status < 300) return { ...owner, kind: 'touchid', handle: created.handle, created_at: now() }
    notEnrolled({ reason: 'register_refused', status })
    return null
  }

  async function makeKeyUnderPassword(enrolment: Enrolment): Promise<RenewalKey | null> {
    // A failing check counts as unavailable. Asking first means that no key pair is made or
    // registered when its private half couldn't be stored encrypted.
    const canEncrypt = await encryption()
      .available()
      .catch(() => false)
    if (!canEncrypt) {
      notEnrolled({ reason: 'keychain_unavailable' })
      return null
    }
    const owner = await ownerOf(enrolment)
    const { publicKey, privatePem } = makePasswordKey()
    // Encrypting comes before registering: if it throws, the service hasn't yet been given a key
    // that nobody can sign with.
    const wrapped = Buffer.from(await encryption().encrypt(privatePem)).toString('base64')
    const asked = { public_key: publicKey, protection: 'password' }
    const { status, data } = await register(enrolment, owner.device_id, asked)
    if (status >= 300) {
      notEnrolled({ reason: 'register_refused', status, kind: 'password' })
      return null
    }
    // A success status isn't enough; the answer must also name `password` as the protection.
    // Otherwise the key just registered is withdrawn again and null is returned.
    if (recordOf(data).protection === 'password') return { ...owner, kind: 'password', wrapped, created_at: now() }
    // This service would let the key renew without the password.
    await callKeys('DELETE', enrolment, owner.device_id).catch(() => null)
    notEnrolled({ reason: 'server_without_password_keys' })
    return null
  }

  return async function enroll(enrolment: Enrolment): Promise<void> {
    const { token, practiceId } = enrolment
    const platform = deps.platform()
    const eligible = mayEnroll(decodeJwtPayload(token), practiceId, now())
    if (!(platform === 'darwin' || platform === 'win32') || !eligible) return

    // Taken before the first await, so that a change while the helper or the service is working is
    // noticed before `keep`.
    const isCurrent = deps.epochGuard()
    const touchId = platform === 'darwin' && (await helper.isSupported())
    if (!touchId)
      info('session_renewal_password_key', { reason: platform === 'win32' ? 'windows' : 'touch_id_unavailable' })
    const key = await (touchId ? makeTouchIdKey(enrolment) : makeKeyUnderPassword(enrolment))
    if (!key || !isCurrent()) return
    keep(key)
    info('session_renewal_enrolled', { practice_id: practiceId, ...(touchId ? {} : { kind: 'password' }) })
  }
}
