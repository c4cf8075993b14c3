import { useState } from 'react'

import { beforeLeaving } from '#ui/beforeLeaving.ts'

import { unsavedWork } from './unsavedWork.ts'

export type SignOutStep = { is: 'idle' } | { is: 'busy' } | { is: 'failed' } | { is: 'asking'; losing: string }

/** Runs one sign-out at a time, asks before one that would delete someone's work, and remembers one that failed. */
export function useSignOut(handleLogout: () => Promise<void>) {
  const [step, setStep] = useState<SignOutStep>({ is: 'idle' })

  async function signOut({ anyway = false } = {}) {
    if (step.is === 'busy') return
    setStep({ is: 'busy' })
    // Leaving saves most of what is still open.
    await beforeLeaving()
    const losing = anyway ? '' : await unsavedWork()
    if (losing) return setStep({ is: 'asking', losing })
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
