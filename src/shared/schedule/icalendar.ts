// The text format of calendar files (RFC 5545).
import { utf8Size } from '#shared/values/utf8Size.ts'

const LINE_OCTETS = 75

export const icsTime = (at: number): string => new Date(at).toISOString().replace(/[-:]|\.\d+/g, '')

/** Clients type their own names, so no kind of line break may start a property of its own. */
export const icsText = (text: string): string =>
  text
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/g, '\\n')
    .replace(/\p{Cc}/gu, '')

function folded(line: string): string {
  let [text, octets] = ['', 0]
  for (const character of line) {
    const size = utf8Size(character)
    if (octets + size > LINE_OCTETS) [text, octets] = [`${text}\r\n `, 1]
    text += character
    octets += size
  }
  return text
}

/** Empty lines are left out. */
export const icsFile = (lines: readonly string[]): string => lines.map((line) => line && `${folded(line)}\r\n`).join('')
