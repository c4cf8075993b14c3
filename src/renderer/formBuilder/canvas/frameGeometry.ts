// Overlays lie in a box of the frame's own size, so they use the coordinates of its viewport as they are.
import type { Box } from '#renderer/formBuilder/page/dragging.ts'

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

/** Every element's box by its id, of the first node that carries it. */
export function elementBoxes(root: ParentNode): Map<string, Box> {
  const boxes = new Map<string, Box>()
  for (const node of root.querySelectorAll<HTMLElement>('[data-element-id]')) {
    const id = node.dataset.elementId ?? ''
    if (!boxes.has(id)) boxes.set(id, boxOf(node))
  }
  return boxes
}
