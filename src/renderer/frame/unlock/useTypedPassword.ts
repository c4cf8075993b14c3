import { useEffect, useState } from 'react'

import { useForgetTyped } from './useForgetTyped.ts'

/** The focus also leaves for a moment when the system opens another window of Kivo. */
const AWAY_MS = 1000

/** What somebody types to unlock Kivo. It is gone a minute after the last key, or when the window loses the focus. */
export function useTypedPassword(initial = '') {
  const [password, setPassword] = useState(initial)
  useForgetTyped(password, () => setPassword(''))
  useEffect(() => {
    if (!password) return
    const timers: number[] = []
    const leave = () => void timers.push(window.setTimeout(() => document.hasFocus() || setPassword(''), AWAY_MS))
    window.addEventListener('blur', leave)
    return () => {
      for (const timer of timers) window.clearTimeout(timer)
      window.removeEventListener('blur', leave)
    }
  }, [password])
  return [password, setPassword] as const
}
