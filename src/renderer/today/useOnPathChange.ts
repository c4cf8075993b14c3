import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation } from 'react-router'

/** Whatever someone did on the page they are leaving may have settled a row. */
export function useOnPathChange(reload: () => unknown): void {
  const { pathname } = useLocation()
  const shown = useRef(pathname)
  const run = useEffectEvent(reload)
  useEffect(() => {
    if (shown.current !== pathname) run()
    shown.current = pathname
  }, [pathname])
}
