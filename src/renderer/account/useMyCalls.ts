import { useEffect, useSyncExternalStore } from 'react'

import type { MyCalls } from '#shared/lines.ts'
import { usePolling } from '#ui/usePolling.ts'

import { myCallsStore } from './myCallsStore.ts'

const POLL_MS = 5 * 60_000
const AFTER_PAUSE_MS = 1_000
/** A timer takes no longer delay; its record is looked at again then. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

const stayAway = () => () => {}
const refresh = () => void myCallsStore.refresh()

/** The person's own call settings; watched, they follow what other devices change. */
export function useMyCalls({ watch = false, active = true } = {}): MyCalls | null {
  const calls = useSyncExternalStore(active ? myCallsStore.subscribe : stayAway, myCallsStore.get)
  const watching = watch && active
  const pauseEnds = Date.parse(calls?.paused_until ?? '')

  useEffect(() => {
    if (active) refresh()
  }, [active])

  useEffect(() => {
    if (!watching) return
    window.addEventListener('focus', refresh)
    const stop = window.kivo.signal.onEnvelope(({ type }) => type === 'my-calls' && refresh())
    return () => {
      window.removeEventListener('focus', refresh)
      stop()
    }
  }, [watching])
  usePolling(refresh, POLL_MS, watching)

  useEffect(() => {
    if (!watching || Number.isNaN(pauseEnds)) return
    const wait = Math.max(pauseEnds - Date.now(), 0) + AFTER_PAUSE_MS
    const timer = window.setTimeout(refresh, Math.min(wait, LONGEST_TIMER_MS))
    return () => window.clearTimeout(timer)
  }, [watching, pauseEnds])

  return calls
}
