/*
 * Tells a component whether the page is visible, and renders it again when that changes. The
 * server's answer is true.
 */
import { useSyncExternalStore } from 'react'

function follow(changed: () => void) {
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

export const usePageVisible = (): boolean =>
  useSyncExternalStore(
    follow,
    () => document.visibilityState !== 'hidden',
    () => true,
  )
