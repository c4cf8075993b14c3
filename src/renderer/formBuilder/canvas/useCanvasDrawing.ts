import { useDeferredValue, useEffect, useRef, useState } from 'react'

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

/** Draws the form into the frame whenever it changes, and returns the function that focuses an element after the next. */
export function useCanvasDrawing(document: Document | null, props: Drawn, onDrawn: () => void) {
  const width = useFrameWidth(document)
  // A letter typed beside the canvas shows before the form is drawn again.
  const spec = useDeferredValue(props.spec)
  const { theme, title, intro, calendars, view, device } = props
  const { practiceName, logoUrl, brand, showBranding, showKivo } = props.look
  const answers = useRef<FormValues>({})
  const kept = useRef({ view, top: 0 })
  const toFocus = useRef<string | null>(null)

  useEffect(() => {
    const page = document?.defaultView
    if (!document || !page || width === 0) return
    const tint = getComputedStyle(window.document.documentElement).getPropertyValue('--kivo-tint').trim()
    document.documentElement.style.setProperty('--kivo-edit-outline', tint || OUTLINE)
    const remove = drawCanvas(document, {
      spec,
      theme,
      title,
      intro,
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

    const top = kept.current.view === view ? kept.current.top : 0
    page.scrollTo(0, top)
    const settle = requestAnimationFrame(() => {
      if (Math.abs(page.scrollY - top) > 1) page.scrollTo(0, top)
    })
    if (toFocus.current !== null) blockIn(document, toFocus.current)?.focus({ preventScroll: true })
    toFocus.current = null
    onDrawn()
    return () => {
      cancelAnimationFrame(settle)
      kept.current = { view, top: page.scrollY }
      remove()
    }
  }, [
    document,
    width,
    spec,
    theme,
    title,
    intro,
    calendars,
    view,
    device,
    practiceName,
    logoUrl,
    brand,
    showBranding,
    showKivo,
    onDrawn,
  ])

  return (id: string | null) => void (toFocus.current = id)
}
