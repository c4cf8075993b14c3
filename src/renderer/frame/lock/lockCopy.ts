/*
 * Holds the lock screen's texts and picks the title and explanation for the signed-out view.
 * `signedOutCopy` goes from a known end reason to the general texts, which depend on whether a
 * renewal by Touch ID is on offer.
 */
import { REMOVED_BY_RECOVERY_COPY } from '#renderer/frame/link/linkCopy.ts'
import type { SessionEndReason } from '#shared/account/session.ts'

export const ROLE_CHANGED_LOCK_TEXT = 'Your role in the practice changed. Unlock to continue.'
const SIGNED_OUT_LOCK_TEXT =
  'Your sign-in was reset, so this computer was signed out. Sign in again. Your data is still here.'

const DEVICE_ERASED_COPY = {
  title: 'This computer was removed',
  text: 'This computer was removed from your practice. Its Kivo data has been erased.',
}

/**
 * `LockedView` looks up `pin` and `password` by its `way`, so these two keys must keep the names
 * of the views.
 */
export const LOCK_COPY = {
  locked: 'Kivo is locked',
  pin: 'Enter your PIN to unlock.',
  password: 'Enter your password to unlock.',
  opening: 'Unlocking...',
  renewalUnreachable: 'Kivo couldn’t be reached to renew your sign-in. Check your connection and try again.',
  checkUnavailable: "Kivo can't check your password on this build. Sign out and back in, or contact support.",
  reSignInFailed: 'Signing in didn’t finish. Try again.',
  reSignInNotStarted: 'Kivo couldn’t start signing in. Check your connection and try again.',
  otherAccount: 'That’s a different account or practice',
} as const

/** Why the sign-in is gone, and what leads on. */
export function signedOutCopy(reason: SessionEndReason | null, renewOffered: boolean): { title: string; text: string } {
  const title = 'You’ve been signed out'
  if (reason === 'device_erased') return DEVICE_ERASED_COPY
  if (reason === 'recovered_with_code') return REMOVED_BY_RECOVERY_COPY
  if (reason === 'signed_out') return { title, text: SIGNED_OUT_LOCK_TEXT }
  // Needs the renewal, because the text asks the person to unlock. Without one, a changed role
  // falls through to the general title and the advice to sign in again.
  if (reason === 'role_changed' && renewOffered) return { title: LOCK_COPY.locked, text: ROLE_CHANGED_LOCK_TEXT }
  // Also reached with a null reason, as before the end reason has been fetched or when fetching it
  // failed.
  const text = renewOffered
    ? 'Your 12-hour sign-in ran out. Use Touch ID to keep going, or sign in again.'
    : 'Kivo was away long enough that your sign-in ran out. Sign in again to pick up where you left off.'
  return { title, text }
}
