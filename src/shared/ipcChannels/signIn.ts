/*
 * Declares the calls and pushed events for signing in, locking and unlocking, renewing a session,
 * the PIN and Touch ID. Calls ask and get one answer, while the `on…` entries are built with
 * `push` and tell a page about changes that it didn't ask for. Nearly all calls give `gives` a
 * short reason, mostly about use at a lock screen or before sign-in is complete; `changeEmail`,
 * `pin.set`, `pin.clear` and `getContext` have none.
 */
import type {
  AuthFlowStatus,
  DeviceCodeStart,
  DevicePollResult,
  LockReason,
  RenewStatus,
  SessionContext,
  SessionEndReason,
} from '#shared/account/session.ts'

import { afterDelivery, asGiven, call, deliveryOnly, nothing, push } from './define.ts'

/**
 * `lockedUntil` is a point in time, not a duration, so a countdown subtracts the current time from
 * it; null means that no lock-out runs.
 */
export interface UnlockAttempts {
  failures: number
  /** In ms since 1970, while a lock-out runs. */
  lockedUntil: number | null
  triesLeft: number
}

/**
 * Every field is optional, and `startFlow()` without an argument sends an empty object.
 * `deviceStart` takes the same fields except `reauth`.
 */
export interface AuthFlowStart {
  mode?: 'signup' | 'signin'
  practiceId?: string
  flow?: string
  /** Only the last person and practice on this computer are accepted. */
  reauth?: boolean
}

/**
 * The type doesn't tie the fields together, so `method` has to be tested for null even when
 * `available` is true.
 */
interface RenewalOffer {
  available: boolean
  method: 'password' | 'touchid' | null
  due: boolean
}

/**
 * The optional flags may be missing altogether; read a missing one as "not reported".
 */
interface TouchIdAnswer {
  ok: boolean
  renewed?: boolean
  signedOut?: boolean
  offline?: boolean
}

/**
 * `verifyPassword` has no answer for a wrong password, since `ok` can only be true.
 */
export const auth = {
  startFlow: call('AUTH_FLOW_START', (start: AuthFlowStart = {}) => start).gives<AuthFlowStatus>('signing in'),
  resumeFlow: call('AUTH_FLOW_RESUME').gives<AuthFlowStatus>('signing in'),
  getFlowStatus: call('AUTH_FLOW_STATUS').gives<AuthFlowStatus>('signing in'),
  cancelFlow: call('AUTH_FLOW_CANCEL').gives<AuthFlowStatus>('signing in'),
  onCompleted: push('AUTH_FLOW_COMPLETED', afterDelivery<{ requestId: string }>),
  onPreviousSignedOut: push('AUTH_PREVIOUS_SIGNED_OUT', nothing),
  onPracticeRequired: push('AUTH_PRACTICE_REQUIRED', nothing),
  isSignedIn: call('AUTH_IS_SIGNED_IN').gives<boolean>('the first screen shows before the service has answered'),
  getSession: call('AUTH_GET_SESSION').gives<SessionContext | null>('the first question at start: who is signed in'),
  logout: call('AUTH_LOGOUT').gives<void>('every locked screen offers to sign out'),
  switchPractice: call('AUTH_SWITCH_PRACTICE', (practiceId: string) => ({ practiceId })).gives<void>(
    'a practice is chosen before its keys open',
  ),
  repairDeviceKeys: call('AUTH_REPAIR_DEVICE_KEYS').gives<void>('a failed set-up of this computer is tried again'),
  verifyPassword: call('AUTH_VERIFY_PASSWORD', (password: string) => ({ password })).gives<{ ok: true }>(
    'unlocking: right or wrong, nothing else',
  ),
  changeEmail: call('AUTH_CHANGE_EMAIL', (newEmail: string) => ({ newEmail })).gives<{ ok: true }>(),
  upgradeSession: call('AUTH_UPGRADE_SESSION').gives<void>('the session after accepted terms'),
  unbridged: {
    deviceStart: call('AUTH_DEVICE_START', asGiven<Omit<AuthFlowStart, 'reauth'>>).gives<DeviceCodeStart>('signing in'),
    devicePoll: call('AUTH_DEVICE_POLL', asGiven<{ deviceCode: string }>).gives<DevicePollResult>('signing in'),
  },
}

/**
 * `onLocked` passes its listener a reason only if that is a string, and otherwise undefined, so a
 * listener must cope with having none.
 */
export const session = {
  startIdleLock: call('SESSION_START_IDLE_LOCK').gives<{ ok: true }>('locking, also while the keys are shut'),
  /** `keysShut`: the keys were open before the lock, so what the pages hold must not show again. */
  unlock: call('SESSION_UNLOCK').gives<{ keysShut: boolean }>('unlocking'),
  isLocked: call('SESSION_IS_LOCKED').gives<{ locked: boolean; reason: LockReason | null }>(
    'locking, also while the keys are shut',
  ),
  /** The mouse or keyboard was used in Kivo: pressed, or only moved. */
  noteInput: call('SESSION_NOTE_INPUT', (pressed: boolean) => ({ pressed })).gives<void>(
    'it tells nothing but that somebody is there',
  ),
  lockNow: call('SESSION_LOCK_NOW').gives<{ ok: true }>('locking, also while the keys are shut'),
  endReason: call('SESSION_END_REASON').gives<{ reason: SessionEndReason | null }>(
    'the lock screen says why the sign-in ended',
  ),
  renewalAvailable: call('SESSION_RENEWAL_AVAILABLE').gives<RenewalOffer>('the lock screen offers a renewal'),
  renewWithPassword: call('SESSION_RENEW_WITH_PASSWORD', (password: string) => ({ password })).gives<{
    /**
     * A caller has to handle `not_due` besides the usual outcomes, but never `cancelled`, which
     * the type takes out.
     */
    status: Exclude<RenewStatus, 'cancelled'> | 'not_due'
  }>('renewing an ending sign-in'),
  unlockAttempts: call('UNLOCK_ATTEMPTS_STATUS').gives<UnlockAttempts>('the lock screen counts down a lock-out'),
  onLocked: push('session-locked', (reason: LockReason) => [typeof reason === 'string' ? reason : undefined]),
  /** Its second argument is `keysShut`, as above. */
  onUnlocked: push('session-unlocked', afterDelivery<boolean>),
  /** This computer was removed, and all that it held of the practice is gone. */
  onErased: push('session-erased', deliveryOnly),
  unbridged: {
    getContext: call('SESSION_GET_CONTEXT').gives<SessionContext | null>(),
  },
}

/**
 * `has_pin` tells whether to offer the PIN; `verify` can answer only with `ok: true`, as
 * `verifyPassword` does.
 */
export const pin = {
  has: call('PIN_HAS').gives<{ has_pin: boolean }>('the lock screen offers the PIN'),
  set: call('PIN_SET', (pin: string) => ({ pin })).gives<{ ok: true }>(),
  verify: call('PIN_VERIFY', (pin: string) => ({ pin })).gives<{ ok: true }>('unlocking: right or wrong, nothing else'),
  clear: call('PIN_CLEAR').gives<{ ok: true }>(),
}

export const biometric = {
  canPrompt: call('BIOMETRIC_CAN_PROMPT').gives<{ available: boolean }>('the lock screen offers Touch ID'),
  prompt: call('BIOMETRIC_PROMPT', (reason: string) => ({ reason })).gives<TouchIdAnswer>('unlocking'),
}
