// The outline of a speech bubble, in CSS pixels.

const BUBBLE_RADIUS = 16
const TAIL_SCALE = 0.61
const TAIL_REACH = 8 * TAIL_SCALE
const TAIL_DROP = 2.6 * TAIL_SCALE
export const STROKE = 0.75

export type BubbleSide = 'left' | 'right'

const bubbleRadius = (width: number, height: number): number =>
  Math.max(0, Math.min(BUBBLE_RADIUS, height / 2, width / 2))

export const pathNumber = (value: number): string => String(Math.round(value * 100) / 100)

/** SVG path data. The tail sits at the bottom corner on the speaker's side; a left bubble mirrors a right one. */
export function bubblePath(w: number, h: number, { side, tail }: { side: BubbleSide; tail: boolean }): string {
  const r = bubbleRadius(w, h)
  const s = TAIL_SCALE
  const x = (value: number) => pathNumber(side === 'right' ? value : w - value)
  const point = (px: number, py: number) => `${x(px)} ${pathNumber(py)}`
  const arcTo = (px: number, py: number) =>
    `A${pathNumber(r)} ${pathNumber(r)} 0 0 ${side === 'right' ? 1 : 0} ${point(px, py)}`
  const speakerCorner = tail
    ? [
        `V${pathNumber(Math.max(r, h - 12 * s))}`,
        `C${point(w + s, h - 5 * s)} ${point(w + 4 * s, h - 0.5 * s)} ${point(w + 8 * s, h + s)}`,
        `C${point(w + 3 * s, h + 2.6 * s)} ${point(w - 5 * s, h + 2.3 * s)} ${point(w - 10 * s, h)}`,
      ]
    : [`V${pathNumber(h - r)}`, arcTo(w - r, h)]
  return [
    `M${point(r, 0)}`,
    `H${x(w - r)}`,
    arcTo(w, r),
    ...speakerCorner,
    `H${x(r)}`,
    arcTo(0, h - r),
    `V${pathNumber(r)}`,
    arcTo(r, 0),
    'Z',
  ].join('')
}

/** A drawing surface with room for stroke and tail. The bubble's top-left corner lies at (dx, pad) inside it. */
export function bubbleCanvas(w: number, h: number, side: BubbleSide, stroke = STROKE) {
  const pad = Math.ceil(stroke)
  const reach = Math.ceil(TAIL_REACH) + pad
  return { width: w + reach + pad, height: h + Math.ceil(TAIL_DROP) + 2 * pad, dx: side === 'left' ? reach : pad, pad }
}
