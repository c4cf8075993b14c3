/*
 * Answers media queries, once through `matchesMedia` or as a value that a component follows
 * through `useMediaQuery`.
 */
import { useCallback, useSyncExternalStore } from 'react'

const listOf = (query: string): MediaQueryList | undefined =>
  typeof window === 'undefined' ? undefined : window.matchMedia?.(query)

/** False where nobody can answer. */
export const matchesMedia = (query: string): boolean => listOf(query)?.matches ?? false

export function useMediaQuery(query: string): boolean {
  // React subscribes anew whenever this function changes, so its identity hangs on the query
  // alone.
  const follow = useCallback(
    (changed: () => void) => {
      const list = listOf(query)
      list?.addEventListener('change', changed)
      return () => list?.removeEventListener('change', changed)
    },
    [query],
  )
  return useSyncExternalStore(
    follow,
    () => matchesMedia(query),
    () => false,
  )
}
