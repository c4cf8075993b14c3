import { useState } from 'react'

import { waitForTexts } from './unsentTexts.ts'

export type SignOutStep = { is: 'idle' } | { is: 'busy' } | { is: 'failed' } | { is: 'asking'; unsentTexts: number }

/** Runs one sign-out at a time, asks before one that would delete texts, and remembers one that failed. */
export function useSignOut(handleLogout: () => Promise<void>) {
  const [step, setStep] = useState<SignOutStep>({ is: 'idle' })

  async function signOut({ anyway = false } = {}) {
    if (step.is === 'busy') return
    setStep({ is: 'busy' })
    const unsentTexts = anyway ? 0 : await waitForTexts()
    if (unsentTexts > 0) return setStep({ is: 'asking', unsentTexts })
    handleLogout().then(
      () => setStep({ is: 'idle' }),
      () => setStep({ is: 'failed' }),
    )
  }

  return {
    step,
    signOut: () => void signOut(),
    signOutAnyway: () => void signOut({ anyway: true }),
    dismiss: () => setStep({ is: 'idle' }),
  }
}
