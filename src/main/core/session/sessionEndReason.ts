/*
 * Sorts the service's error codes into those that end the session and those that also remove this
 * computer, and remembers the outcome for the sign-in screen. The predicates are pure. The record
 * is module state that lasts until `clear` or a restart, and `revoked` stays set through later
 * calls of `record`.
 */
import type { RevokeReason } from '#main/core/lateBound.ts'
import type { SessionEndReason } from '#shared/account/session.ts'
import { oneOf, recordOf } from '#shared/values/read.ts'

const ENDING_CODES = ['AUTH_EXPIRED', 'SESSION_REVOKED', 'SESSION_ROLE_CHANGED', 'SESSION_SIGNED_OUT'] as const

// The account or its sign-ins changed, but the computer itself was not removed.
const SESSION_ONLY_REASONS = ['mfa_reset_recovery_code', 'mfa_reset_by_admin', 'session_revoked', 'record_replaced']

const REMOVAL_REASONS = ['recovered_with_code', 'account_deleted', 'member_offboarded', 'device_revoked'] as const

export function endsSession(code: unknown): boolean {
  return oneOf(ENDING_CODES, code) !== null
}

export function endsSessionOnly(code: unknown, details: unknown): boolean {
  if (code === 'SESSION_SIGNED_OUT') return true
  return code === 'SESSION_REVOKED' && oneOf(SESSION_ONLY_REASONS, recordOf(details).reason) !== null
}

export function endsByRemoval(code: unknown, details: unknown): boolean {
  // A revocation with an unknown or missing reason counts as a removal.
  return code === 'SESSION_REVOKED' && !endsSessionOnly(code, details)
}

export function removalReason(details: unknown): RevokeReason {
  // Reasons outside the list are reported as 'session_revoked'.
  return oneOf(REMOVAL_REASONS, recordOf(details).reason) ?? 'session_revoked'
}

const NONE = { reason: null as SessionEndReason | null, revoked: false, erased: false }
let state = NONE

/** Why the last session ended, for the screen that asks to sign in again. */
export const sessionEndReason = {
  record: (code: unknown, details: unknown) => {
    const recovered = code === 'SESSION_REVOKED' && recordOf(details).reason === 'recovered_with_code'
    const signedOut = endsSessionOnly(code, details) ? 'signed_out' : null
    // An expired session gives null, and so does a removal such as 'device_revoked', which shows
    // in `revoked` alone.
    const reason = recovered ? 'recovered_with_code' : code === 'SESSION_ROLE_CHANGED' ? 'role_changed' : signedOut
    state = { ...state, reason, revoked: state.revoked || endsByRemoval(code, details) }
  },
  // Erasure outranks the recorded reason, except a recovery, which keeps its own message.
  get: (): SessionEndReason | null =>
    state.erased && state.reason !== 'recovered_with_code' ? 'device_erased' : state.reason,
  markErased: (why: string) => {
    // Keeps the earlier reason, though `get` then answers 'device_erased' for it.
    state = { reason: why === 'recovered_with_code' ? why : state.reason, revoked: true, erased: true }
  },
  /** The last session was removed, not just expired. */
  revoked: () => state.revoked,
  clear: () => {
    state = NONE
  },
}
