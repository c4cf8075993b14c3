const MAX_CHARACTERS = 254
const ALLOWED = String.raw`[^\s@<>()[\]\\,;:"]`
const CLIENT_EMAIL = new RegExp(`^${ALLOWED}+@${ALLOWED}+\\.${ALLOWED}{2,}$`)

/** A client's e-mail address with its case preserved; nothing if it isn't valid. */
export function cleanClientEmail(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const email = value.trim()
  if (email.length > MAX_CHARACTERS || /[\p{Cc}\p{Cf}]/u.test(email)) return undefined
  return CLIENT_EMAIL.test(email) ? email : undefined
}
