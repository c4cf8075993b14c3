import { useCallback, useLayoutEffect, useRef } from 'react'

/** An event handler that keeps its identity and always runs the latest render's code. For memoised rows. */
export function useStableCallback<Args extends unknown[], Result>(
  handler: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(handler)
  useLayoutEffect(() => {
    latest.current = handler
  })
  return useCallback((...args) => latest.current(...args), [])
}
