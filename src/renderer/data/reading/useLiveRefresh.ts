import { useEffect, useEffectEvent } from 'react'

import { onPageEvent, type PageEvents } from '#renderer/data/kept/pageEvents.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

/** How often live data is reloaded in case an event was missed. */
const FALLBACK_POLL_MS = 60_000
const RETRY_MS = 15_000

export interface LiveOptions {
  /** The signal events that change this data. Whatever was missed is made up for when the connection is back. */
  signals?: readonly SignalEnvelopeEvent['type'][] | ((event: SignalEnvelopeEvent) => boolean)
  pageEvents?: readonly (keyof PageEvents)[]
  /** Any other source, such as a push of the feature's own. Subscribed once, so it must not depend on props. */
  subscribe?: (changed: () => void) => () => void
  /** Reload when the window gains focus, becomes visible, is unlocked or is back online. On by default. */
  focus?: boolean
  pollMs?: number | false
  /** For reads that take long: after each, the next waits four times as long as it took. */
  rests?: boolean
}

function onReturn(listener: () => void): () => void {
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('focus', listener, { signal })
  window.addEventListener('online', listener, { signal })
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && listener(), { signal })
  const stop = window.kivo.session.onUnlocked(listener)
  return () => {
    listening.abort()
    stop()
  }
}

/** Calls `reload` whenever the data may have changed: one run at a time, and at most one more queued behind it. */
export function useLiveRefresh(reload: () => unknown, options: LiveOptions, enabled = true): void {
  const { signals, pageEvents = [], subscribe, focus = true, pollMs = FALLBACK_POLL_MS, rests = false } = options
  const runReload = useEffectEvent(reload)
  const concerns = useEffectEvent(
    (event: SignalEnvelopeEvent) =>
      event.type === 'opened' || (typeof signals === 'function' ? signals(event) : signals?.includes(event.type)),
  )
  const subscribeAll = useEffectEvent((changed: () => void) => [
    window.kivo.signal.onEnvelope((event) => concerns(event) && changed()),
    ...pageEvents.map((name) => onPageEvent(name, changed)),
    subscribe?.(changed),
  ])

  useEffect(() => {
    if (!enabled) return
    let stopped = false
    const run = oneMoreRun(async () => {
      const began = performance.now()
      if (!stopped) await runReload()
      if (rests && !stopped) await new Promise((later) => setTimeout(later, 4 * (performance.now() - began)))
    })
    const changed = () => void run().catch(reportError)
    const removers = [...subscribeAll(changed), focus ? onReturn(changed) : undefined]
    const timer = pollMs === false ? undefined : window.setInterval(changed, pollMs)
    return () => {
      stopped = true
      window.clearInterval(timer)
      for (const remove of removers) remove?.()
    }
  }, [enabled, focus, pollMs, rests])
}

/** For what the sidebar shows from the start: nobody presses "Try again" for an entry or a count that isn't there. */
export const useRetry = (reload: () => unknown, failed: boolean): void =>
  useLiveRefresh(reload, { pollMs: RETRY_MS }, failed)
