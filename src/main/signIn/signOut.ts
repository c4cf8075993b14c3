import { attempt } from '#main/core/async/attempt.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { practiceOrNull } from '#shared/account/session.ts'

export interface LeavingDeps {
  activeSession: () => Promise<ActiveSession | null>
  /** Stops what writes practice data in the background. */
  stopSignal: () => void
  epoch: { raise: () => void; guard: () => () => boolean }
  flushBeforeSignOut: () => Promise<void>
  forgetSession: () => Promise<void>
  forgetRenewalKey: (token: string | null) => Promise<void>
  releaseSession: (token: string) => Promise<void>
  clearGates: () => void
  releaseLegalHold: () => void
  forgetDeviceKeys: (options: { onboardingKey: boolean }) => Promise<unknown>
  /** Late writes are lost from here on, so that what is purged stays away. */
  purgePractice: () => void
  eraseKeys: (practiceId: string | null, mode: 'signout' | 'switch') => Promise<void>
  wipeKeyScopes: (reason: 'sign_out' | 'practice_switch') => Promise<void>
  warn: LogEvent
}

export interface SignOutDeps extends LeavingDeps {
  dropPendingSwitch: () => Promise<void>
  forgetRegistrations: () => void
  clearSession: () => void
  markSignedOut: () => void
  /** Until this is written, every start finishes the sign-out. */
  markSwept: () => void
  rememberIdentity: () => Promise<void>
  resetNotices: () => void
  stopIdleLock: () => void
  resetAttempts: () => void
  clearBrowserStorage: () => Promise<void>
}

export interface Leaving {
  practiceId: string | null
  token: string | null
}

export function createSignOut(deps: SignOutDeps) {
  const { warn } = deps

  /** An unreadable session ends like one without a token: nothing to tell the service, everything to forget here. */
  const endingSession = () => deps.activeSession().catch(() => null)

  async function logout(): Promise<void> {
    const ending = await endingSession()
    const token = ending?.token || null
    // Written first, so that the next start finishes what a crash or a power cut interrupts.
    deps.markSignedOut()
    deps.stopSignal()
    deps.epoch.raise()
    await attempt(deps.dropPendingSwitch)
    deps.forgetRegistrations()
    await Promise.all([attempt(() => deps.forgetRenewalKey(token)), deps.flushBeforeSignOut()])
    if (token) await attempt(() => deps.releaseSession(token))
    await deps.forgetSession()
    deps.clearGates()
    await attempt(deps.clearSession, warnOf(warn, 'auth_logout_clear_session_failed'))
    deps.releaseLegalHold()
    await attempt(() => deps.forgetDeviceKeys({ onboardingKey: true }), warnOf(warn, 'auth_logout_device_keys_failed'))
    await attempt(deps.rememberIdentity)
    // Work that began while the session still stood is over now, too.
    deps.epoch.raise()
    const purged = await attempt(deps.purgePractice, warnOf(warn, 'auth_logout_purge_failed'))
    // A full disk may have refused the mark at first; the purge has made room.
    deps.markSignedOut()
    const erased = await attempt(
      () => deps.eraseKeys(practiceOrNull(ending?.practiceId), 'signout'),
      warnOf(warn, 'auth_logout_crypto_erase_failed'),
    )
    await attempt(() => deps.wipeKeyScopes('sign_out'))
    await attempt(deps.resetNotices)
    await attempt(deps.stopIdleLock)
    await attempt(deps.resetAttempts)
    await attempt(deps.clearBrowserStorage, warnOf(warn, 'auth_logout_clear_failed'))
    // The person must not walk away believing that the practice's data is gone.
    if (!purged) throw new Error('SESSION_NOT_ENDED')
    if (erased) deps.markSwept()
  }

  /**
   * Leaves a practice for another one. Rejects when something of it is left, or when the person signed out or was removed
   * meanwhile: the switch must not go on.
   */
  async function leavePractice({ practiceId, token }: Leaving, toPracticeId: string): Promise<void> {
    deps.stopSignal()
    deps.epoch.raise()
    const isCurrent = deps.epoch.guard()
    await deps.flushBeforeSignOut()
    if (practiceId && practiceId !== toPracticeId && token) await attempt(() => deps.forgetRenewalKey(token))
    await deps.forgetSession()
    deps.clearGates()
    if (token) await attempt(() => deps.releaseSession(token))
    deps.releaseLegalHold()
    const purged = await attempt(
      async () => {
        await deps.forgetDeviceKeys({ onboardingKey: false })
        deps.purgePractice()
        await deps.wipeKeyScopes('practice_switch')
      },
      warnOf(warn, 'practice_switch_purge_failed'),
    )
    const erased = await attempt(
      () => deps.eraseKeys(practiceId, 'switch'),
      warnOf(warn, 'practice_switch_crypto_erase_failed'),
    )
    if (!purged || !erased || !isCurrent()) throw new Error('PRACTICE_NOT_LEFT')
    deps.epoch.raise()
  }

  return { logout, leavePractice }
}
