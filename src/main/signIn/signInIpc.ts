/*
 * Answers the sign-in, session, PIN and biometric channels, mostly by passing checked input on to
 * a service. Password checks, PIN checks and renewals share one unlockAttempts, so a lockout
 * reached on one path also holds on the others. The three longer flows add what a single service
 * can't decide: starting work once a session is found, opening keys with a password, and turning a
 * renewal status into an answer for the window.
 */
import { z } from 'zod'

import { presence } from '#main/core/desktop/presence.ts'
import { keysAreOpen, openKeysWithPassword, renewSignal, restoreKeyVault, startSignal } from '#main/core/lateBound.ts'
import { sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import { checked, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { auth, biometric, pin, session } from '#shared/ipcChannels/signIn.ts'

import { authFlowService, authService } from './authService.ts'
import { idleLockService, pinLockService, unlockAttempts } from './lockService.ts'
import { changeEmail, verifyPassword } from './passwordCheckService.ts'
import { sessionRenewal } from './sessionRenewalService.ts'
import { failsWith } from './unlockAttempts.ts'

/**
 * Counted in characters: 1024 still pass, 1025 are answered as a wrong password.
 */
const LONGEST_PASSWORD = 1024

async function getSessionAndStart() {
  const context = await authService.getSession()
  if (context) {
    // The vault is restored before the start signal runs. A failure is swallowed, so the session
    // is still returned and the signal still goes out.
    await restoreKeyVault.run().catch(() => {})
    startSignal.run()
  }
  return context
}

/** The account accepts a password that somebody else has just reset, so keys that are open ask for more than that. */
async function verifyAtLock(password: string) {
  const answer = await unlockAttempts.guarded(() => verifyPassword(password), failsWith('INVALID_CREDENTIALS'))
  // With the keys shut, the account's answer is enough. With the keys open, the same password must
  // open them too, or the whole check rejects.
  if (!keysAreOpen.run()) return answer
  await openKeysWithPassword.run(password).catch(async (error: unknown) => {
    // A reset ends every sign-in, and the same password would fail again and again.
    const session = await authService.getSession().catch(() => undefined)
    // Only null means that the session is gone. A lookup that fails gives undefined, and then the
    // caller gets the original key error.
    throw session === null ? new Error('No active session') : error
  })
  return answer
}

async function renewWithPassword(password: string) {
  // Answered before the attempts are touched, so an empty or overlong password doesn't count as a
  // failure.
  if (!password || password.length > LONGEST_PASSWORD) return { status: 'wrong_password' as const }
  unlockAttempts.refuseWhileLockedOut()
  // Nothing is sent, and no attempt is counted, while no renewal with a password is due.
  if (!(await sessionRenewal.dueWithPassword())) return { status: 'not_due' as const }
  const { status } = await sessionRenewal.renewWithPassword(password)
  if (status === 'renewed') {
    unlockAttempts.reset()
    // Read before the password is tried. Keys that were open must open again, or the error goes to
    // the caller; keys that were shut may stay shut, and the renewal still succeeds.
    const wereOpen = keysAreOpen.run()
    await openKeysWithPassword.run(password).catch((error: unknown) => {
      if (wereOpen) throw error
    })
    renewSignal.run()
  }
  if (status === 'wrong_password') unlockAttempts.recordFailure()
  // 'cancelled' goes out as 'unavailable'; the other statuses pass unchanged.
  return { status: status === 'cancelled' ? ('unavailable' as const) : status }
}

/** Touch ID renews an ending session in the same touch. Its plain prompt exists in no desktop that Kivo runs on yet. */
async function promptTouchId() {
  // During a lockout, or when no renewal is due, the answer comes without a call to renew.
  if (unlockAttempts.status().lockedUntil !== null || !(await sessionRenewal.due())) return { ok: false }
  const { status } = await sessionRenewal.renew()
  if (status === 'renewed') {
    unlockAttempts.reset()
    return { ok: true, renewed: true }
  }
  if (status === 'cancelled') return { ok: false }
  const signedIn = await sessionRenewal.signedIn()
  // Neither renewed, refused nor offline: the person isn't let in, and the answer only tells
  // whether the sign-in still exists.
  if (status !== 'refused' && status !== 'offline') return signedIn ? { ok: false } : { ok: false, signedOut: true }
  // Refused and offline count as a passed touch. While the sign-in exists the answer is ok
  // although nothing was renewed; without it, the window learns whether the service refused or
  // couldn't be reached.
  unlockAttempts.reset()
  if (signedIn) return { ok: true }
  return status === 'refused' ? { ok: false, signedOut: true } : { ok: false, offline: true }
}

/**
 * exactOptional lets a key be absent, but refuses one that is present with the value undefined.
 */
const flowStart = z.object({
  mode: z.enum(['signup', 'signin']).exactOptional(),
  practiceId: z.string().exactOptional(),
  flow: z.string().exactOptional(),
  reauth: z.boolean().exactOptional(),
})
const password = strings('password')
const digits = strings('pin')

export const signInHandlers: HandlersOf<{
  auth: typeof auth
  session: typeof session
  pin: typeof pin
  biometric: typeof biometric
}> = {
  AUTH_DEVICE_START: checked(flowStart.omit({ reauth: true }), (start) => authService.deviceStart(start)),
  AUTH_DEVICE_POLL: checked(strings('deviceCode'), (code) => authService.devicePoll(code)),
  AUTH_FLOW_START: checked(flowStart, (start) => authFlowService.startFlow(start)),
  AUTH_FLOW_RESUME: () => authFlowService.resumeFlow(),
  AUTH_FLOW_STATUS: () => authFlowService.getStatus(),
  AUTH_FLOW_CANCEL: () => authFlowService.cancelFlow(),
  AUTH_IS_SIGNED_IN: () => authService.isSignedIn(),
  AUTH_GET_SESSION: getSessionAndStart,
  AUTH_LOGOUT: () => authService.logout(),
  AUTH_SWITCH_PRACTICE: checked(strings('practiceId'), ({ practiceId }) => authService.switchPractice(practiceId)),
  AUTH_REPAIR_DEVICE_KEYS: () => authService.repairDeviceKeys(),
  AUTH_VERIFY_PASSWORD: checked(password, (given) => verifyAtLock(given.password)),
  AUTH_CHANGE_EMAIL: checked(strings('newEmail'), ({ newEmail }) => changeEmail(newEmail)),
  AUTH_UPGRADE_SESSION: () => authService.upgradeSession(),

  SESSION_GET_CONTEXT: () => authService.getSession(),
  SESSION_START_IDLE_LOCK: () => {
    idleLockService.start()
    idleLockService.resetGrace()
    return { ok: true }
  },
  SESSION_UNLOCK: () => {
    // Must come before unlock(): it stops the handler by throwing, while the session is still
    // locked.
    unlockAttempts.refuseWhileLockedOut()
    return { keysShut: idleLockService.unlock() }
  },
  UNLOCK_ATTEMPTS_STATUS: () => unlockAttempts.status(),
  SESSION_IS_LOCKED: () => ({ locked: idleLockService.isLocked(), reason: idleLockService.lockReason() }),
  SESSION_NOTE_INPUT: checked(z.object({ pressed: z.boolean() }), ({ pressed }) => presence.noteInput(pressed)),
  SESSION_LOCK_NOW: () => {
    idleLockService.lockNow()
    return { ok: true }
  },
  SESSION_END_REASON: () => ({ reason: sessionEndReason.get() }),
  SESSION_RENEWAL_AVAILABLE: async () => {
    const method = await sessionRenewal.method()
    // Asked for the password method alone. With another method, due is false even if a renewal is
    // near.
    const due = method === 'password' && (await sessionRenewal.dueWithPassword())
    return { available: method !== null, method, due }
  },
  SESSION_RENEW_WITH_PASSWORD: checked(password, (given) => renewWithPassword(given.password)),

  PIN_HAS: () => ({ has_pin: pinLockService.hasPin() }),
  PIN_SET: checked(digits, (given) => {
    pinLockService.setPin(given.pin)
    return { ok: true }
  }),
  PIN_VERIFY: checked(digits, (given) =>
    unlockAttempts.guarded(() => {
      // A wrong PIN has to become an error, because guarded is told to look for 'incorrect_pin'
      // among errors.
      if (!pinLockService.verifyPin(given.pin)) throw new Error('incorrect_pin')
      return { ok: true as const }
    }, failsWith('incorrect_pin')),
  ),
  PIN_CLEAR: () => {
    pinLockService.clearPin()
    return { ok: true }
  },

  // No plain prompt is offered, yet BIOMETRIC_PROMPT still answers, for renewals that are due.
  BIOMETRIC_CAN_PROMPT: () => ({ available: false }),
  BIOMETRIC_PROMPT: checked(strings('reason'), promptTouchId),
}
