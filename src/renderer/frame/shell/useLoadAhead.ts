import { useEffect } from 'react'

import { pages, parts } from '#renderer/frame/routes.tsx'

/** Before each of them, so that the first page has its turn, and whatever the person does meanwhile. */
const WAIT_MS = 500

/** Loads one after the other what would otherwise hold up its first use. */
export function useLoadAhead(): void {
  useEffect(() => {
    // Loaded on first use, the palette would miss the letters typed right after its shortcut.
    const timers = [parts.SearchPalette, pages.MessagesPage].map((part, index) =>
      window.setTimeout(() => part.preload(), (index + 1) * WAIT_MS),
    )
    return () => timers.forEach((timer) => window.clearTimeout(timer))
  }, [])
}
