import { PHONE } from '#shared/files/diagnosticsFields.ts'

const REDACT_KEYS = new Set([
  'token',
  'access_token',
  'kivo_access_token',
  'refresh_token',
  'id_token',
  'authorization',
  'encrypted_token',
  'device_code',
  'user_code',
  'private_key',
  'embed_secret',
  'payload',
  'invite_url',
])

// Links that invite a client to a secure chat carry their key behind the "#".
const KEY_FRAGMENT = /#k=[^\s"'&]+/g
// The look-behind keeps a long word without an "@" from being tried again at each of its letters.
const EMAIL = /(?<![a-z0-9._%+-])[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi
// The JSON parser quotes what it read, and a file error its path, which may be named after a client.
const QUOTED_JSON = /(Unexpected token )[^]*/
const QUOTED_PATH = /(\bE[A-Z]+: [^']{1,80})'[^]*/

export function redactFragmentKey(text: string): string {
  return text.replace(KEY_FRAGMENT, '#k=[redacted]')
}

export function redactString(text: string): string {
  return redactFragmentKey(text)
    .replace(QUOTED_JSON, '$1[redacted_json]')
    .replace(QUOTED_PATH, '$1[redacted_path]')
    .replace(EMAIL, '[redacted_email]')
    .replace(PHONE, '[redacted_phone]')
}

/** A copy without credentials, keys and clients' contact details. */
export function sanitize(value: unknown): unknown {
  return sanitized(value, [])
}

function sanitized(value: unknown, around: object[]): unknown {
  if (typeof value === 'string') return redactString(value)
  if (typeof value !== 'object' || value === null) return value
  if (around.includes(value)) return '[circular]'
  const within = [...around, value]
  if (Array.isArray(value)) return value.map((item) => sanitized(item, within))
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, REDACT_KEYS.has(key) ? '[redacted]' : sanitized(item, within)]),
  )
}
