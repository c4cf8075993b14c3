// The desktop shell has no transparent windows, so the window is exactly the card. Its page says how high that is.
import type { Rect } from '#shell/api.ts'

const WINDOW_WIDTH = 380
const CORNER_INSET = 24

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

function overlap(one: Rect, other: Rect): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y)
  return Math.max(0, width) * Math.max(0, height)
}

/** The work area that holds most of a window. The primary one comes first and wins a tie. */
const areaOf = (bounds: Rect, areas: Rect[]) => areas.toSorted((a, b) => overlap(b, bounds) - overlap(a, bounds))[0]

/** In the bottom-right corner of the main window or, when that isn't showing, of the primary display. */
export function cardPosition(height: number, anchor: Rect | null, areas: Rect[]): Rect {
  const area = (anchor ? areaOf(anchor, areas) : areas[0]) ?? anchor
  if (!area) return { x: CORNER_INSET, y: CORNER_INSET, width: WINDOW_WIDTH, height }
  const frame = anchor ?? area
  return {
    x: clamp(frame.x + frame.width - CORNER_INSET - WINDOW_WIDTH, area.x, area.x + area.width - WINDOW_WIDTH),
    y: clamp(frame.y + frame.height - CORNER_INSET - height, area.y, area.y + area.height - height),
    width: WINDOW_WIDTH,
    height,
  }
}

/** The card grows upwards, so that its buttons stay under the pointer. */
export function resizedCard(bounds: Rect, height: number, areas: Rect[]): Rect {
  const area = areaOf(bounds, areas)
  const y = bounds.y + bounds.height - height
  return { x: bounds.x, y: area ? clamp(y, area.y, area.y + area.height - height) : y, width: WINDOW_WIDTH, height }
}
