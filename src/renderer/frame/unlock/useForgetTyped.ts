import { useEffect, useEffectEvent } from 'react'

import { MINUTE_MS } from '#shared/time/day.ts'

/**
 * A password or a recovery code doesn't stay in its field, where the next person could read or use it. `forget` runs a minute
 * after the last key, and not while the code is being checked.
 */
export function useForgetTyped(typed: string, forget: () => void, isBusy = false): void {
  const run = useEffectEvent(forget)
  useEffect(() => {
    if (!typed || isBusy) return
    const timer = window.setTimeout(() => run(), MINUTE_MS)
    return () => window.clearTimeout(timer)
  }, [typed, isBusy])
}
