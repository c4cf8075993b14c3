import type { KeyboardEvent } from 'react'

/** Lets Enter and the space bar press a clickable row, as they press a button. */
export const onActivateKey = (action: (() => void) | undefined) => (event: KeyboardEvent) => {
  if (!action || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  action()
}
