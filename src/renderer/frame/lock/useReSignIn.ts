/*
 * Runs a new sign-in through the browser and tracks it as a small step machine. `start` begins the
 * flow, then polling and the completion event both ask for its status, and `applyFlow` turns the
 * answer into a step, an error or a call to `onSignedIn`. Polling and the event listener are
 * active just while the step is `pending`.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { AuthFlowStatus } from '#shared/account/session.ts'
import { usePolling } from '#ui/usePolling.ts'

import { LOCK_COPY } from './lockCopy.ts'

const FLOW_POLL_MS = 2000

export type SignInOutcome = 'idle' | 'pending' | 'signed_in' | 'different_account' | 'failed'

/** What became of a sign-in that only the last person on this computer may finish. */
export function lockSignInOutcome({ status, error }: AuthFlowStatus): SignInOutcome {
  if (status === 'pending') return 'pending'
  if (status === 'authorized') return 'signed_in'
  if (status === 'error') return error === 'different_account' ? 'different_account' : 'failed'
  // Choosing a practice can't be done from the lock screen, so it counts as failed. What remains,
  // such as `aborted`, returns to idle without an error.
  return status === 'practice_selection_required' ? 'failed' : 'idle'
}

/** Signs the same person in again by the browser. */
export function useReSignIn(onSignedIn: () => void) {
  const [step, setStep] = useState<'idle' | 'starting' | 'pending' | 'different_account'>('idle')
  const [error, setError] = useState<string | null>(null)
  const { auth } = window.kivo

  function applyFlow(status: AuthFlowStatus) {
    const outcome = lockSignInOutcome(status)
    // `signed_in` and `failed` aren't steps of their own: both go back to idle, which also stops
    // the polling.
    setStep(outcome === 'pending' || outcome === 'different_account' ? outcome : 'idle')
    if (outcome === 'failed') setError(LOCK_COPY.reSignInFailed)
    if (outcome === 'signed_in') onSignedIn()
  }

  // A failed status check is ignored, as the next poll asks again.
  const look = () => auth.getFlowStatus().then(applyFlow, () => {})
  usePolling(look, FLOW_POLL_MS, step === 'pending')
  const lookNow = useEffectEvent(look)
  useEffect(() => {
    if (step === 'pending') return window.kivo.auth.onCompleted(() => void lookNow())
  }, [step])

  function start() {
    setError(null)
    setStep('starting')
    auth.startFlow({ reauth: true }).then(applyFlow, () => {
      setStep('idle')
      setError(LOCK_COPY.reSignInNotStarted)
    })
  }

  return {
    step,
    error,
    clearError: () => setError(null),
    start,
    openAgain: () => void auth.resumeFlow().then(applyFlow, () => {}),
    cancel: () => {
      // The screen returns to idle without waiting for the cancellation, and a failure of it isn't
      // shown.
      void auth.cancelFlow().catch(() => {})
      setStep('idle')
    },
    back: () => setStep('idle'),
  }
}

export type ReSignIn = ReturnType<typeof useReSignIn>
