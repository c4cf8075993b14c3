import { isAscii } from 'node:buffer'
import { randomUUID } from 'node:crypto'

const LARGE = 1_000_000
const LONG = 10_000
const BACKSLASH = 0x5c
const COLON = 0x3a

/**
 * Parses JSON that may carry tens of megabytes of base64 audio and pictures. Long strings are copied without being
 * scanned, which would block the event loop.
 */
export function parseLargeJson(json: Buffer): unknown {
  const mark = randomUUID()
  const copied: string[] = []
  let rest = ''
  let from = 0
  // Where most strings are short, searching for long ones costs more than it saves.
  let looks = json.length < LARGE ? 0 : json.length / 1000
  while (looks > 0) {
    looks -= 1
    const open = json.indexOf('"', from)
    const close = open < 0 ? -1 : endOfText(json, open + 1)
    if (close < 0) break
    const text = json.subarray(open + 1, close)
    const isValue = json[close + 1] !== COLON
    const asItIs = text.length > LONG && isValue && isAscii(text) && !text.includes(BACKSLASH)
    rest += json.toString('utf8', from, asItIs ? open + 1 : close + 1)
    if (asItIs) rest += `${mark}${copied.push(text.toString('latin1')) - 1}"`
    from = close + 1
  }
  rest += json.toString('utf8', from)
  if (copied.length === 0) return JSON.parse(rest)
  return JSON.parse(rest, (_key, value: unknown) =>
    typeof value === 'string' && value.startsWith(mark) ? copied[Number(value.slice(mark.length))] : value,
  )
}

function endOfText(json: Buffer, start: number): number {
  for (let end = json.indexOf('"', start); end >= 0; end = json.indexOf('"', end + 1)) {
    let before = end
    while (before > start && json[before - 1] === BACKSLASH) before -= 1
    if ((end - before) % 2 === 0) return end
  }
  return -1
}
