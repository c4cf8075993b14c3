import { useEffect, useEffectEvent, useRef } from 'react'

import { whenUsedSince } from './presence.ts'

/** The click that opens something comes before it. */
const OPENING_MS = 1000
/** By then, what was opened has loaded. */
const OPENED_MS = 5000

/** A window in the tray or behind another may still count as visible, so it must have the focus too. */
const isInFront = (): boolean => document.visibilityState === 'visible' && document.hasFocus()

/**
 * Calls `mark` once somebody has seen the newest item of what is open. A window in front proves nothing: it takes the
 * click that opened it, or the mouse or keyboard used since the item came. Undefined while nothing is shown.
 */
export function useSeen(opened: string, newest: string | number | undefined, mark: () => Promise<unknown>): void {
  const opening = useRef({ opened: '', at: 0, isShown: false })
  const run = useEffectEvent(mark)

  useEffect(() => {
    if (opening.current.opened !== opened) opening.current = { opened, at: Date.now(), isShown: false }
  }, [opened])

  useEffect(() => {
    if (newest === undefined) return
    let stop = () => {}
    let isOver = false
    const waitForUse = (since: number) => {
      if (!isOver) stop = whenUsedSince(since, () => void markIfSeen())
    }
    // Whatever fails, or comes while another window is in front, waits for the next input.
    const tryAgain = () => waitForUse(Date.now() + 1)
    const markIfSeen = () => (isInFront() ? run().catch(tryAgain) : tryAgain())

    const { at, isShown } = opening.current
    opening.current.isShown = true
    waitForUse(!isShown && Date.now() - at < OPENED_MS ? at - OPENING_MS : Date.now())
    return () => {
      isOver = true
      stop()
    }
  }, [opened, newest])
}
