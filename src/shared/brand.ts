import { textOf } from './read.ts'

/** For a practice that has chosen no colour. */
export const DEFAULT_BRAND_COLOR = '#3F6E5E'

const BRAND_COLOR_RE = /^#[\da-f]{6}$/i

export const normalizeBrandColor = (value: unknown): string | undefined =>
  BRAND_COLOR_RE.exec(textOf(value).trim())?.[0]
