// Strokes are given in units of the 24-unit grid. Small icons get a heavier one, so that all sizes look equally dark.
export const MASTER_STROKE = 1.75

export type IconSize = number | string

export function sizeInPx(size: IconSize): number | null {
  const px = typeof size === 'number' ? size : Number(/^(\d+(?:\.\d+)?)(?:px)?$/.exec(size.trim())?.[1])
  return Number.isFinite(px) && px > 0 ? px : null
}

const roundTo = (value: number, steps: number) => Math.round(value * steps) / steps

export function autoStroke(size: IconSize): number {
  const px = sizeInPx(size)
  if (px === null) return MASTER_STROKE
  const rendered = Math.min(2, Math.max(1.25, MASTER_STROKE * (px / 24) ** 0.35))
  return roundTo((roundTo(rendered, 20) * 24) / px, 100)
}

export const filledStroke = (size: IconSize) => Math.min(autoStroke(size), MASTER_STROKE)
