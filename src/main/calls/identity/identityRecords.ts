/*
 * Turns server responses about line logins into a small set of results, and those into what
 * callers and the page use. A response is first read as a login; what fails that is then sorted
 * into an old server, a computer that isn't linked, or a general failure with status and code.
 * Other code decides by that status and code whether to wait, retry or keep an earlier login, so
 * both are passed on unchanged.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { RingIdentityResult, SipCredentials } from '#shared/calls/calls.ts'
import { errorIn, idOf, isRecordObject, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * Applies when the response gives no positive lifetime.
 */
const DEFAULT_TTL_S = 86_400

/** This computer's own login on one line. */
export interface LineIdentity {
  lineId: string
  sipUsername: string
  token: string
  /**
   * In milliseconds, on the same clock as the time passed in when the response was read.
   */
  expiresAt: number
  telnyxNumber: string | null
}

interface Unavailable {
  kind: 'unavailable'
  /** 0 without an HTTP response. */
  status: number
  code: string | null
}

type Obtained = { kind: 'ok'; identity: LineIdentity }

export type IdentityResult = Obtained | { kind: 'old_server' } | { kind: 'not_linked' } | Unavailable

export type CredentialPurpose = 'emergency' | undefined

/** Whether calls ring on this computer. A null line means every line. */
export type RingOnlyChange = { lineId: string; stopped: true; code: string } | { lineId: string | null; stopped: false }

export const unavailable = (status: number, code: string | null): Unavailable => ({ kind: 'unavailable', status, code })

export function loginFromApi(lineId: string, { status, data }: ApiResponse, now: number): Obtained | Unavailable {
  const body = recordOf(data)
  const [sipUsername, token] = [textOrNull(body.sip_username), textOrNull(body.login_token)]
  // A 200 without a username or token is a failure too and keeps its status of 200, so it counts
  // as neither transient nor refused.
  if (status !== 200 || !sipUsername || !token) return unavailable(status, textOrNull(errorIn(data).code))
  const seconds = numberOrNull(body.expires_in) ?? 0
  // The lifetime arrives in seconds: 3600 at time 1000 gives 3,601,000. A missing, zero or
  // negative one gives 86,401,000.
  const expiresAt = now + (seconds > 0 ? seconds : DEFAULT_TTL_S) * 1000
  return {
    kind: 'ok',
    identity: { lineId, sipUsername, token, expiresAt, telnyxNumber: textOrNull(body.telnyx_number) },
  }
}

export function identityFromApi(lineId: string, response: ApiResponse, now: number): IdentityResult {
  const result = loginFromApi(lineId, response, now)
  if (result.kind === 'ok') return result
  // Only a 404 without a code means that the server doesn't know the route. With a code, such as
  // LINE_NOT_FOUND, it is an ordinary failure.
  if (result.status === 404 && !result.code) return { kind: 'old_server' }
  return result.status === 403 && result.code === 'DEVICE_NOT_LINKED' ? { kind: 'not_linked' } : result
}

export function isTransientFailure(result: IdentityResult): boolean {
  if (result.kind !== 'unavailable') return false
  const { status, code } = result
  // Without a response only network trouble is transient. NO_DEVICE and SIGNED_OUT also have
  // status 0, but are not.
  if (status === 0) return code === null || code === 'NETWORK' || code === 'TIMEOUT'
  return status >= 500 || [408, 428, 429].includes(status)
}

export function identityCreds({ sipUsername, token, telnyxNumber, expiresAt }: LineIdentity): SipCredentials {
  return { sipUsername, token, telnyxNumber: telnyxNumber ?? '', authType: 'token', identity: true, expiresAt }
}

export function ringIdentityResult(result: IdentityResult): RingIdentityResult {
  if (result.kind === 'ok') return { status: 'ok', creds: identityCreds(result.identity) }
  if (result.kind === 'old_server') return { status: 'legacy' }
  if (result.kind === 'not_linked') return { status: 'not_linked' }
  const transient = isTransientFailure(result)
  // A 503 is transient and so gives no retry, a 404 with a code does, and a 403 gives neither.
  return { status: 'unavailable', transient, retry: !transient && result.status !== 403 }
}

/** The line's shared login. */
export function sipCredentialsFromApi(body: unknown): SipCredentials | null {
  const { data } = recordOf(body)
  if (!isRecordObject(data)) return null
  const credentialId = idOf(data.credential_id) ?? idOf(data.connection_id)
  // Missing values are left out of the result and not set to null. The token also decides the
  // authentication type when the response names none.
  const [sipPassword, token] = [textOrNull(data.sip_password), textOrNull(data.token)]
  return {
    ...(credentialId && { credentialId }),
    sipUsername: textOf(data.sip_username),
    ...(sipPassword && { sipPassword }),
    ...(token && { token }),
    telnyxNumber: textOf(data.telnyx_number),
    authType: textOrNull(data.auth_type) ?? (token ? 'token' : 'credential'),
  }
}
