import './signOutNotice.css'
import { plural } from '#shared/words.ts'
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
  const verb = step.unsentTexts === 1 ? 'hasn’t' : 'haven’t'
  return (
    <div className="kivo-sign-out-notice" role="alert">
      {plural(step.unsentTexts, 'text')} {verb} gone out yet. Signing out deletes{' '}
      {step.unsentTexts === 1 ? 'it' : 'them'}.
      <LinkButton autoFocus onClick={onDismiss}>
        Stay signed in
      </LinkButton>
      <LinkButton tone="urgent" onClick={onSignOutAnyway}>
        Sign out
      </LinkButton>
    </div>
  )
}
