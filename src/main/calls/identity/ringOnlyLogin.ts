/*
 * Logs one line in without a session, by answering a challenge from the service with the device
 * key. The steps depend on each other: the last sign-in gives the person and practice, those give
 * the device id, the challenge gives what has to be proved, and the proof is traded for the login.
 * Each early return has the same shape as an answer of the service, so a caller reads refusals
 * from here and from there alike.
 */
import type { ApiClient, ApiResponse } from '#main/core/api/makeClient.ts'
import { ringLoginTranscript } from '#main/core/session/ringLogin.ts'
import { errorIn, recordOf, textOrNull } from '#shared/values/read.ts'

export interface RingOnlyLoginDeps {
  client: ApiClient
  /** The last session's person and practice, unless they signed out. */
  endedSignIn: () => Promise<{ sub: string; practiceId: string } | null>
  sessionIsUnreadable: () => Promise<boolean>
  sessionWasRevoked: () => boolean
  deviceIdFor: (practiceId: string, sub: string) => string | null
  proof: (
    practiceId: string,
    deviceId: string,
    serverKey: string,
    transcript: string,
    sub: string,
  ) => Promise<string | null>
  deviceRevoked: (scope: { practiceId: string; sub: string }) => void
}

const failure = (status: number, code: string): ApiResponse => ({ status, data: { error: { code } } })

/** A login for one line that needs no session: this computer proves that it holds its device key. */
export function createRingOnlyLogin(deps: RingOnlyLoginDeps) {
  const post = (path: string, body: object) => deps.client(path, { method: 'POST', body })

  return async (lineId: string): Promise<ApiResponse> => {
    const signIn = await deps.endedSignIn()
    // Nothing has been sent yet at this point. A session that can't be read gets its own code, so
    // that it isn't taken for a sign-in that never was.
    if (!signIn) return failure(0, (await deps.sessionIsUnreadable()) ? 'SESSION_UNREADABLE' : 'NO_SESSION')
    if (deps.sessionWasRevoked()) return failure(403, 'SESSION_REVOKED')
    const { sub, practiceId } = signIn
    const deviceId = deps.deviceIdFor(practiceId, sub)
    if (!deviceId) return failure(0, 'NO_DEVICE')

    const challenge = await post('/devices/ring-login/challenge', { device_id: deviceId, sub })
    // A 404 becomes a 403 with its own code. Other unusable answers go back as they came, even a
    // 200 that lacks the id or the key.
    if (challenge.status === 404) return failure(403, 'RING_ONLY_UNSUPPORTED')
    const challengeId = textOrNull(recordOf(challenge.data).challenge_id)
    const serverKey = textOrNull(recordOf(challenge.data).server_public_key)
    if (challenge.status !== 200 || !challengeId || !serverKey) return challenge

    const proof = await deps.proof(
      practiceId,
      deviceId,
      serverKey,
      ringLoginTranscript(challengeId, sub, deviceId),
      sub,
    )
    if (!proof) return failure(0, 'NO_DEVICE_KEY')
    const login = await post('/devices/ring-login', {
      challenge_id: challengeId,
      device_id: deviceId,
      sub,
      line_id: lineId,
      proof,
    })
    // Only this code marks the device as revoked. Another 403 is just returned.
    if (login.status === 403 && errorIn(login.data).code === 'DEVICE_REVOKED') deps.deviceRevoked(signIn)
    return login
  }
}
