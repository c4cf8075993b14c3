import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import type { KeyRequest } from '#main/keys/keyRequest.ts'

/** The session in which a key operation began. */
export interface SignedIn {
  /** Null for a person who has no practice yet. */
  practiceId: string | null
  sub: string | null
  /** This computer's device id and public key for that practice and person. */
  deviceId: string | null
  devicePublicKeyB64: string | null
  /** Rejects once the session has ended, before anything is sent and before an answer is used. */
  request: KeyRequest
  ended: () => boolean
}

/** Null when nobody is signed in. */
export type WhoIsSignedIn = () => Promise<SignedIn | null>

/**
 * Binds work to one session, so that one person's keys are never requested or stored in the name of the next.
 * `isCurrent` is a guard from before the session was read, if that took an await.
 */
export function signedInAs(
  who: Omit<SignedIn, 'request' | 'ended'>,
  request: KeyRequest,
  isCurrent = sessionEpoch.guard(),
): SignedIn {
  const orEnd = (answer?: ApiResponse) => {
    if (!isCurrent()) throw new Error('SESSION_ENDED_MEANWHILE')
    return answer as ApiResponse
  }
  return {
    ...who,
    request: async (path, call) => {
      orEnd()
      return orEnd(await request(path, call))
    },
    ended: () => !isCurrent(),
  }
}
