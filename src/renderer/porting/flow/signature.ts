import type { SignatureStroke } from '#shared/lines/porting.ts'

/** Width over height of the pad. */
export const SIGNATURE_ASPECT = 3

const MAX_POINTS = 3500
/** In widths and heights of the pad: anything shorter is a tap or a slip. */
const SHORTEST_SIGNATURE = 0.3

/** In units of the pad. */
export interface PadPoint {
  x: number
  y: number
}
export type PadStroke = readonly PadPoint[]

const fraction = (value: number, size: number) => Math.round(Math.min(Math.max(value / size, 0), 1) * 10_000) / 10_000

/** Thins a drawing to about `maxPoints`. Each stroke keeps its start and its end. */
export function normalizeStrokes(
  strokes: readonly PadStroke[],
  width: number,
  height: number,
  maxPoints = MAX_POINTS,
): SignatureStroke[] {
  const count = strokes.reduce((sum, { length }) => sum + length, 0)
  const step = Math.max(1, Math.ceil(count / maxPoints))
  return strokes
    .filter(({ length }) => length > 0)
    .map((stroke) =>
      stroke
        .filter((_point, index) => index % step === 0 || index === stroke.length - 1)
        .map(({ x, y }): [number, number] => [fraction(x, width), fraction(y, height)]),
    )
}

export function hasSignature(strokes: readonly SignatureStroke[]): boolean {
  let length = 0
  for (const stroke of strokes) {
    for (const [index, [x, y]] of stroke.entries()) {
      const [fromX, fromY] = stroke[index - 1] ?? [x, y]
      length += Math.hypot(x - fromX, y - fromY)
    }
  }
  // The sum of many short distances may fall short by a rounding error.
  return length >= SHORTEST_SIGNATURE - 1e-9
}

const bareName = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[^A-Za-z]/g, '')
    .toLowerCase()

/** Case, accents, spaces and punctuation make no difference. */
export const sameSignerName = (typed: string, required: string): boolean =>
  bareName(typed) !== '' && bareName(typed) === bareName(required)
