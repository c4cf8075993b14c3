/*
 * Shapes and checks phone answers by the mask and country of the question. The `#` signs of a mask
 * say how many digits it has room for, and a North American leading 1 is dropped when it exceeds
 * that room. Text that starts with “+” bypasses both mask and country.
 */
import type { InputElement } from '#shared/formspec/formSpec.ts'

export type PhoneFormat = InputElement['format']

const NANP = new Set(['US', 'CA'])

export const digitsOf = (text: string): string => text.replace(/\D/g, '')
/**
 * “###-####” splits into 8 pieces, hence 7 digits.
 */
export const maskDigits = (mask = ''): number => mask.split('#').length - 1
export const isNorthAmerican = (country = ''): boolean => NANP.has(country.toUpperCase())

/** The digits without North America's leading 1, when there are more than `room`. */
function nationalDigits(text: string, room: number, country: string | undefined): string {
  const digits = digitsOf(text)
  return isNorthAmerican(country) && digits.length > room && digits.startsWith('1') ? digits.slice(1) : digits
}

/** Digits beyond the mask are kept, so that a number that is too long is refused and not cut into another. */
export function applyPhoneMask(text: string, mask: string | undefined, country?: string): string {
  const room = maskDigits(mask)
  if (!mask || room === 0 || text.trim().startsWith('+')) return text
  let digits = nationalDigits(text, room, country)
  let shaped = ''
  for (const sign of mask) {
    // Stops as soon as the digits run out: “555” in “(###) ###-####” gives “(555”, with no bracket
    // after it.
    if (!digits) break
    shaped += sign === '#' ? digits.charAt(0) : sign
    if (sign === '#') digits = digits.slice(1)
  }
  return shaped + digits
}

export function isValidPhone(text: string, { mask, country, allow_incomplete }: PhoneFormat = {}): boolean {
  const count = digitsOf(text).length
  if (text.trim().startsWith('+')) return count >= 8 && count <= 15
  const room = maskDigits(mask)
  if (room > 0) {
    const national = nationalDigits(text, room, country).length
    return allow_incomplete ? national >= 1 && national <= room : national === room
  }
  if (isNorthAmerican(country)) return nationalDigits(text, 10, country).length === 10
  // Ten digits are the least; only GB has an upper limit here, of 11.
  return count >= 10 && (country?.toUpperCase() !== 'GB' || count <= 11)
}
