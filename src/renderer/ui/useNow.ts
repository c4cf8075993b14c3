import { useEffect, useState } from 'react'

import { MINUTE_MS, startOfDay } from '#shared/time/day.ts'

type Unit = 'second' | 'minute' | 'day'

const stepOf = (unit: Unit) => (unit === 'second' ? 1000 : MINUTE_MS)

function startOf(unit: Unit): number {
  const now = Date.now()
  return unit === 'day' ? startOfDay(now) : now - (now % stepOf(unit))
}

/** The start of the current second, minute or day; follows the clock, also after the computer has slept. */
export function useNow(unit: Unit = 'minute'): Date {
  const [now, setNow] = useState(() => startOf(unit))
  useEffect(() => {
    let timer = 0
    let due = 0
    const look = () => {
      window.clearTimeout(timer)
      setNow(startOf(unit))
      const rest = stepOf(unit) - (Date.now() % stepOf(unit))
      due = Date.now() + rest
      timer = window.setTimeout(look, rest)
    }
    // A timer doesn't count the time asleep. Whoever unlocks Kivo in the morning would see yesterday for up to a minute.
    const lookIfDue = () => void (Date.now() >= due && look())
    look()
    window.addEventListener('keydown', lookIfDue, true)
    window.addEventListener('pointerdown', lookIfDue, true)
    document.addEventListener('visibilitychange', look)
    window.addEventListener('focus', look)
    return () => {
      window.clearTimeout(timer)
      document.removeEventListener('visibilitychange', look)
      window.removeEventListener('focus', look)
      window.removeEventListener('keydown', lookIfDue, true)
      window.removeEventListener('pointerdown', lookIfDue, true)
    }
  }, [unit])
  return new Date(now)
}
