/*
 * Tells components whether the browser reports a network, and renders them again when that
 * changes.
 */
import { useSyncExternalStore } from 'react'

/**
 * Defined outside the hook, as a new function on each render would make React subscribe again.
 */
function follow(changed: () => void) {
  window.addEventListener('online', changed)
  window.addEventListener('offline', changed)
  return () => {
    window.removeEventListener('online', changed)
    window.removeEventListener('offline', changed)
  }
}

export const useOnline = (): boolean =>
  useSyncExternalStore(
    follow,
    () => navigator.onLine,
    () => true,
  )
