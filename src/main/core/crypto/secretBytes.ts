import sodium from 'sodium-native'

// Private keys never become JavaScript strings, which can't be wiped: base64 and JSON are written and read here as
// bytes. Whoever creates such bytes zeroes them; whoever stores a key keeps its own copy.

const LETTERS = Buffer.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/')
const VALUES = new Int8Array(256).fill(-1)
LETTERS.forEach((letter, value) => (VALUES[letter] = value))
VALUES[0x2d] = 62 // "-"
VALUES[0x5f] = 63 // "_"

const [QUOTE, BACKSLASH, COLON, EQUALS] = [0x22, 0x5c, 0x3a, 0x3d]
const isSpace = (byte: number | undefined) => byte === 0x20 || byte === 0x0a || byte === 0x0d || byte === 0x09

export function zero(...secrets: (Uint8Array | null | undefined)[]): void {
  for (const secret of secrets) {
    if (secret && secret.length > 0) sodium.sodium_memzero(Buffer.from(secret.buffer, secret.byteOffset, secret.length))
  }
}

/**
 * A buffer for a secret. Ordinary small buffers live in the engine's heap, where garbage collection leaves copies
 * behind.
 */
export const secretBuffer = (length: number): Buffer<ArrayBuffer> => Buffer.from(new ArrayBuffer(length))

export function copyOf(secret: Uint8Array): Buffer<ArrayBuffer> {
  const copy = secretBuffer(secret.length)
  copy.set(secret)
  return copy
}

export function secretToB64(secret: Uint8Array): Buffer {
  const text = secretBuffer(Math.ceil(secret.length / 3) * 4).fill(EQUALS)
  let at = 0
  for (let i = 0; i < secret.length; i += 3) {
    const [a = 0, b, c] = [secret[i], secret[i + 1], secret[i + 2]]
    const bits = (a << 16) | ((b ?? 0) << 8) | (c ?? 0)
    text[at++] = LETTERS[bits >> 18] ?? 0
    text[at++] = LETTERS[(bits >> 12) & 63] ?? 0
    if (b !== undefined) text[at] = LETTERS[(bits >> 6) & 63] ?? 0
    at++
    if (c !== undefined) text[at] = LETTERS[bits & 63] ?? 0
    at++
  }
  return text
}

/** Reads either alphabet, padded or not; null for anything else. */
export function secretFromB64(text: Uint8Array): Buffer | null {
  let end = text.length
  while (end > 0 && (text[end - 1] === EQUALS || isSpace(text[end - 1]))) end--
  if (end === 0 || end % 4 === 1) return null
  const secret = secretBuffer(Math.floor((end * 3) / 4))
  let bits = 0
  let held = 0
  let at = 0
  for (let i = 0; i < end; i++) {
    const value = VALUES[text[i] ?? 0] ?? -1
    if (value < 0) {
      zero(secret)
      return null
    }
    bits = ((bits << 6) | value) & 0xffff
    held += 6
    if (held >= 8) {
      held -= 8
      secret[at++] = (bits >> held) & 255
    }
  }
  return secret
}

/** JSON in which every byte array, such as a private key, is written as a base64 string. */
export function secretJson(value: unknown): Buffer {
  const parts: Uint8Array[] = []
  const write = (text: string) => parts.push(Buffer.from(text))
  const add = (item: unknown) => {
    if (item instanceof Uint8Array) {
      write('"')
      parts.push(secretToB64(item))
      write('"')
    } else if (Array.isArray(item)) {
      item.forEach((element, at) => {
        write(at === 0 ? '[' : ',')
        add(element)
      })
      write(item.length === 0 ? '[]' : ']')
    } else if (typeof item === 'object' && item !== null) {
      const members = Object.entries(item).filter(([, member]) => member !== undefined)
      members.forEach(([name, member], at) => {
        write(`${at === 0 ? '{' : ','}${JSON.stringify(name)}:`)
        add(member)
      })
      write(members.length === 0 ? '{}' : '}')
    } else write(JSON.stringify(item ?? null))
  }
  add(value)

  const json = secretBuffer(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    json.set(part, at)
    at += part.length
  }
  zero(...parts)
  return json
}

/** Parses decrypted JSON. The parser's own error quotes its input, which would then end up in a log. */
export function readJson(json: Buffer | string): unknown {
  try {
    return JSON.parse(json.toString())
  } catch {
    throw new Error('invalid_json')
  }
}

/**
 * Parses JSON whose members named "priv" are private keys: they arrive as bytes, or as null when they aren't base64.
 * The text itself is zeroed.
 */
export function readSecretJson(json: Buffer): unknown {
  const secrets: (Buffer | null)[] = []
  const parts: Uint8Array[] = []
  try {
    let kept = 0
    let previous = ''
    for (let at = 0; at < json.length; at++) {
      if (json[at] !== QUOTE) {
        if (!isSpace(json[at]) && json[at] !== COLON) previous = ''
        continue
      }
      const end = endOfText(json, at)
      let next = end + 1
      while (isSpace(json[next])) next++
      if (json[next] === COLON) previous = end - at === 5 ? json.toString('latin1', at + 1, end) : ''
      else if (previous === 'priv') {
        const text = unescaped(json.subarray(at + 1, end))
        secrets.push(secretFromB64(text))
        zero(text)
        parts.push(json.subarray(kept, at), Buffer.from(`"${secrets.length - 1}"`))
        kept = end + 1
        previous = ''
      }
      at = end
    }
    parts.push(json.subarray(kept))
    return JSON.parse(Buffer.concat(parts).toString('utf8'), (name, value: unknown) =>
      name === 'priv' && typeof value === 'string' ? secrets[Number(value)] : value,
    )
  } catch {
    // The parser's own message quotes the text.
    zero(...secrets)
    throw new Error('invalid_json')
  } finally {
    zero(json)
  }
}

function endOfText(json: Buffer, start: number): number {
  for (let at = start + 1; at < json.length; at++) {
    if (json[at] === BACKSLASH) at++
    else if (json[at] === QUOTE) return at
  }
  throw new Error('invalid_json')
}

/** Some writers put a backslash before each slash, others write "=" and "+" as code points. */
function unescaped(text: Uint8Array): Buffer {
  const plain = secretBuffer(text.length)
  let length = 0
  for (let at = 0; at < text.length; at++) {
    let byte = text[at] ?? 0
    if (byte === BACKSLASH) {
      byte = text[++at] ?? 0
      if (byte === 0x75) {
        byte = Number.parseInt(Buffer.from(text.subarray(at + 1, at + 5)).toString('latin1'), 16) & 0x7f
        at += 4
      }
    }
    plain[length++] = byte
  }
  return plain.subarray(0, length)
}

/** Zeroes every byte array in a parsed value, however deep. */
export function zeroWithin(value: unknown): void {
  if (value instanceof Uint8Array) zero(value)
  else if (typeof value === 'object' && value !== null) Object.values(value).forEach(zeroWithin)
}
