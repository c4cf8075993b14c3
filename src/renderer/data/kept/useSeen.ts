import { useEffect, useEffectEvent, useRef } from 'react'

import { whenUsedSince } from './presence.ts'

/** Whoever opened something used Kivo before it was there; a page that is restored at a start was opened by nobody. */
const OPENING_MS = 60_000
/** By then, what was shown from the last time has been read anew. */
const OPENED_MS = 5000
/** Whoever comes back to the desk and clicks away at once hasn't read what came meanwhile. */
const READING_MS = 3000

/** A window in the tray or behind another may still count as visible, so it must have the focus too. */
const isInFront = (): boolean => document.visibilityState === 'visible' && document.hasFocus()

/**
 * Calls `mark` once somebody has seen the newest item of what is open. A window in front proves nothing: it takes the
 * click that opened it, or somebody who types or uses the mouse after the item came, and has had the time to read it.
 * `newest` is null where there is none, and undefined while nothing is shown. Where it may be scrolled out of view, the
 * returned function has to hear of that.
 */
export function useSeen(
  opened: string,
  newest: string | number | null | undefined,
  mark: () => Promise<unknown>,
): (isInView: boolean) => void {
  const opening = useRef({ opened: '', at: 0, isShown: false })
  const view = useRef({ isInView: true, onceInView: () => {} })
  const run = useEffectEvent(mark)

  useEffect(() => {
    if (opening.current.opened !== opened) opening.current = { opened, at: Date.now(), isShown: false }
  }, [opened])

  useEffect(() => {
    if (newest === undefined) return
    const { at, isShown } = opening.current
    opening.current.isShown = true
    if (newest === null) return
    const isNews = isShown && Date.now() - at > OPENED_MS
    const cameAt = isNews ? Date.now() : 0
    let stop = () => {}
    let isOver = false
    const waitForUse = (since: number) => {
      if (isOver) return
      stop = whenUsedSince(since, (thereSince) => {
        const left = READING_MS - (Date.now() - Math.max(cameAt, thereSince))
        if (left > 0) setTimeout(markIfSeen, left)
        else markIfSeen()
      })
    }
    // Whatever fails, or comes while another window is in front, waits for the next input.
    const tryAgain = () => waitForUse(Date.now() + 1)
    function markIfSeen() {
      if (isOver) return
      if (!view.current.isInView) view.current.onceInView = markIfSeen
      else if (isInFront()) void run().catch(tryAgain)
      else tryAgain()
    }

    waitForUse(isNews ? cameAt : at - OPENING_MS)
    return () => {
      isOver = true
      stop()
    }
  }, [opened, newest])

  return (isInView) => {
    const { onceInView } = view.current
    view.current = { isInView, onceInView: isInView ? () => {} : onceInView }
    if (isInView) onceInView()
  }
}
