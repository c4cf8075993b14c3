/*
 * While the drag's y is less than 48 px inside or 24 px outside the frame's top or bottom edge, a
 * loop of animation frames scrolls the frame's page by 10 px and calls onStep. Any new drag,
 * document or onStep cancels the loop and measures afresh.
 */
import { useEffect } from 'react'

import type { BuilderDrag } from '#renderer/formBuilder/page/dragging.ts'

import { frameOf } from './frameGeometry.ts'

const INSIDE = 48
const OUTSIDE = 24
const STEP = 10

/** Scrolls the frame while something is dragged near its top or bottom edge. */
export function useAutoScroll(document: Document | null, drag: BuilderDrag | null, onStep: () => void): void {
  useEffect(() => {
    const frame = document && frameOf(document)
    if (!drag || !frame) return
    const { top, height } = frame.getBoundingClientRect()
    const y = drag.y - top
    const isUp = y > -OUTSIDE && y < INSIDE
    const isDown = y > height - INSIDE && y < height + OUTSIDE
    if (!isUp && !isDown) return
    let next = requestAnimationFrame(function scroll() {
      document.defaultView?.scrollBy(0, isUp ? -STEP : STEP)
      onStep()
      next = requestAnimationFrame(scroll)
    })
    return () => cancelAnimationFrame(next)
  }, [document, drag, onStep])
}
