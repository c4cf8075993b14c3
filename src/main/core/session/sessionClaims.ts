import { isRecordObject, textOrNull } from '#shared/values/read.ts'

/** Decodes the claims of a session token without verifying it: the service checks the signature. */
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
