/*
 * Turns a drawn size into stroke widths, a trace height and a level of detail, using the tables in
 * the shared loader data.
 */
import { loaders, type BySize } from './loaders.ts'

export type LoaderVariant = 'bamboo' | 'trace' | 'wind'

/**
 * Takes the first match, so lists must run from small to large: size 20 skips the 16 entry and
 * gets 1.7 from the 24 one.
 */
const firstFor = (list: BySize, size: number) =>
  list.find(({ maxSize }) => maxSize === null || maxSize >= size)?.px ?? 2.1

export const loaderStrokePx = (size: number): number => firstFor(loaders.shared.strokePx, size)

export function traceStrokePx(size: number): { outline: number; feature: number } {
  const { outlinePx, featurePx } = loaders.trace.strokes
  return { outline: firstFor(outlinePx, size), feature: firstFor(featurePx, size) }
}

export const traceHeight = (size: number): number => Math.round((size * 58) / 66)

export function loaderDetail(variant: LoaderVariant, size: number): 'full' | 'small' {
  if (variant === 'trace') return size >= loaders.trace.faceFrom ? 'full' : 'small'
  return size < loaders[variant].smallBelow ? 'small' : 'full'
}
