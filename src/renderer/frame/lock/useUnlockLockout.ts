/*
 * Asks the session for the tries left and turns the end of a lock-out into a countdown. The clock
 * ticks once a second only while an end is stored; the first tick at or past it calls `refresh`,
 * whose answer replaces the status.
 */
import { useCallback, useEffect, useState } from 'react'

export interface UnlockLockout {
  /** Only while the lock-out runs. */
  lockedUntil: number | null
  triesLeft: number
  secondsLeft: number
}

const TICK_MS = 1000

/** How many tries are left, or how long the lock-out lasts. `refresh` resolves with its end. */
export function useUnlockLockout(): UnlockLockout & { refresh: () => Promise<number | null> } {
  const [now, setNow] = useState(Date.now)
  const [status, setStatus] = useState<{ lockedUntil: number | null; triesLeft: number }>({
    lockedUntil: null,
    triesLeft: 5,
  })
  const { lockedUntil, triesLeft } = status

  const refresh = useCallback(
    () =>
      window.kivo.session.unlockAttempts().then(
        (answer) => {
          // Nothing ticks without a lock-out, so `now` may be as old as the mount, and the first
          // countdown would start too high.
          setNow(Date.now())
          setStatus(answer)
          return answer.lockedUntil
        },
        // The last known count holds.
        () => null,
      ),
    [],
  )

  useEffect(() => void refresh(), [refresh])

  useEffect(() => {
    if (lockedUntil === null) return
    const timer = window.setInterval(() => {
      setNow(Date.now())
      // A failed call leaves the status as it is, so the next tick asks again.
      if (Date.now() >= lockedUntil) void refresh()
    }, TICK_MS)
    return () => window.clearInterval(timer)
  }, [lockedUntil, refresh])

  const runs = lockedUntil !== null && now < lockedUntil
  return {
    lockedUntil: runs ? lockedUntil : null,
    triesLeft,
    secondsLeft: runs ? (lockedUntil - now) / 1000 : 0,
    refresh,
  }
}

/** 45s, 1:05, 1:00:00 */
export function waitText(seconds: number): string {
  // Rounds up first, so that 59.2 becomes 60 and reads 1:00, and the last part of a second still
  // reads 1s.
  const left = Math.max(0, Math.ceil(seconds))
  if (left < 60) return `${left}s`
  const pad = (part: number) => String(part).padStart(2, '0')
  const [hours, minutes] = [Math.floor(left / 3600), Math.floor(left / 60) % 60]
  return `${hours > 0 ? `${hours}:${pad(minutes)}` : minutes}:${pad(left % 60)}`
}
