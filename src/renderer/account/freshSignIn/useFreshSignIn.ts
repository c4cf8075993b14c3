/*
 * Runs one browser sign-in at a time and turns its outcome into a promise of true or false. News
 * of the flow comes from the reply to `startFlow`, from polling and from the completion event, and
 * it all passes through `apply` to `settle`. The attempt in `waiting` ties them together: it is
 * set while a promise is unanswered, and `phase` is what the screen shows meanwhile.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { refusalCodeIn } from '#renderer/data/reading/failure.ts'
import { lockSignInOutcome } from '#renderer/frame/lock/useReSignIn.ts'
import type { AuthFlowStatus } from '#shared/account/session.ts'
import { usePolling } from '#ui/usePolling.ts'

const POLL_MS = 1500

export type FreshSignInPhase = 'idle' | 'signing_in' | 'different_account' | 'failed'

interface Attempt {
  resolve: (signedIn: boolean) => void
  /** Until then, the flow's status is that of an earlier sign-in. */
  started: boolean
}

export const needsFreshSignIn = (result: unknown): boolean => refusalCodeIn(result) === 'FRESH_SIGN_IN_REQUIRED'

export function freshFailText(phase: FreshSignInPhase): string | null {
  if (phase === 'failed') return 'Signing in didn’t finish. Try again.'
  return phase === 'different_account' ? 'That was a different account. Sign in as yourself to go on.' : null
}

// A flow that can't be cancelled times out by itself.
const cancelFlow = () => void window.kivo.auth.cancelFlow().catch(() => {})

/** Signs the same person in again in the browser, for operations that need a recent sign-in. */
export function useFreshSignIn() {
  const [phase, setPhase] = useState<FreshSignInPhase>('idle')
  const waiting = useRef<Attempt>(null)

  function settle(attempt: Attempt, next: FreshSignInPhase, signedIn = false) {
    // Several sources can report the same end. The first one clears `waiting`, so later ones, or
    // news of an older attempt, change nothing.
    if (waiting.current !== attempt) return
    waiting.current = null
    setPhase(next)
    attempt.resolve(signedIn)
  }

  function apply(attempt: Attempt, status: AuthFlowStatus) {
    const outcome = lockSignInOutcome(status)
    if (outcome === 'signed_in') settle(attempt, 'idle', true)
    else if (outcome === 'different_account') settle(attempt, outcome)
    // A flow that timed out in the browser reads as idle.
    else if (outcome === 'failed' || (outcome === 'idle' && attempt.started)) settle(attempt, 'failed')
  }

  async function poll() {
    const attempt = waiting.current
    if (!attempt?.started) return
    // A failed status read counts as no news, and the next poll tries again.
    const status = await window.kivo.auth.getFlowStatus().catch(() => null)
    if (status) apply(attempt, status)
  }

  function signIn(): Promise<boolean> {
    // A second call during a sign-in gets false at once and leaves the first one running.
    if (waiting.current) return Promise.resolve(false)
    setPhase('signing_in')
    return new Promise((resolve) => {
      const attempt = { resolve, started: false }
      waiting.current = attempt
      window.kivo.auth.startFlow({ reauth: true }).then(
        (status) => {
          // Cancelled while it was starting.
          if (!waiting.current) return cancelFlow()
          // Applied before `started` is set, so an idle status in this first reply isn't taken for
          // a flow that timed out.
          apply(attempt, status)
          attempt.started = true
        },
        () => settle(attempt, 'failed'),
      )
    })
  }

  function cancel() {
    // Also clears a failure text when no attempt is waiting.
    setPhase('idle')
    if (!waiting.current) return
    cancelFlow()
    settle(waiting.current, 'idle')
  }

  const signingIn = phase === 'signing_in'
  const pollNow = useEffectEvent(poll)
  // An effect event keeps `cancel` out of the dependencies below. Listed there, it would be new on
  // each render, and the cleanup would cancel a running sign-in.
  const cancelNow = useEffectEvent(cancel)
  usePolling(poll, POLL_MS, signingIn)
  useEffect(() => (signingIn ? window.kivo.auth.onCompleted(() => void pollNow()) : undefined), [signingIn])
  useEffect(() => () => cancelNow(), [])

  return { phase, signIn, cancel, reset: () => setPhase('idle') }
}
