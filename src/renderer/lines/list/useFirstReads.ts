import { useEffect, useState } from 'react'

const PATIENCE_MS = 1000

/**
 * True until everything on the page has been read once, so that its rows appear together: if they came one by one, they
 * would push each other away from under the mouse. A service that stays silent delays them for a second at most.
 */
export function useFirstReads(loading: boolean): boolean {
  // With what was read on an earlier visit, the page would otherwise be drawn twice.
  const [over, setOver] = useState(!loading)
  if (!loading && !over) setOver(true)
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  return loading && !over
}
