import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import type { KeyRequest } from '#main/keys/keyRequest.ts'

/** Who was signed in when some work with keys began. */
export interface SignedIn {
  /** Null for a person who has no practice yet. */
  practiceId: string | null
  sub: string | null
  /** This computer's device id for that practice and person, and where others seal keys to. */
  deviceId: string | null
  devicePublicKeyB64: string | null
  /** Rejects once the session has ended, before anything is sent and before an answer is used. */
  request: KeyRequest
  ended: () => boolean
}

/** Null when nobody is signed in. */
export type WhoIsSignedIn = () => Promise<SignedIn | null>

/** Keys of one person must never be asked for, or kept, in the name of the next: work that outlives its session stops. */
export function signedInAs(who: Omit<SignedIn, 'request' | 'ended'>, request: KeyRequest): SignedIn {
  const isCurrent = sessionEpoch.guard()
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
