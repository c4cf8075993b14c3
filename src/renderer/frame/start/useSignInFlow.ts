import { useEffect, useEffectEvent, useState } from 'react'

import type { AuthFlowStatus } from '#shared/account/session.ts'
import { usePolling } from '#ui/usePolling.ts'
import { useToast } from '#ui/useToast.ts'

const POLL_INTERVAL_MS = 2000

export type SignInAction = 'signup' | 'signin'

export interface SignInFlowOptions {
  /**
   * The id of a flow that was already handled. The main process keeps reporting it, which would start check after
   * check.
   */
  handledFlow: string | null
  onSuccess: (flowId: string) => void
}

/** The sign-in that the person finishes in the browser. */
export function useSignInFlow({ handledFlow, onSuccess }: SignInFlowOptions) {
  const [flow, setFlow] = useState<AuthFlowStatus>({ status: 'idle', windowOpen: false, canResume: false })
  /** Whose start is under way, and whose flow is pending. */
  const [starting, setStarting] = useState<SignInAction | null>(null)
  const [pending, setPending] = useState<SignInAction | null>(null)
  const [finished, setFinished] = useState<string | null>(null)
  const toast = useToast()
  const { auth } = window.kivo

  async function take(status: AuthFlowStatus) {
    setFlow(status)
    const { requestId = '' } = status
    // Only the registration of this computer is missing, and the start-up check repeats it.
    const isSignedIn = status.status === 'authorized' || status.error === 'device_key_registration_failed'
    if (!isSignedIn || requestId === handledFlow) return
    // If the session can't be checked, the start-up check says why.
    if (await auth.getSession().catch(() => true)) setFinished(requestId)
  }

  // Several polls may report the same result, some of them after this page has unmounted.
  const succeed = useEffectEvent(onSuccess)
  useEffect(() => {
    if (finished !== null) succeed(finished)
  }, [finished])

  const loadStatus = () => auth.getFlowStatus().then(take)
  const look = () => void loadStatus().catch(() => {})
  usePolling(loadStatus, POLL_INTERVAL_MS)
  const lookNow = useEffectEvent(look)
  useEffect(() => {
    lookNow()
    return window.kivo.auth.onCompleted(() => {
      void window.kivo.settings.getSnapshot().catch(() => {})
      lookNow()
    })
  }, [])

  async function start(action: SignInAction) {
    setStarting(action)
    setPending(action)
    const started = await auth.startFlow({ mode: action }).catch(() => null)
    if (started) setFlow(started)
    // The browser may not have opened.
    if (!started || started.status === 'error') {
      toast.error('Failed to start authentication')
      setPending(null)
    }
    setStarting(null)
  }

  const follow = (asked: Promise<AuthFlowStatus>) => void asked.then(setFlow, () => {})

  return {
    waitsFor: flow.status === 'pending' ? (pending ?? 'signin') : null,
    starting,
    start: (action: SignInAction) => void start(action),
    look,
    openAgain: () => follow(auth.resumeFlow()),
    cancel: () => follow(auth.cancelFlow()),
  }
}
