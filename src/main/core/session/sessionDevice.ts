import type { HttpRequest } from '#main/core/api/httpRequest.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { textOrNull } from '#shared/values/read.ts'

import { decodeJwtPayload } from './sessionClaims.ts'

const RELEASE_LIMIT_MS = 5000

export interface SessionDeviceDeps {
  ownDeviceIdFor: (practiceId: string, sub: string | null) => string | null
  /** Not the API client: whatever the service answers here says nothing about the session that is signed in. */
  request: HttpRequest
  apiUrl: string
  now: () => number
  info: LogEvent
}

/** This computer's device identity for the person and practice of a token, which need not be the current session's. */
export function createSessionDevice({ ownDeviceIdFor, request, apiUrl, now, info }: SessionDeviceDeps) {
  function deviceIdForToken(token: string | null | undefined): string | null {
    const claims = decodeJwtPayload(token ?? '')
    const practiceId = textOrNull(claims?.practice_id)
    return practiceId && ownDeviceIdFor(practiceId, textOrNull(claims?.sub))
  }

  function deviceHeaderFor(token: string | null | undefined): Record<string, string> {
    const deviceId = deviceIdForToken(token)
    return deviceId ? { 'X-Kivo-Device-Id': deviceId } : {}
  }

  /** Tells the service that this computer is done with the session. Never rejects. */
  async function releaseSession(token: string | null | undefined): Promise<void> {
    const exp = decodeJwtPayload(token ?? '')?.exp
    const header = deviceHeaderFor(token)
    if (!token || (typeof exp === 'number' && exp * 1000 <= now()) || !header['X-Kivo-Device-Id']) return
    try {
      const { status } = await request(`${apiUrl}/devices/me/release`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}`, ...header },
        body: '{}',
        signal: AbortSignal.timeout(RELEASE_LIMIT_MS),
      })
      if (status < 200 || status >= 300) info('session_release_refused', { status })
    } catch (error) {
      info('session_release_failed', { error: String(error) })
    }
  }

  return { deviceIdForToken, deviceHeaderFor, releaseSession }
}
