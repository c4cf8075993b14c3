import { errorIn, oneOf, textOrNull } from '#shared/read.ts'

import { apiClient } from './api/apiClient.ts'
import { AnswerLostError, NotSentError } from './api/httpRequest.ts'
import { isLegalAnswer } from './api/legalHold.ts'
import type { ApiClient, ApiResponse, CallOptions } from './api/makeClient.ts'
import { succeeded } from './api/succeeded.ts'
import { getActiveSession } from './lateBound.ts'

/**
 * What is known of the work that was asked for.
 *
 * - done: the service did it.
 * - refused: the service decided against it.
 * - notSent: it never began, and can be sent again as it is.
 * - unknown: it may have been done. Sending it again could text a client twice or buy a second number, so the caller first
 *   looks, or sends the very same id and body.
 */
export type Outcome = 'done' | 'refused' | 'notSent' | 'unknown'

export interface ServiceAnswer extends ApiResponse {
  /** 0 without an answer, 401 without a session. */
  status: number
  outcome: Outcome
}

export interface ServiceCall extends Omit<CallOptions, 'token'> {
  /** The operation's own codes: a 429 or 5xx that carries one is a decision, not an outage. */
  refusals?: readonly string[]
  /** For callers that need the answer's body: whether it is the one they can read. */
  usable?: (data: unknown) => boolean
}

export type ApiRequest = (path: string, call?: ServiceCall) => Promise<ServiceAnswer>

export interface SignedInRequestDeps {
  client: ApiClient
  /** The active session's token; rejects when it can't be read. */
  token: () => Promise<string | null>
}

export function createSignedInRequest({ client, token }: SignedInRequestDeps): ApiRequest {
  return async (path, { refusals = [], usable = () => true, ...call } = {}) => {
    const signedInAs = await token().catch(() => null)
    if (!signedInAs) return withoutAnswer(401, 'refused', 'NO_SESSION', 'No active session')
    try {
      const answer = await client(path, { ...call, token: signedInAs })
      return { ...answer, outcome: outcomeOf(answer, refusals, usable) }
    } catch (error) {
      if (error instanceof NotSentError) {
        return withoutAnswer(0, 'notSent', 'NOT_SENT', 'Nothing was sent. Check your connection and try again.')
      }
      if (error instanceof AnswerLostError) return UNKNOWN_ANSWER
      throw error
    }
  }
}

function withoutAnswer(status: number, outcome: Outcome, code: string, message: string): ServiceAnswer {
  return { status, outcome, data: { error: { code, message, details: {} } } }
}

export const UNKNOWN_ANSWER = withoutAnswer(0, 'unknown', 'UNKNOWN', '')

function outcomeOf(
  { status, data }: ApiResponse,
  refusals: readonly string[],
  usable: (data: unknown) => boolean,
): Outcome {
  const { code } = errorIn(data)
  if (succeeded({ status })) return usable(data) ? 'done' : 'unknown'
  if (isLegalAnswer(status, code)) return 'notSent'
  if (status === 429 || status >= 500) {
    if (oneOf(refusals, code)) return 'refused'
    return status === 429 ? 'notSent' : 'unknown'
  }
  return status >= 400 && status !== 408 ? 'refused' : 'unknown'
}

/** The body of what was done; null for every other answer. */
export function dataOf({ outcome, data }: ServiceAnswer): unknown {
  return outcome === 'done' ? data : null
}

export interface Refusal {
  ok: false
  /** The service's code, else "NOT_SENT", "UNKNOWN" or "REFUSED". */
  code: string
  message: string | null
  status: number
}

/** For the caller whom `dataOf` gave nothing to go on with: a success that can't be read is not known to be one. */
export function refusalOf({ status, outcome, data }: ServiceAnswer): Refusal {
  if (outcome === 'done' || outcome === 'unknown') return { ok: false, code: 'UNKNOWN', message: null, status }
  const error = errorIn(data)
  const code = textOrNull(error.code) ?? (outcome === 'notSent' ? 'NOT_SENT' : 'REFUSED')
  return { ok: false, code, message: textOrNull(error.message), status }
}

/** A call to the service for whoever is signed in. It never rejects for want of a connection: it tells what is known. */
export const signedInRequest = createSignedInRequest({
  client: apiClient,
  token: async () => (await getActiveSession.run())?.token || null,
})
