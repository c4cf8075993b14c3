/*
 * Offers and checks colours for a button whose label is white: the suggested list and a typed
 * colour go through the same contrast test, readableWithWhite.
 */
import {
  BRAND_SWATCHES,
  contrastOf,
  DEFAULT_BRAND_COLOR,
  hexFromField,
  normalizeBrandColor,
  readableWithWhite,
} from '#shared/practice/brand.ts'

export function buttonColourChoices(practiceColor: string | null): string[] {
  const colours = [normalizeBrandColor(practiceColor), DEFAULT_BRAND_COLOR, ...BRAND_SWATCHES]
    .filter((colour) => colour !== undefined)
    .map((colour) => colour.toUpperCase())
  // Capitals let the Set drop a colour that comes twice. It keeps the first place, so the
  // practice's own colour leads when it is readable.
  return [...new Set(colours)].filter(readableWithWhite)
}

export type CheckedColour = { ok: true; value: string } | { ok: false; message: string }

export function checkButtonColour(typed: string): CheckedColour {
  const value = hexFromField(typed.trim().replace(/^#/, ''))
  if (!value) return { ok: false, message: 'Type a colour as six hex digits, like 2F6DB5.' }
  if (readableWithWhite(value)) return { ok: true, value }
  const ratio = contrastOf(value, '#FFFFFF').toFixed(1)
  return {
    ok: false,
    message: `White text is hard to read on this colour (${ratio}:1; it needs 4.5:1). Pick a darker colour.`,
  }
}
