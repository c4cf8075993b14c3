/*
 * Shows how far a sign-out has come: nothing while idle, a status while busy, an alert after a
 * failure, and otherwise a question. The steps come from the caller, and the links only report
 * back.
 */
import './signOutNotice.css'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import type { SignOutStep } from './useSignOut.ts'

export interface SignOutNoticeProps {
  step: SignOutStep
  onDismiss: () => void
  onSignOutAnyway: () => void
}

/** Above everything, since people also sign out from the lock screen. */
export function SignOutNotice({ step, onDismiss, onSignOutAnyway }: SignOutNoticeProps) {
  if (step.is === 'idle') return null
  if (step.is === 'busy') {
    return (
      <div className="kivo-sign-out-notice" role="status">
        <KivoLoader size={16} decorative />
        Signing out…
      </div>
    )
  }
  if (step.is === 'failed') {
    return (
      <div className="kivo-sign-out-notice" role="alert">
        Kivo couldn’t sign you out on this computer. Try again.
        <LinkButton onClick={onDismiss}>Close</LinkButton>
      </div>
    )
  }
  // The step left over carries does, the words that complete the sentence about what signing out
  // brings. Focus starts on staying signed in, so pressing Enter at once doesn't sign out.
  return (
    <div className="kivo-sign-out-notice" role="alert">
      Signing out {step.does}.
      <LinkButton autoFocus onClick={onDismiss}>
        Stay signed in
      </LinkButton>
      <LinkButton tone="urgent" onClick={onSignOutAnyway}>
        Sign out
      </LinkButton>
    </div>
  )
}
