import { useSyncExternalStore } from 'react'

let covers = false
const listeners = new Set<() => void>()

/** Set by whoever shows the lock screen above the shell. */
export function setLockCovers(next: boolean): void {
  covers = next
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Whether the lock screen covers the window; what lies beneath it, but outside the shell, then closes. */
export const useLockCovers = (): boolean => useSyncExternalStore(subscribe, () => covers)
