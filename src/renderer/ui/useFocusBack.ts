import { useEffect, useState } from 'react'

/** For a dialog that is taken down at once when it closes: the focus returns to where it came from. */
export function useFocusBack(): void {
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      // The dialog still stands in the page while this runs.
      queueMicrotask(() => {
        if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus()
      })
    },
    [opener],
  )
}
