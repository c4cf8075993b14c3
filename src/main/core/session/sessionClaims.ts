import { isRecordObject, textOrNull } from '#shared/read.ts'

/** The claims of a session token, only read: its signature is the service's to check. */
export function decodeJwtPayload(token: string): Record<string, unknown> | null {
  const payload = token.split('.')[1]
  if (payload === undefined) return null
  try {
    const claims: unknown = JSON.parse(Buffer.from(payload, 'base64url').toString())
    return isRecordObject(claims) ? claims : null
  } catch {
    return null
  }
}

/** The person whom a token belongs to. */
export function tokenSub(token: string | null | undefined): string | null {
  return textOrNull(decodeJwtPayload(token ?? '')?.sub)
}
