import './signOutNotice.css'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import type { SignOutStep } from './useSignOut.ts'

/** Above everything, since people also sign out from the lock screen. */
export function SignOutNotice({ step, onDismiss }: { step: SignOutStep; onDismiss: () => void }) {
  if (step === 'idle') return null
  return (
    <div className="kivo-sign-out-notice" role={step === 'failed' ? 'alert' : 'status'}>
      {step === 'busy' ? (
        <>
          <KivoLoader size={16} decorative />
          Signing out…
        </>
      ) : (
        <>
          Kivo couldn’t sign you out on this computer. Try again.
          <LinkButton onClick={onDismiss}>Close</LinkButton>
        </>
      )}
    </div>
  )
}
