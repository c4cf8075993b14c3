import { useEffect } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import type { MyCalls } from '#shared/lines/lines.ts'

import { myCallsStore } from './myCallsStore.ts'

const POLL_MS = 5 * 60_000
const AFTER_PAUSE_MS = 1_000
/** The longest delay that a timer accepts; the record is checked again then. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

const refresh = () => void myCallsStore.refresh()

/** The person's own call settings; watched, they follow what other devices change. */
export function useMyCalls({ watch = false, active = true } = {}): MyCalls | null {
  const calls = useStore(myCallsStore)
  const watching = watch && active
  const pauseEnds = Date.parse(calls?.paused_until ?? '')

  useEffect(() => {
    if (active) refresh()
  }, [active])

  useLiveRefresh(myCallsStore.refresh, { signals: ['my-calls'], pollMs: POLL_MS }, watching)

  useEffect(() => {
    if (!watching || Number.isNaN(pauseEnds)) return
    const wait = Math.max(pauseEnds - Date.now(), 0) + AFTER_PAUSE_MS
    const timer = window.setTimeout(refresh, Math.min(wait, LONGEST_TIMER_MS))
    return () => window.clearTimeout(timer)
  }, [watching, pauseEnds])

  return calls
}
