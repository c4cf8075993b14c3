/*
 * Enrolls a Touch ID key after a sign-in, hands it out for approvals and forgets it again. The key
 * stays with the helper, and the meta store holds one record with its handle, person, practice,
 * device and age. A new enrollment overwrites that record. Each use checks the record again, so a
 * key of another account or an old one is dropped when it is next asked for.
 */
import type { ApiClient } from '#main/core/api/makeClient.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { oneRun } from '#main/core/async/oneRun.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import type { DeviceKeyHelper } from '#main/signIn/deviceKeyHelper.ts'
import { mayEnroll } from '#main/signIn/renewalKey.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

export const PROOF_RECORD_KEY = 'kivo_step_up_proof_key'
const PROOF_KEY_MAX_AGE_MS = 90 * DAY_MS
/**
 * How far in the future a record may lie, for a clock that was set back after enrolling.
 */
const CLOCK_SLACK_MS = 5 * MINUTE_MS
/** A sign-out waits for it. */
const FORGET_LIMIT_MS = 2500

export interface ProofKey {
  v: 1
  sub: string
  practice_id: string
  device_id: string
  /** Names the key in the computer's secure chip. */
  handle: string
  created_at: number
}

export interface ProofKeyDeps {
  platform: () => NodeJS.Platform
  helper: DeviceKeyHelper
  meta: MetaStore
  api: ApiClient
  deviceId: (practiceId: string) => Promise<string>
  devicePlatform: string
  epochGuard: () => () => boolean
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/**
 * A missing record is parsed as empty text, which JSON refuses, so missing and broken records both
 * give null.
 */
function readRecord(text: string | null): ProofKey | null {
  let row: Record<string, unknown>
  try {
    row = recordOf(JSON.parse(text ?? ''))
  } catch {
    return null
  }
  const [sub, practice_id, device_id, handle] = [row.sub, row.practice_id, row.device_id, row.handle].map(textOrNull)
  const created_at = numberOrNull(row.created_at)
  // Another version, an empty text or a missing field makes the whole record count as none.
  if (row.v !== 1 || !sub || !practice_id || !device_id || !handle || created_at === null) return null
  return { v: 1, sub, practice_id, device_id, handle, created_at }
}

/** The key with which a Mac's Touch ID approves guarded calls. A full sign-in leaves it behind. */
export function createProofKey(deps: ProofKeyDeps) {
  const { platform, helper, meta, api, now, info, warn } = deps
  const read = () => readRecord(meta.get(PROOF_RECORD_KEY))
  const notEnrolled = (facts: Record<string, unknown>) => info('step_up_proof_not_enrolled', facts)

  // Removes the local record only. Unlike forget, it tells the service nothing.
  function drop(reason: string): void {
    info('step_up_proof_key_dropped', { reason })
    meta.delete(PROOF_RECORD_KEY)
  }

  async function usable(sub: string | null, practiceId: string): Promise<ProofKey | null> {
    // On another platform, or without a known person, the record is neither read nor dropped.
    const key = platform() === 'darwin' && sub ? read() : null
    if (!key) return null
    // Negative when the clock went back: four minutes are tolerated, six drop the key. Exactly 90
    // days still pass.
    const age = now() - key.created_at
    if (key.practice_id !== practiceId || key.sub !== sub) drop('other_account')
    else if (age > PROOF_KEY_MAX_AGE_MS || age < -CLOCK_SLACK_MS) drop('expired')
    else return (await helper.isSupported()) ? key : null
    return null
  }

  async function enroll({ token, practiceId }: { token: string; practiceId: string }): Promise<void> {
    const claims = decodeJwtPayload(token)
    if (platform() !== 'darwin' || !mayEnroll(claims, practiceId, now())) return
    // Taken before the first wait, so that a sign-out during any of the steps below is noticed.
    const isCurrent = deps.epochGuard()
    if (!(await helper.isSupported())) return notEnrolled({ reason: 'touch_id_unavailable' })
    const device_id = await deps.deviceId(practiceId)
    const created = await helper.create()
    if (!created.ok) return notEnrolled({ reason: created.code })
    // Registered before anything is stored, so a key that the service refuses leaves no record.
    const { status } = await api('/devices/proof-key', {
      method: 'POST',
      token,
      headers: { 'X-Kivo-Device-Id': device_id },
      body: { public_key: created.publicKey, platform: deps.devicePlatform },
    })
    if (!succeeded({ status })) return notEnrolled({ reason: status === 404 ? 'disabled' : 'register_refused', status })
    // After a sign-out, writing the record would bring back what forget has deleted.
    if (!isCurrent()) return
    const { handle } = created
    const key: ProofKey = {
      v: 1,
      sub: String(claims?.sub),
      practice_id: practiceId,
      device_id,
      handle,
      created_at: now(),
    }
    meta.set(PROOF_RECORD_KEY, JSON.stringify(key))
    info('step_up_proof_enrolled', { practice_id: practiceId })
  }

  /** Here and, while the token still works, at the service. */
  async function forget(token: string | null): Promise<void> {
    const key = read()
    // Deleted before the request, so the record is gone here even if the service can't be reached.
    meta.delete(PROOF_RECORD_KEY)
    const exp = numberOrNull(decodeJwtPayload(token ?? '')?.exp)
    // exp is in seconds and now() in milliseconds. With an expired or unreadable token no request
    // is made.
    if (!key || !token || exp === null || exp * 1000 <= now()) return
    const headers = { 'X-Kivo-Device-Id': key.device_id }
    await api('/devices/proof-key', { method: 'DELETE', token, headers, silenceMs: FORGET_LIMIT_MS }).catch(() => null)
  }

  // A failed enrollment ends as a warning, so it can't make the sign-in fail.
  return {
    usable,
    drop,
    forget,
    enrollAfterSignIn: oneRun((session: { token: string; practiceId: string }) =>
      enroll(session).catch(warnOf(warn, 'step_up_proof_enroll_failed')),
    ),
  }
}
