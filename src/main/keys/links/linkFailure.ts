import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { errorCodeIn } from '#shared/values/read.ts'

/** Someone who is signed in to a practice; this computer may not be registered yet. */
export type InPractice = SignedIn & { practiceId: string }

export async function inPractice(whoIsSignedIn: WhoIsSignedIn): Promise<InPractice> {
  const me = await whoIsSignedIn()
  if (!me?.practiceId) throw new Error('No active session')
  return me as InPractice
}

/** For calls that the screens make directly: rejects with the service's error message. */
export function orFail(action: string, answer: ApiResponse, warn: LogEvent): unknown {
  const { status, data } = answer
  if (succeeded(answer)) return data
  warn(`device_links_${action}_failed`, { status, code: errorCodeIn(answer.data) })
  throw new Error(apiErrorText(`device_links_${action}`, status, data))
}
