import { useEffect, useState } from 'react'

/** The page, or the field of a screen that asks for a password or a code. */
const FALLBACK = 'main[tabindex], main input:enabled'

/**
 * For a dialog that is taken down at once when it closes: the focus returns to where it came from, or to the page when
 * that is gone, as after a toast's button or a link to another page.
 */
export function useFocusBack(): void {
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      // The dialog still stands in the page while this runs.
      queueMicrotask(() => {
        if (document.activeElement !== document.body) return
        const stands = opener instanceof HTMLElement && opener !== document.body && opener.isConnected
        const target = stands ? opener : document.querySelector<HTMLElement>(FALLBACK)
        target?.focus()
      })
    },
    [opener],
  )
}
