const MAX_CHARACTERS = 254
const ALLOWED = String.raw`[^\s@<>()[\]\\,;:"]`
const CLIENT_EMAIL = new RegExp(`^${ALLOWED}+@${ALLOWED}+\\.${ALLOWED}{2,}$`)

/** A client's address that can be written to, with its letters as given; nothing for any other value. */
export function cleanClientEmail(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const email = value.trim()
  if (email.length > MAX_CHARACTERS || /[\p{Cc}\p{Cf}]/u.test(email)) return undefined
  return CLIENT_EMAIL.test(email) ? email : undefined
}
