/*
 * Offers the ways on once the session is gone: Touch ID if a renewal is on offer, a new sign-in in
 * the browser, or signing out. It combines two sources of state, `lock` for Touch ID and lock-outs
 * and `signIn` for the browser flow, and keeps them from running at once by disabling one's button
 * while the other is under way. Both report errors through the same alert.
 */
import { ActionButton } from '#ui/ActionButton.tsx'

import './signedOutView.css'
import { FingerprintIcon, LockIcon, LogInIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { LockAlert } from './LockAlert.tsx'
import { signedOutCopy } from './lockCopy.ts'
import type { Lock } from './useLock.ts'
import type { ReSignIn } from './useReSignIn.ts'

export interface SignedOutViewProps {
  lock: Lock
  signIn: ReSignIn
  userEmail: string
  onSignOut: () => void
}

/** The sign-in has run out: it is renewed here, or made anew in the browser. */
export function SignedOutView({ lock, signIn, userEmail, onSignOut }: SignedOutViewProps) {
  const { ways, busy, lockout, endReason } = lock
  const { title, text } = signedOutCopy(endReason, ways.renewOffered)
  // Covers `starting` and `pending`. `LockScreen` shows another view for `different_account`, so
  // that step doesn't get here.
  const underWay = signIn.step !== 'idle'
  // The alert prefers `lock.error`, and `touchId` and `start` clear just their own error. Without
  // clearing both, an old Touch ID error would hide a new one from the browser sign-in.
  const startOver = (start: () => void) => () => {
    lock.clearError()
    signIn.clearError()
    start()
  }
  return (
    <>
      <LockIcon size={32} className="kivo-signed-out-view__icon" />
      <h1 className="kivo-signed-out-view__title">{title}</h1>
      <p>{text}</p>
      {userEmail && <p>{userEmail}</p>}
      <LockAlert lockout={lockout} error={lock.error ?? signIn.error} />
      {ways.renewOffered && (
        <ActionButton
          look="filled"
          large
          className="kivo-signed-out-view__button"
          disabled={lockout.lockedUntil !== null || underWay}
          aria-busy={busy === 'touchId'}
          onClick={startOver(lock.touchId)}
        >
          <FingerprintIcon size={18} />
          Unlock with Touch ID
        </ActionButton>
      )}
      <ActionButton
        look={ways.renewOffered ? 'tinted' : 'filled'}
        large
        className="kivo-signed-out-view__button"
        busy={underWay}
        disabled={busy === 'touchId'}
        onClick={startOver(signIn.start)}
      >
        {!ways.renewOffered && !underWay && <LogInIcon size={18} />}
        {underWay ? 'Finish signing in in your browser…' : 'Sign in again'}
      </ActionButton>
      {signIn.step === 'pending' && (
        <p className="kivo-signed-out-view__links">
          <LinkButton onClick={signIn.openAgain}>Open browser again</LinkButton>
          <LinkButton onClick={signIn.cancel}>Cancel</LinkButton>
        </p>
      )}
      <LinkButton onClick={onSignOut}>Sign out</LinkButton>
    </>
  )
}
