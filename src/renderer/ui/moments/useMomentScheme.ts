import { useSyncExternalStore } from 'react'

import type { ColorScheme } from '#ui/theme/palette.ts'
import { useSystemDark } from '#ui/theme/useSystemDark.ts'

function follow(changed: () => void) {
  const observer = new MutationObserver(changed)
  observer.observe(document.documentElement, { attributeFilter: ['data-color-scheme', 'data-theme'] })
  return () => observer.disconnect()
}

/** The scheme that the page shows, told by its root: pictures follow it without asking the theme provider. */
export function useMomentScheme(): ColorScheme {
  const shown = useSyncExternalStore(
    follow,
    () => document.documentElement.dataset.colorScheme,
    () => undefined,
  )
  const systemDark = useSystemDark()
  if (shown === 'dark' || shown === 'light') return shown
  return systemDark ? 'dark' : 'light'
}
