import { useEffect, useState } from 'react'

import { pages, parts } from '#renderer/frame/routes.tsx'

/** Before each step, so that the first page has its turn, and whatever the person does meanwhile. */
const WAIT_MS = 500

/** Loads one after the other what would otherwise hold up its first use. */
export function LoadAhead() {
  const [step, setStep] = useState(0)

  useEffect(() => {
    const steps = [
      // Loaded on first use, the palette would miss the letters typed right after its shortcut.
      () => parts.SearchPalette.preload(),
      () => pages.MessagesPage.preload(),
    ]
    const load = steps[step]
    if (!load) return
    const timer = window.setTimeout(() => {
      load()
      setStep(step + 1)
    }, WAIT_MS)
    return () => window.clearTimeout(timer)
  }, [step])

  return null
}
