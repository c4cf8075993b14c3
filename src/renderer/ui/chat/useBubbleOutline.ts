import { useLayoutEffect, useRef } from 'react'

import { bubbleCanvas, bubblePath, type BubbleSide } from './bubbleShape.ts'

/** Smaller changes of size are sub-pixel jitter. */
const REDRAW_PX = 0.25

const redraws = new WeakMap<Element, (width: number, height: number) => void>()
let sharedObserver: ResizeObserver | undefined

// One observer serves all bubbles. It reports after layout and before paint, so a whole thread is measured in one pass.
const observer = () =>
  (sharedObserver ??= new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) {
      const [size] = borderBoxSize
      if (size) redraws.get(target)?.(size.inlineSize, size.blockSize)
    }
  }))

/**
 * Keeps the returned SVG's path fitted to the SVG's parent. It writes to the DOM directly: going through state would
 * render every bubble of a thread twice.
 */
export function useBubbleOutline(side: BubbleSide, tail: boolean) {
  const canvas = useRef<SVGSVGElement>(null)
  useLayoutEffect(() => {
    const svg = canvas.current
    const bubble = svg?.parentElement
    if (!svg || !bubble) return
    let drawn = { w: -1, h: -1 }
    redraws.set(bubble, (w, h) => {
      if (Math.abs(w - drawn.w) < REDRAW_PX && Math.abs(h - drawn.h) < REDRAW_PX) return
      drawn = { w, h }
      const { width, height, dx, pad } = bubbleCanvas(w, h, side)
      svg.setAttribute('viewBox', `${-dx} ${-pad} ${width} ${height}`)
      Object.assign(svg.style, { left: `${-dx}px`, top: `${-pad}px`, width: `${width}px`, height: `${height}px` })
      svg.firstElementChild?.setAttribute('d', bubblePath(w, h, { side, tail }))
    })
    observer().observe(bubble, { box: 'border-box' })
    return () => observer().unobserve(bubble)
  }, [side, tail])
  return canvas
}
