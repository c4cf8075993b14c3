import type { SyntheticEvent } from 'react'

/** Ends the event that chose an item of a menu. */
export function consume(event: SyntheticEvent) {
  // React passes the menu's events on to the row, which may be a button itself.
  event.stopPropagation()
  // The Enter that chose an item would also press whatever has the focus by now.
  event.preventDefault()
}
