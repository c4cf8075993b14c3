// Overlays lie in a box of the frame's own size, so they use the coordinates of its viewport as they are.
import type { Box, DropTarget } from '#renderer/formBuilder/page/dragging.ts'

export const boxOf = (node: Element): Box => {
  const { top, left, width, height } = node.getBoundingClientRect()
  return { top, left, width, height }
}

export const frameOf = (document: Document | null): HTMLIFrameElement | null =>
  (document?.defaultView?.frameElement as HTMLIFrameElement | null | undefined) ?? null

/** Without the scroll bar. */
export const viewOf = ({ documentElement }: Document) => ({
  viewWidth: documentElement.clientWidth,
  viewHeight: documentElement.clientHeight,
})

export interface MeasuredElements {
  /** By the elements' ids, relative to the origin. */
  boxes: ReadonlyMap<string, Box>
  /** Where the origin's corner is now. */
  top: number
  left: number
}

/** Measures the elements once for each drag, since nothing but scrolling moves them meanwhile. */
export function createDragMeasure() {
  let held = { subject: {}, size: '', boxes: new Map<string, Box>() }
  return (origin: Element, subject: object): MeasuredElements => {
    const { top, left, width, height } = boxOf(origin)
    const size = `${width} ${height}`
    if (held.subject !== subject || held.size !== size) {
      const boxes = new Map<string, Box>()
      for (const node of origin.querySelectorAll<HTMLElement>('[data-element-id]')) {
        const id = node.dataset.elementId ?? ''
        const box = boxOf(node)
        // Of several nodes with one id, the first counts.
        if (!boxes.has(id)) boxes.set(id, { ...box, top: box.top - top, left: box.left - left })
      }
      held = { subject, size, boxes }
    }
    return { boxes: held.boxes, top, left }
  }
}

export const movedBy = (target: DropTarget | null, { top, left }: { top: number; left: number }): DropTarget | null =>
  target && { ...target, line: { ...target.line, top: target.line.top + top, left: target.line.left + left } }
