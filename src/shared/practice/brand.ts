import { textOf } from '#shared/values/read.ts'

/** For a practice that has chosen no colour. */
export const DEFAULT_BRAND_COLOR = '#3F6E5E'

const BRAND_COLOR_RE = /^#[\da-f]{6}$/i

export const normalizeBrandColor = (value: unknown): string | undefined =>
  BRAND_COLOR_RE.exec(textOf(value).trim())?.[0]

/** Ready-made colours, on each of which white text is easy to read. */
export const BRAND_SWATCHES = [
  DEFAULT_BRAND_COLOR,
  '#2B6F77',
  '#2F6DB5',
  '#5B4FA8',
  '#8A3F6B',
  '#A6402F',
  '#8A5A00',
  '#3C4A57',
] as const

/** "#2F6DB5" for the six digits of a colour field, and nothing while it holds fewer. */
export const hexFromField = (digits: string): string | null =>
  /^[\da-f]{6}$/i.test(digits) ? `#${digits.toUpperCase()}` : null

/** The relative luminance of WCAG 2. */
function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(color.slice(at, at + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** What WCAG 2 asks of text. */
export const MIN_CONTRAST = 4.5

/** From 1, for equal colours, to 21. Both are "#" and six digits. */
export function contrastOf(one: string, other: string): number {
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

export const readableWithWhite = (color: string): boolean => contrastOf(color, '#FFFFFF') >= MIN_CONTRAST
