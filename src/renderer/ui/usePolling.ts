import { useEffect, useEffectEvent } from 'react'

/** Runs the work again and again, each time that long after the last run has ended; never two at once. */
export function usePolling(work: () => void | Promise<void>, everyMs: number, on = true): void {
  const run = useEffectEvent(work)
  useEffect(() => {
    if (!on) return
    let timer = 0
    let stopped = false
    const next = () => {
      if (!stopped) timer = window.setTimeout(() => void round(), everyMs)
    }
    const round = async () => {
      try {
        await run()
      } catch {
        // The next round retries; reporting the failure is up to the work itself.
      }
      next()
    }
    next()
    return () => {
      stopped = true
      window.clearTimeout(timer)
    }
  }, [everyMs, on])
}
