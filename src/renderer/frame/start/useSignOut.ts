import { useState } from 'react'

import { isRingingHere, isRunning } from '#shared/calls/calls.ts'
import { andList } from '#shared/values/words.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'

import { unsavedWork } from './unsavedWork.ts'

export type SignOutStep =
  | { is: 'idle' }
  | { is: 'busy' }
  | { is: 'failed' }
  /** What signing out would do: "ends your call and deletes 1 text that hasn’t gone out". */
  | { is: 'asking'; does: string }

async function whatItDoes(): Promise<string> {
  const [losing, call] = await Promise.all([unsavedWork(), window.kivo.callManager.getState().catch(() => null)])
  const endsCall = isRunning(call) && !isRingingHere(call)
  return andList([endsCall ? 'ends your call' : '', losing && `deletes ${losing}`].filter(Boolean))
}

/** Runs one sign-out at a time, asks before one that would end a call or delete someone's work, and remembers one that failed. */
export function useSignOut(handleLogout: () => Promise<void>) {
  const [step, setStep] = useState<SignOutStep>({ is: 'idle' })

  async function signOut({ anyway = false } = {}) {
    if (step.is === 'busy') return
    setStep({ is: 'busy' })
    // Leaving saves most of what is still open.
    await beforeLeaving()
    const does = anyway ? '' : await whatItDoes()
    if (does) return setStep({ is: 'asking', does })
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
