// Turns a pointer position into a place in the form's layout. Pure geometry: both canvases bring their own boxes.
import type { Box, DropTarget } from '#renderer/formBuilder/page/dragging.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { refusal, type DragSubject } from '#renderer/formspec/edit/refusal.ts'
import { without } from '#renderer/formspec/edit/tree.ts'
import { isRow } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { treeOf, type LayoutNode } from '#shared/formspec/layoutTree.ts'

/** So near to a container's top or bottom edge, a drop goes beside it rather than into it. */
const EDGE = 12
/** Between the indicator and the only element next to it. */
const LINE_GAP = 8
const EMPTY_SLOT_MIN = 48
const LINE_WIDTH = 2
const MARGIN = 4
/** A box that takes at least this share of its container's width fills a line of its own. */
const FULL_SHARE = 0.75

interface Point {
  x: number
  y: number
}

/** The bottom of the title block and the top of the send button, where there are any. */
interface PageEdges {
  top?: number | undefined
  bottom?: number | undefined
}

const right = ({ left, width }: Box) => left + width
const bottom = ({ top, height }: Box) => top + height
const centre = (box: Box): Point => ({ x: box.left + box.width / 2, y: box.top + box.height / 2 })
const midway = (one: number, other: number) => (one + other) / 2

function onSameLine(one: Box, other: Box): boolean {
  const shared = Math.min(bottom(one), bottom(other)) - Math.max(one.top, other.top)
  return shared > Math.min(one.height, other.height) / 2
}

function around(boxes: Box[]): Box | null {
  if (boxes.length === 0) return null
  const [top, left] = [Math.min(...boxes.map((box) => box.top)), Math.min(...boxes.map((box) => box.left))]
  return {
    top,
    left,
    width: Math.max(...boxes.map(right)) - left,
    height: Math.max(...boxes.map(bottom)) - top,
  }
}

const vertical = (x: number, top: number, height: number): DropTarget['line'] => ({
  orientation: 'vertical',
  top,
  left: x - LINE_WIDTH / 2,
  width: LINE_WIDTH,
  height,
})

function hostAt(nodes: LayoutNode[], rects: ReadonlyMap<string, Box>, { x, y }: Point): LayoutNode | null {
  const found = nodes.find(({ id, children }) => {
    const box = children && rects.get(id)
    return box && x >= box.left && x <= right(box) && y >= box.top + EDGE && y <= bottom(box) - EDGE
  })
  return found ? (hostAt(found.children ?? [], rects, { x, y }) ?? found) : null
}

/** Whether the point lies beyond the box in reading order. */
function isPast(box: Box, frame: Box, { x, y }: Point): boolean {
  if (bottom(box) < y) return true
  if (box.top > y) return false
  return box.width >= frame.width * FULL_SHARE ? y > centre(box).y : x > centre(box).x
}

interface Gap {
  before: Box | undefined
  after: Box | undefined
  frame: Box
}

function lineInRow({ before, after, frame }: Gap): DropTarget['line'] {
  const x =
    before && after ? midway(right(before), after.left) : before ? right(before) + MARGIN : (after?.left ?? 0) - MARGIN
  return vertical(x, frame.top, frame.height)
}

function lineInColumn({ before, after, frame }: Gap, isTopLevel: boolean, page: PageEdges): DropTarget['line'] {
  if (before && after && onSameLine(before, after)) {
    const top = Math.min(before.top, after.top)
    return vertical(midway(right(before), after.left), top, Math.max(bottom(before), bottom(after)) - top)
  }
  return {
    orientation: 'horizontal',
    top: height() - LINE_WIDTH / 2,
    left: frame.left,
    width: frame.width,
    height: LINE_WIDTH,
  }

  function height(): number {
    if (before && after) return midway(bottom(before), after.top)
    if (before) {
      const end = bottom(before)
      if (!isTopLevel) return Math.min(end + LINE_GAP, bottom(frame) - LINE_WIDTH)
      return page.bottom !== undefined && page.bottom > end ? midway(end, page.bottom) : end + LINE_GAP
    }
    const start = after?.top ?? frame.top
    return isTopLevel && page.top !== undefined && page.top < start ? midway(page.top, start) : start - LINE_GAP
  }
}

/** Null where the form has no element that a drop could go beside. */
export function dropTargetAt(
  spec: FormSpec,
  rects: ReadonlyMap<string, Box>,
  point: Point,
  subject: DragSubject,
  page: PageEdges = {},
): DropTarget | null {
  const whole = treeOf(spec)
  // What moves can neither receive the drop nor stand beside it.
  const tree = 'move' in subject ? without(whole, subject.move) : whole
  const boxOf = ({ id }: LayoutNode) => rects.get(id)
  const host = hostAt(tree, rects, point)
  const siblings = host?.children ?? tree
  const frame = host ? boxOf(host) : around(whole.flatMap((node) => boxOf(node) ?? []))
  if (!frame) return null

  const drawn = siblings.filter(boxOf)
  const boxes = drawn.flatMap((node) => boxOf(node) ?? [])
  const [first, second] = boxes
  const sideBySide = isRow(elementOf(spec, host?.id)) && (!first || !second || onSameLine(first, second))
  const passed = boxes.filter((box) => (sideBySide ? centre(box).x < point.x : isPast(box, frame, point))).length
  const gap = { before: boxes[passed - 1], after: boxes[passed], frame }

  const previous = drawn[passed - 1]
  const slot = { parent: host?.id ?? null, index: previous ? siblings.indexOf(previous) + 1 : 0 }
  const line = !first
    ? ({ orientation: 'box', ...frame } as const)
    : sideBySide
      ? lineInRow(gap)
      : lineInColumn(gap, host === null, page)
  return { slot, line, container: slot.parent, error: refusal(spec, subject, slot) }
}

/** For a form without elements: the room between its title and its send button. */
export function emptyFormTarget(body: Box | null, header: Box | null, page: { width: number }): DropTarget {
  return {
    slot: { parent: null, index: 0 },
    line: { orientation: 'box', ...emptyBand(body, header, page.width) },
    container: null,
    error: null,
  }
}

function emptyBand(body: Box | null, header: Box | null, pageWidth: number): Box {
  const beyond = 6
  if (!body) {
    if (!header) return { top: 8, left: 8, width: Math.max(0, pageWidth - 16), height: EMPTY_SLOT_MIN }
    const { left, width } = header
    return { top: bottom(header) + MARGIN, left: left - beyond, width: width + 2 * beyond, height: EMPTY_SLOT_MIN }
  }
  const from = header ? bottom(header) + MARGIN : body.top - EMPTY_SLOT_MIN - MARGIN
  const to = body.top - MARGIN
  const height = Math.max(to - from, EMPTY_SLOT_MIN)
  const top = Math.max(midway(from, to) - height / 2, header ? bottom(header) + 1 : -Infinity)
  return { top, left: body.left - beyond, width: body.width + 2 * beyond, height }
}

/** The visible part of a box, but never thinner than `min`, so that a line on the edge still shows. */
export function clipToFrame(box: Box, frame: { viewWidth: number; viewHeight: number }, min = 2): Box | null {
  const [top, left] = [Math.max(box.top, 0), Math.max(box.left, 0)]
  const height = Math.min(bottom(box), frame.viewHeight) - top
  const width = Math.min(right(box), frame.viewWidth) - left
  if (height < 0 || width < 0) return null
  return {
    top,
    left,
    width: Math.max(width, Math.min(min, box.width)),
    height: Math.max(height, Math.min(min, box.height)),
  }
}
