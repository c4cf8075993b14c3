import { useCallback, useEffect, useRef } from 'react'

/** For work that outlives its component and must then take another way. */
export function useMounted(): () => boolean {
  const mounted = useRef(false)
  useEffect(() => {
    mounted.current = true
    return () => void (mounted.current = false)
  }, [])
  return useCallback(() => mounted.current, [])
}
