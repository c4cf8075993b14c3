/** Standard base64 with padding, as every key is written. Never for a private key: a string can't be wiped. */
export function toB64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
}

/** Reads either alphabet, padded or not, with white space around it. */
export function fromB64(text: string): Buffer {
  const body = text.trim()
  let { length } = body
  while (body[length - 1] === '=') length -= 1
  const bytes = Buffer.from(body, 'base64')
  // The decoder skips what isn't base64, and then gives less. Of a letter like "Ł" it reads the low byte, an "A".
  const isAscii = Buffer.byteLength(body) === body.length
  if (!isAscii || length % 4 === 1 || bytes.length !== Math.floor((length * 3) / 4)) throw new Error('invalid_base64')
  return bytes
}

/** The same for short values that others sent, such as keys; null instead of an error. */
export function fromB64Loose(text: unknown): Buffer | null {
  if (typeof text !== 'string' || text === '' || text.length > 400 || /\s/.test(text)) return null
  try {
    return fromB64(text)
  } catch {
    return null
  }
}

/** Accepts only the canonical encoding. */
export function decodeStrict(text: unknown, length: number): Buffer | null {
  const bytes = fromB64Loose(text)
  return bytes?.length === length && toB64(bytes) === text ? bytes : null
}

export function normaliseKeyB64(text: unknown, length = 32): string | null {
  const bytes = fromB64Loose(text)
  return bytes?.length === length ? toB64(bytes) : null
}

export function sameKey(one: unknown, other: unknown): boolean {
  const key = normaliseKeyB64(one)
  return key !== null && key === normaliseKeyB64(other)
}
