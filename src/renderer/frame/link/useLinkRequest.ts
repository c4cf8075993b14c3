/*
 * Sends a link request as soon as the using component mounts, reports it through `onSent`, then
 * polls while the state is `waiting`. `afterPoll` merges an answer into the held request or ends
 * the wait, and leaving `waiting` stops the polling. An approval also calls `onLinked`. `send`
 * starts over with a new request after one has ended or failed.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { OwnLinkProgress, OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import { errText } from '#ui/errText.ts'
import { usePolling } from '#ui/usePolling.ts'

import { LINK_APPROVAL_COPY as COPY } from './linkCopy.ts'

const POLL_MS = 4000

export type LinkRequestState =
  | { step: 'sending' | 'approved' | 'removed' }
  | { step: 'waiting'; request: OwnLinkRequest }
  /** Turned down, expired, or never sent. */
  | { step: 'ended' | 'failed'; text: string }

/** The request's next state after a poll. */
function afterPoll(request: OwnLinkRequest, { status, request: news }: OwnLinkProgress): LinkRequestState {
  if (status === 'consumed') return { step: 'approved' }
  // Must come before the general `denied` case below, which would show this as an ordinary
  // refusal.
  if (status === 'denied' && news.deny_reason === 'withdrawn_by_recovery') return { step: 'removed' }
  if (status === 'denied' || status === 'expired') return { step: 'ended', text: COPY[status] }
  // An empty or unchanged code keeps the held request's fields; a different one brings in the
  // whole new answer.
  const hasNewCode = news.verification_code && news.verification_code !== request.verification_code
  return {
    step: 'waiting',
    request: {
      ...request,
      ...(hasNewCode ? news : {}),
      // The names of those who can approve are only sure in the first answer.
      approver_devices: request.approver_devices,
      waiting_for: Array.isArray(news.waiting_for) ? news.waiting_for : request.waiting_for,
    },
  }
}

/**
 * A rejection becomes the `failed` state, so callers need no catch of their own.
 */
const requestLink = (): Promise<LinkRequestState> =>
  window.kivo.deviceLinks.requestOwn().then(
    (request) => ({ step: 'waiting', request }),
    (error: unknown) => ({ step: 'failed', text: errText(error, COPY.failed) }),
  )

/** This computer's link request: sent, shown with its code, and polled until someone has decided. */
export function useLinkRequest(onSent: (request: OwnLinkRequest) => void, onLinked: () => void) {
  const [state, setState] = useState<LinkRequestState>({ step: 'sending' })
  const request = state.step === 'waiting' ? state.request : null

  function take(answer: LinkRequestState) {
    setState(answer)
    // Polls set the state directly, so `onSent` runs once for a sent request and not again when
    // its code changes.
    if (answer.step === 'waiting') onSent(answer.request)
  }

  const takeFirst = useEffectEvent(take)
  useEffect(() => void requestLink().then((answer) => takeFirst(answer)), [])

  function send() {
    setState({ step: 'sending' })
    void requestLink().then(take)
  }

  // Reads the latest callback, so a new `onLinked` function from a re-render doesn't run the
  // effect again.
  const linked = useEffectEvent(onLinked)
  useEffect(() => {
    if (state.step === 'approved') linked()
  }, [state.step])

  usePolling(
    async () => {
      if (!request) return
      const next = afterPoll(request, await window.kivo.deviceLinks.pollOwn(request.request_id))
      setState(next)
    },
    POLL_MS,
    request !== null,
  )

  return { state, request, send }
}
