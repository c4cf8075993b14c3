import { useEffect, useState } from 'react'

import { MINUTE_MS, startOfDay } from '#shared/day.ts'

function startOf(unit: 'minute' | 'day'): number {
  const now = Date.now()
  return unit === 'day' ? startOfDay(now) : now - (now % MINUTE_MS)
}

/** The start of the current minute or day; follows the clock, also after the computer has slept. */
export function useNow(unit: 'minute' | 'day' = 'minute'): Date {
  const [now, setNow] = useState(() => startOf(unit))
  useEffect(() => {
    let timer = 0
    const look = () => {
      window.clearTimeout(timer)
      setNow(startOf(unit))
      timer = window.setTimeout(look, MINUTE_MS - (Date.now() % MINUTE_MS))
    }
    look()
    document.addEventListener('visibilitychange', look)
    window.addEventListener('focus', look)
    return () => {
      window.clearTimeout(timer)
      document.removeEventListener('visibilitychange', look)
      window.removeEventListener('focus', look)
    }
  }, [unit])
  return new Date(now)
}
