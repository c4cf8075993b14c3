import { useEffect, useState, type ReactNode } from 'react'

import { pages, parts } from '#renderer/frame/routes.tsx'

/** After the first page has had its turn. */
const WAIT_MS = 500

/** Loads what would otherwise hold up its first use. */
export function LoadAhead() {
  const [drawn, setDrawn] = useState<ReactNode>(null)
  useEffect(() => {
    const timer = window.setTimeout(() => {
      // Loaded on first use, the palette would miss the letters typed right after its shortcut.
      parts.SearchPalette.preload()
      pages.MessagesPage.preload()
      import('./ControlStyles.tsx').then(
        ({ ControlStyles }) => setDrawn(<ControlStyles />),
        () => {
          // The controls then add their styles on first use.
        },
      )
    }, WAIT_MS)
    return () => window.clearTimeout(timer)
  }, [])
  return drawn
}
