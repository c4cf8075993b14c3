import type { ApiClient } from '#main/core/api/makeClient.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { SwitchPending } from '#main/core/pendingRecords.ts'
import {
  SWITCH_PRACTICE_PATH,
  switchErrorMessage,
  switchFailureFrom,
} from '#main/core/session/practiceSwitchFailure.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'
import { idOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import type { Leaving } from './signOut.ts'

const UPGRADED_LIFETIME_S = 604_800

export type ResumeOutcome = 'none' | 'dropped' | 'done' | 'finished' | 'signed_out'

export interface PracticeSwitchDeps {
  broker: ApiClient
  activeSession: () => Promise<ActiveSession | null>
  storeSession: (session: ActiveSession) => Promise<void>
  sessionRenewedAt: () => number | null
  leavePractice: (stored: Leaving, toPracticeId: string) => Promise<void>
  /** For a change of practice that the page didn't ask for: its unfinished work must not reach the next one. */
  practiceLeft: () => void
  /** Detects that the session changed while a request was in flight. */
  epochGuard: () => () => boolean
  pending: {
    read: () => SwitchPending | null
    write: (record: SwitchPending) => Promise<void>
    clear: () => Promise<void>
    wrap: (token: string) => Promise<string | null>
    unwrap: (wrapped: string) => Promise<string | null>
  }
  revokePending: () => boolean
  clearPracticeMark: () => void
  now: () => number
  info: LogEvent
  warn: LogEvent
}

const FAILED = 'SWITCH_FAILED'

export function createPracticeSwitch(deps: PracticeSwitchDeps) {
  const { broker, pending, now, info, warn } = deps
  // One practice may be left and the other not reached: nobody is signed in, but nobody has signed out either.
  let isUnfinished = false
  let resuming: Promise<ResumeOutcome> | null = null

  function tokenFrom(data: unknown): { token: string | null; expiry: number | null } {
    const body = recordOf(data)
    const session = recordOf(body.session)
    const lifetime = numberOrNull(body.expires_in ?? session.expires_in)
    return {
      token: textOrNull(body.access_token ?? session.kivo_access_token ?? session.access_token),
      expiry: numberOrNull(body.expires_at) ?? (lifetime === null ? null : now() + lifetime * 1000),
    }
  }

  async function switchPractice(practiceId: string): Promise<void> {
    const stored = await deps.activeSession()
    if (!stored?.token) throw new Error('No active session')
    if (decodeJwtPayload(stored.token)?.practice_id === practiceId) {
      deps.clearPracticeMark()
      info('practice_switch_same_practice')
      return
    }
    const isCurrent = deps.epochGuard()
    const { status, data } = await broker(SWITCH_PRACTICE_PATH, {
      method: 'POST',
      token: stored.token,
      body: { practice_id: practiceId },
    })
    if (status >= 400 || !data) {
      const failure = switchFailureFrom(status, data)
      warn('practice_switch_refused', { status, failure })
      throw new Error(switchErrorMessage(failure))
    }
    const { token, expiry } = tokenFrom(data)
    if (!token || !isCurrent()) throw new Error(FAILED)
    if (decodeJwtPayload(token)?.practice_id !== practiceId) {
      warn('practice_switch_mismatch')
      throw new Error(FAILED)
    }
    const record: SwitchPending = {
      from_practice_id: stored.practiceId || null,
      to_practice_id: practiceId,
      at: now(),
      token_wrapped: await pending.wrap(token).catch(() => null),
      token_expiry: expiry,
      user_email: stored.userEmail,
    }
    isUnfinished = false
    await orFail('practice_switch_pending_write_failed', async () => {
      await pending.write(record)
      if (isCurrent()) return
      // Signed out meanwhile: the next start must not sign the person in again.
      await pending.clear()
      throw new Error('SESSION_ENDED_MEANWHILE')
    })
    // After a failure the record stays, and `finishSwitch` or the next start goes on from there.
    await orFail('practice_switch_leave_failed', () => deps.leavePractice(stored, practiceId))
    await orFail('practice_switch_save_failed', () =>
      deps.storeSession({ practiceId, token, tokenExpiry: expiry, userEmail: stored.userEmail }),
    )
    await pending.clear().catch(() => {})
    info('practice_switched', { practice_id: practiceId })
  }

  async function orFail(event: string, work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      warn(event, { error: String(error) })
      isUnfinished = true
      throw new Error(FAILED, { cause: error })
    }
  }

  async function liveToken(record: SwitchPending): Promise<string | null> {
    const token = record.token_wrapped && (await pending.unwrap(record.token_wrapped))
    const claims = token ? decodeJwtPayload(token) : null
    if (claims?.practice_id !== record.to_practice_id) return null
    const ends = Math.min(
      numberOrNull(claims.exp) === null ? Infinity : Number(claims.exp) * 1000,
      record.token_expiry ?? Infinity,
    )
    return ends > now() ? token : null
  }

  /** Every step can be repeated. When one fails, as each does while the keychain doesn't answer, the record stays. */
  async function resume(): Promise<ResumeOutcome> {
    const record = pending.read()
    if (!record) return 'none'
    if (deps.revokePending()) {
      await pending.clear()
      warn('practice_switch_resume_dropped', { reason: 'revoke_pending' })
      return 'dropped'
    }
    const isCurrent = deps.epochGuard()
    const active = await deps.activeSession().catch(() => null)
    const renewedAt = deps.sessionRenewedAt()
    if (active?.token && (active.practiceId === record.to_practice_id || (renewedAt ?? 0) > record.at)) {
      await pending.clear()
      return 'done'
    }
    const { from_practice_id, to_practice_id: practiceId, token_expiry: tokenExpiry, user_email: userEmail } = record
    const token = await liveToken(record)
    if (!isCurrent()) throw new Error('SESSION_ENDED_MEANWHILE')
    await deps.leavePractice({ practiceId: from_practice_id, token: active?.token || null }, practiceId)
    if (token) {
      await deps.storeSession({ practiceId, token, tokenExpiry, userEmail }).catch((error: unknown) => {
        warn('practice_switch_resume_save_failed', { error: String(error) })
        throw error
      })
    }
    await pending.clear().catch(() => {})
    const outcome = token ? 'finished' : 'signed_out'
    info('practice_switch_resumed', { outcome })
    return outcome
  }

  /** Finishes a switch that the last run began. */
  function resumePendingSwitch(): Promise<ResumeOutcome> {
    isUnfinished = true
    resuming ??= resume()
      .then((outcome) => {
        isUnfinished = false
        return outcome
      })
      .finally(() => {
        resuming = null
      })
    return resuming
  }

  /** Call before reading the session: while this rejects, nobody can tell who is signed in. */
  async function finishSwitch(): Promise<void> {
    if (isUnfinished) await resumePendingSwitch()
  }

  /** Exchanges the token for one with the person's present rights. */
  async function upgradeSession(): Promise<void> {
    const stored = await deps.activeSession()
    if (!stored?.token) throw new Error('No active session')
    const isCurrent = deps.epochGuard()
    const { status, data } = await broker('/session/upgrade', { method: 'POST', token: stored.token })
    const session = recordOf(recordOf(data).session)
    const token = textOrNull(session.kivo_access_token)
    if (status >= 400 || !token) throw new Error(`session_upgrade_failed:${status}`)
    // Signed out meanwhile: storing it now would sign the person in again.
    if (!isCurrent()) throw new Error('No active session')
    const practiceId = idOf(session.practice_id) ?? stored.practiceId
    const tokenExpiry = now() + (numberOrNull(session.expires_in) ?? UPGRADED_LIFETIME_S) * 1000
    // Nothing of one practice may mix with another's. Whoever had none yet has nothing to leave.
    if (![practiceId, ONBOARDING_PRACTICE, ''].includes(stored.practiceId)) {
      await deps.leavePractice(stored, practiceId)
      deps.practiceLeft()
    }
    await deps.storeSession({ practiceId, token, tokenExpiry, userEmail: stored.userEmail })
    info('session_upgraded', { oldPracticeId: stored.practiceId, newPracticeId: practiceId })
  }

  return { switchPractice, resumePendingSwitch, finishSwitch, upgradeSession }
}
