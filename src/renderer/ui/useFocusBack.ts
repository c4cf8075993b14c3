import { useEffect, useState } from 'react'

import { placesOf, stopAt, type Place } from './keepFocus.ts'

/** The page, or the field of a screen that asks for a password or a code. */
const FALLBACK = 'main[tabindex], main input:enabled'

interface Opening {
  opener: Element | null
  places: Place[]
  /** The dialog that was open then. If it has closed since, this one took its place. */
  previous: Opening | undefined
}

const openings: Opening[] = []

function wayBack({ opener, places, previous }: Opening): HTMLElement | null | undefined {
  const stands = opener?.isConnected && opener !== document.body && !opener.matches(':disabled')
  if (opener instanceof HTMLElement && stands) return opener
  return stopAt(places) ?? (previous && !openings.includes(previous) ? wayBack(previous) : null)
}

/**
 * For a dialog that is taken down at once when it closes: the focus returns to where it came from, or to what follows there
 * when that is gone, as after a deletion, or else to the page.
 */
export function useFocusBack(): void {
  const [opening] = useState<Opening>(() => {
    const opener = document.activeElement
    const isInPage = opener?.closest('main, [role="dialog"]')
    return { opener, places: opener && isInPage ? placesOf(opener) : [], previous: openings.at(-1) }
  })
  useEffect(() => {
    openings.push(opening)
    return () => {
      openings.splice(openings.indexOf(opening), 1)
      // The dialog still stands in the page while this runs.
      queueMicrotask(() => {
        if (document.activeElement === document.body)
          (wayBack(opening) ?? document.querySelector<HTMLElement>(FALLBACK))?.focus()
      })
    }
  }, [opening])
}
