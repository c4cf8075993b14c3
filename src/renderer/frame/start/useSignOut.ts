import { useState } from 'react'

export type SignOutStep = { is: 'idle' } | { is: 'busy' } | { is: 'failed' } | { is: 'asking'; unsentTexts: number }

/** How often, and how many times, it looks whether the last texts have gone out. */
const LOOK_EVERY_MS = 300
const LOOKS = 10

/** Signing out deletes the texts that still wait to go out. Most do within a moment. */
async function waitForTexts(): Promise<number> {
  for (let looks = 1; ; looks += 1) {
    const unsent = await window.kivo.messages.countUnsent().catch(() => 0)
    if (unsent === 0 || looks === LOOKS) return unsent
    await new Promise((done) => setTimeout(done, LOOK_EVERY_MS))
  }
}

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
