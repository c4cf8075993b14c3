import { useState } from 'react'

export type SignOutStep = 'idle' | 'busy' | 'failed'

/** Runs one sign-out at a time, and remembers one that failed. */
export function useSignOut(handleLogout: () => Promise<void>) {
  const [step, setStep] = useState<SignOutStep>('idle')
  function signOut() {
    if (step === 'busy') return
    setStep('busy')
    handleLogout().then(
      () => setStep('idle'),
      () => setStep('failed'),
    )
  }
  return { step, signOut, dismiss: () => setStep('idle') }
}
