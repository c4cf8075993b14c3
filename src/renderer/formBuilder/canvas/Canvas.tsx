/*
 * Shows the form inside a frame and lays the editing tools or the drop mark over it. `FormFrame`
 * hands over its document as `page`, and the drawing, event binding and measuring all wait for
 * that. Boxes are read from the live frame during render and not kept in state, so scrolling,
 * resizing and drawing each bump a counter to render again. During a drag, `hitTest` turns the
 * pointer's position into a drop target, and the tools give way to `CanvasDrop`.
 */
import './canvas.css'
import { useCallback, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react'

import type { Box, HitTest } from '#renderer/formBuilder/page/dragging.ts'
import { useDropTarget } from '#renderer/formBuilder/page/useDropTarget.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { CANVAS_WIDTH } from '#renderer/formspec/edit/preview.ts'
import { FormFrame } from '#renderer/formspec/FormFrame.tsx'
import { baseCss, pageCss } from '#renderer/formspec/look/styleSheets.ts'
import { HEADER_EDIT_ID } from '#renderer/formspec/page/renderForm.ts'
import { cx } from '#ui/cx.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { bindCanvas, blockIn, markSelected } from './bindCanvas.ts'
import { CanvasDrop } from './CanvasDrop.tsx'
import type { CanvasProps } from './canvasProps.ts'
import { CanvasTools } from './CanvasTools.tsx'
import { dropTargetAt, emptyFormTarget } from './dropTargetAt.ts'
import { boxOf, createDragMeasure, frameOf, movedBy, viewOf } from './frameGeometry.ts'
import { useAutoScroll } from './useAutoScroll.ts'
import { useCanvasDrawing } from './useCanvasDrawing.ts'

import EDIT_CSS from './edit.css?inline'

const SHEETS = [baseCss, pageCss, EDIT_CSS]
const DRAGGING_CLASS = 'kivo-edit-dragging'
const HOVER_LEAVES_MS = 250
/** A selected block nearer to the top than this is scrolled to the middle. */
const TOP_ROOM = 40

const DEVICE_CLASS = {
  desktop: 'kivo-canvas--desktop',
  tablet: 'kivo-canvas--tablet',
  mobile: 'kivo-canvas--mobile',
}

/** The hovered block, which stays hovered for a moment after the pointer has left for its grip. */
function useHovered() {
  const [hovered, setHovered] = useState<string | null>(null)
  const timer = useRef(0)
  // Every call cancels the pending clear first, so moving from one block to the next within 250 ms
  // isn't undone by the earlier leave.
  const hover = useCallback((id: string | null) => {
    window.clearTimeout(timer.current)
    if (id === null) timer.current = window.setTimeout(() => setHovered(null), HOVER_LEAVES_MS)
    else setHovered(id)
  }, [])
  useEffect(() => () => window.clearTimeout(timer.current), [])
  return { hovered, hover, stay: () => window.clearTimeout(timer.current) }
}

/** Null for a block that is scrolled out of sight. */
function shownBox(page: Document, id: string | null): Box | null {
  // A block counts as shown while any part of its height is in view: with a top of -50, a height
  // of 80 ends at 30 and is shown, and a height of 40 ends at -10 and gives null.
  const block = id === null ? null : blockIn(page, id)
  const box = block && boxOf(block)
  return box && box.top + box.height >= 0 && box.top <= viewOf(page).viewHeight ? box : null
}

/** The form as clients see it, with the tools for editing it laid over. */
export function Canvas(props: CanvasProps) {
  const { spec, view, device, selectedId, headerSelected, drag, hitRef, onTarget } = props
  const [page, setPage] = useState<Document | null>(null)
  // Positions are read from the frame while drawing, so whatever moves its blocks has to draw again.
  const [, measureAgain] = useReducer((count: number) => count + 1, 0)
  // Counts finished drawings, so that the selection effect below runs again on freshly drawn
  // blocks.
  const [drawings, onDrawn] = useReducer((count: number) => count + 1, 0)
  const focusNext = useCanvasDrawing(page, props, onDrawn)
  const { hovered, hover, stay } = useHovered()
  // Passed as the initializer, so one measuring function serves this canvas for as long as it is
  // mounted.
  const [measureElements] = useState(createDragMeasure)

  // Goes through three sets of coordinates: the window's, the frame's view and the measured
  // elements'. With the frame at left 200 and top 100, a pointer at 500, 300 is at 300, 200 in the
  // view. If the elements' origin is then at top -400, the pointer is at 600 among them. A pointer
  // outside the view has no target.
  const hitTest: HitTest = (x, y, subject) => {
    const frame = frameOf(page)
    if (!page || !frame) return null
    const { top, left } = boxOf(frame)
    const { viewWidth, viewHeight } = viewOf(page)
    const point = { x: x - left, y: y - top }
    if (point.x < 0 || point.y < 0 || point.x > viewWidth || point.y > viewHeight) return null
    const elements = measureElements(page.documentElement, subject)
    const header = elements.boxes.get(HEADER_EDIT_ID)
    const submit =
      page.querySelector('.kivo-form .kivo-submit-wrap') ?? page.querySelector('.kivo-form [type="submit"]')
    // The header's box is already relative to the elements' origin, but the submit button is
    // measured in the view and has to be shifted. A missing header or button leaves its edge
    // undefined.
    const edges = {
      top: header && header.top + header.height,
      bottom: submit ? boxOf(submit).top - elements.top : undefined,
    }
    const within = { x: point.x - elements.left, y: point.y - elements.top }
    const found = dropTargetAt(spec, elements.boxes, within, subject, edges)
    // The target is moved from the elements' coordinates back to the view's. In a form that has
    // elements, finding nothing is the answer; the target for an empty form is for one without
    // any.
    if (found || spec.elements.length > 0) return movedBy(found, elements)
    const body = page.querySelector('.kivo-form form') ?? page.querySelector('.kivo-form')
    const title = page.querySelector(`[data-element-id="${HEADER_EDIT_ID}"]`)
    return emptyFormTarget(body && boxOf(body), title && boxOf(title), { width: viewWidth })
  }
  const target = useDropTarget({ drag, hitTest, hitRef, onTarget })
  useAutoScroll(page, drag, measureAgain)

  useLayoutEffect(() => {
    if (!page) return
    // Drawing can replace the marked block, so the mark is set after each one, in a layout effect
    // so that it is there before the browser paints. A selected header takes precedence over
    // `selectedId`.
    const block = markSelected(page, headerSelected ? HEADER_EDIT_ID : selectedId)
    if (!block) return
    const { top, bottom } = block.getBoundingClientRect()
    if (top < TOP_ROOM || bottom > viewOf(page).viewHeight) block.scrollIntoView({ block: 'center' })
  }, [page, drawings, selectedId, headerSelected])

  useEffect(() => {
    const frame = page?.defaultView
    if (!page || !frame) return
    // Catches height changes that come without a drawing, such as text that wraps anew.
    const observer = new ResizeObserver(measureAgain)
    observer.observe(page.body)
    frame.addEventListener('scroll', measureAgain)
    window.addEventListener('resize', measureAgain)
    return () => {
      observer.disconnect()
      frame.removeEventListener('scroll', measureAgain)
      window.removeEventListener('resize', measureAgain)
    }
  }, [page])

  // A function that returns the handlers, not the handlers themselves, so `bindCanvas` can read
  // the current props without being bound again on each render.
  const handlers = useStableCallback(() => ({
    onSelect: props.onSelect,
    onFocus: props.selectOnFocus ? props.onSelect : undefined,
    onSelectHeader: props.onSelectHeader,
    onMoveKey: (id: string, direction: -1 | 1) => {
      // Asked for before the move, because the move causes the drawing that has to restore the
      // focus. It is withdrawn when nothing moved.
      focusNext(id)
      if (!props.onMoveKey(id, direction)) focusNext(null)
    },
    // The page's own shortcuts then work from inside the frame too.
    onUndoKey: ({ key, metaKey, ctrlKey, shiftKey }: KeyboardEvent) =>
      void window.dispatchEvent(new KeyboardEvent('keydown', { key, metaKey, ctrlKey, shiftKey })),
    onHover: hover,
  }))
  useEffect(() => (page ? bindCanvas(page, handlers) : undefined), [page, handlers])
  const isDragging = drag !== null
  // The class goes on the frame's own document, since styles inside the frame can't see classes
  // outside it. A new document gets it too, as `page` is a dependency.
  useEffect(() => {
    page?.documentElement.classList.toggle(DRAGGING_CLASS, isDragging)
  }, [page, isDragging])

  const hasTools = view === 'form' || view === 'errors'
  // The hovered block wins over the selected one, which has a grip only in the views with tools.
  // An id that matches no element gives no grip.
  const gripId = elementOf(spec, hovered ?? (hasTools ? selectedId : null))?.id ?? null
  const width = CANVAS_WIDTH[device]
  // Adds the scroll bar's width, so that the form itself gets the device's full width. If the
  // frame is 390 wide and its view 375, the bar takes 15 and the page becomes 405. The difference
  // is still 15 on the next render, so the width settles.
  const scrollBar = page ? Math.max((frameOf(page)?.clientWidth ?? 0) - viewOf(page).viewWidth, 0) : 0
  return (
    <div className={cx('kivo-canvas', DEVICE_CLASS[device])}>
      {spec.elements.length === 0 && view === 'form' && (
        <p className="kivo-text-quiet kivo-canvas__empty">Add a question from the list on the left.</p>
      )}
      <div className="kivo-canvas__page" style={width === null ? undefined : { width: width + scrollBar }}>
        <FormFrame
          className="kivo-canvas__frame"
          title="The form as clients see it"
          data-device={device}
          css={SHEETS}
          onDocument={setPage}
        />
        {page && drag && <CanvasDrop page={page} target={target} />}
        {page && !drag && (
          <CanvasTools
            {...props}
            gripId={gripId}
            gripBox={shownBox(page, gripId)}
            selectionBox={hasTools && !headerSelected ? shownBox(page, selectedId) : null}
            onGripEnter={stay}
            onGripLeave={() => hover(null)}
          />
        )}
      </div>
    </div>
  )
}
