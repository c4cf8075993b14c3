// The text of a code field has one place for each box; a blank is an empty box.

export interface CodeChange {
  value: string
  /** The box that gets the focus. */
  focus: number
}

const digitsIn = (text: string) => text.replace(/\D/g, '')
export const padCode = (value: string, length: number): string => value.padEnd(length).slice(0, length)
export const isWholeCode = (value: string, length: number): boolean => digitsIn(value).length === length

const withPlace = (value: string, at: number, digit: string) => value.slice(0, at) + digit + value.slice(at + 1)

/** Null when nothing changes. */
export function typeDigit(value: string, at: number, received: string): CodeChange | null {
  const digit = digitsIn(received).at(-1)
  return digit ? { value: withPlace(value, at, digit), focus: Math.min(at + 1, value.length - 1) } : null
}

export function eraseDigit(value: string, at: number): CodeChange | null {
  if (value[at] !== ' ') return { value: withPlace(value, at, ' '), focus: at }
  return at > 0 ? { value: withPlace(value, at - 1, ' '), focus: at - 1 } : null
}

/** A pasted code fills the boxes from the first one, whichever had the focus. */
export function pasteDigits(text: string, length: number): CodeChange | null {
  const digits = digitsIn(text).slice(0, length)
  return digits ? { value: padCode(digits, length), focus: Math.min(digits.length, length - 1) } : null
}
