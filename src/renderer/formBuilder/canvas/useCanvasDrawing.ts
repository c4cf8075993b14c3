/*
 * Redraws the form inside the frame's document when its content, view, look or the frame's width
 * changes. Width comes from a resize observer, and the form's words and questions pass through a
 * short delay if the last drawing was slow. Answers, scroll position and the element to focus live
 * in refs, so they outlast a redraw without causing one.
 */
import { useEffect, useMemo, useRef, useState, type RefObject } from 'react'

import type { FormValues } from '#renderer/formspec/answers/formValues.ts'

import { blockIn } from './bindCanvas.ts'
import type { CanvasProps } from './canvasProps.ts'
import { drawCanvas } from './drawCanvas.ts'
import { frameOf } from './frameGeometry.ts'

const OUTLINE = '#2f6f68'

type Drawn = Pick<CanvasProps, 'spec' | 'theme' | 'title' | 'intro' | 'look' | 'calendars' | 'view' | 'device'>

function useFrameWidth(document: Document | null): number {
  const [width, setWidth] = useState(0)
  useEffect(() => {
    const frame = document && frameOf(document)
    if (!frame) return
    const read = () => setWidth(Math.round(frame.clientWidth))
    const observer = new ResizeObserver(read)
    observer.observe(frame)
    read()
    return () => observer.disconnect()
  }, [document])
  return width
}

/** A form that takes longer to draw waits for a pause in typing, so that every letter shows at once. */
const QUICK_MS = 10
const PAUSE_MS = 250

/**
 * Once the last drawing took over 10 ms, each new value restarts a 250 ms timer; a drawing of 8 ms
 * gives a timer of 0.
 */
function useAfterPause<Value>(value: Value, drawingMs: RefObject<number>): Value {
  const [shown, show] = useState(value)
  useEffect(() => {
    if (shown === value) return
    const timer = window.setTimeout(() => show(value), drawingMs.current > QUICK_MS ? PAUSE_MS : 0)
    return () => window.clearTimeout(timer)
  }, [shown, value, drawingMs])
  return shown
}

/** Draws the form into the frame whenever it changes, and returns the function that focuses an element after the next. */
export function useCanvasDrawing(document: Document | null, props: Drawn, onDrawn: () => void) {
  const width = useFrameWidth(document)
  const { spec, theme, title, intro, calendars, view, device } = props
  const drawingMs = useRef(0)
  // The memo keeps one object while its four parts stay the same. A new object on each render
  // would look like a change to useAfterPause.
  const form = useMemo(() => ({ spec, theme, title, intro }), [spec, theme, title, intro])
  const shown = useAfterPause(form, drawingMs)
  const { practiceName, logoUrl, brand, showBranding, showKivo } = props.look
  const answers = useRef<FormValues>({})
  const kept = useRef({ view, top: 0 })
  const toFocus = useRef<string | null>(null)

  useEffect(() => {
    const page = document?.defaultView
    // Width is 0 until the frame has been measured, and nothing is drawn before that.
    if (!document || !page || width === 0) return
    const begun = performance.now()
    const tint = getComputedStyle(window.document.documentElement).getPropertyValue('--kivo-tint').trim()
    document.documentElement.style.setProperty('--kivo-edit-outline', tint || OUTLINE)
    const remove = drawCanvas(document, {
      ...shown,
      calendars,
      view,
      practiceName,
      logoUrl,
      brand,
      showBranding,
      showKivo,
      width,
      values: answers.current,
      onValues: (values) => (answers.current = values),
    })

    // The cleanup of the previous drawing stored its view and scroll position. The same view
    // returns to that position, another starts at the top.
    const top = kept.current.view === view ? kept.current.top : 0
    page.scrollTo(0, top)
    drawingMs.current = performance.now() - begun
    const settle = requestAnimationFrame(() => {
      if (Math.abs(page.scrollY - top) > 1) page.scrollTo(0, top)
    })
    if (toFocus.current !== null) blockIn(document, toFocus.current)?.focus({ preventScroll: true })
    toFocus.current = null
    onDrawn()
    return () => {
      cancelAnimationFrame(settle)
      // Read the position before remove() takes the drawing away, as the page may then be shorter.
      kept.current = { view, top: page.scrollY }
      remove()
    }
  }, [document, width, shown, calendars, view, device, practiceName, logoUrl, brand, showBranding, showKivo, onDrawn])

  return (id: string | null) => void (toFocus.current = id)
}
