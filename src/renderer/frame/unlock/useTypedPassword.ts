import { useEffect, useState } from 'react'

import { MINUTE_MS } from '#shared/day.ts'

/** The focus also leaves for a moment when the system opens another window of Kivo. */
const AWAY_MS = 1000

/**
 * What somebody types to unlock Kivo. It doesn't stay in the field, where the next person could reveal it: a minute after
 * the last key, or when the window loses the focus, it is gone.
 */
export function useTypedPassword(initial = '') {
  const [password, setPassword] = useState(initial)
  useEffect(() => {
    if (!password) return
    const forget = () => setPassword('')
    const timers = [window.setTimeout(forget, MINUTE_MS)]
    const leave = () => void timers.push(window.setTimeout(() => document.hasFocus() || forget(), AWAY_MS))
    window.addEventListener('blur', leave)
    return () => {
      for (const timer of timers) window.clearTimeout(timer)
      window.removeEventListener('blur', leave)
    }
  }, [password])
  return [password, setPassword] as const
}
