import { errorIn, oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { apiClient } from './api/apiClient.ts'
import { AnswerLostError, NotSentError } from './api/httpRequest.ts'
import { isLegalAnswer } from './api/legalHold.ts'
import type { ApiClient, ApiResponse, CallOptions } from './api/makeClient.ts'
import { succeeded } from './api/succeeded.ts'
import { currentToken } from './session/currentSession.ts'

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
  /** 0 without a response, 401 without a session. */
  status: number
  outcome: Outcome
}

/** Whether there was an answer, so that asking again would bring the same one. */
export const hasAnswered = ({ outcome }: ServiceAnswer): boolean => outcome === 'done' || outcome === 'refused'

/**
 * Whether the service itself decided about the request. It does so in words, while a proxy refuses with a page. Without a
 * session it decides nothing.
 */
export const isDecision = ({ outcome, status, data }: ServiceAnswer): boolean =>
  outcome === 'done' || (outcome === 'refused' && status !== 401 && data !== null)

export interface ServiceCall extends Omit<CallOptions, 'token'> {
  /** The operation's own codes: a 429 or 5xx that carries one is a decision, not an outage. */
  refusals?: readonly string[]
  /** Whether a 2xx body has the shape that the caller needs. A read always needs one: without it, a list would be empty. */
  usable?: (data: unknown) => boolean
  /** Doing the work twice is the same as doing it once, so a request whose answer is lost is sent once more. */
  repeatable?: boolean
}

export type ApiRequest = (path: string, call?: ServiceCall) => Promise<ServiceAnswer>

export interface SignedInRequestDeps {
  client: ApiClient
  /** The active session's token; rejects when it can't be read. */
  token: () => Promise<string | null>
}

export function createSignedInRequest({ client, token }: SignedInRequestDeps): ApiRequest {
  async function send(path: string, signedInAs: string, { refusals = [], ...options }: ServiceCall) {
    const { usable = (data) => options.method !== undefined || data !== null, ...call } = options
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

  return async (path, { repeatable = false, ...call } = {}) => {
    const signedInAs = await token().catch(() => null)
    if (!signedInAs) return NO_SESSION_ANSWER
    const answer = await send(path, signedInAs, call)
    // The next person's session, or the next practice's, must not do this one's work.
    if (answer.outcome !== 'unknown' || !repeatable || signedInAs !== (await token().catch(() => null))) return answer
    const second = await send(path, signedInAs, call)
    return isDecision(second) ? second : answer
  }
}

function withoutAnswer(status: number, outcome: Outcome, code: string, message: string): ServiceAnswer {
  return { status, outcome, data: { error: { code, message, details: {} } } }
}

export const NO_SESSION_ANSWER = withoutAnswer(401, 'refused', 'NO_SESSION', 'No active session')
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

/** For `usable`, where the body has to say in `ok` whether the work was done. */
export const saysWhetherOk = (data: unknown): boolean => typeof recordOf(data).ok === 'boolean'

/** The body of a successful response; otherwise null. */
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

/** For when `dataOf` gave nothing usable. A success with an unreadable body counts as unknown. */
export function refusalOf({ status, outcome, data }: ServiceAnswer): Refusal {
  if (outcome === 'done' || outcome === 'unknown') return { ok: false, code: 'UNKNOWN', message: null, status }
  const error = errorIn(data)
  const code = textOrNull(error.code) ?? (outcome === 'notSent' ? 'NOT_SENT' : 'REFUSED')
  return { ok: false, code, message: textOrNull(error.message), status }
}

/** A request for the current session. A network failure doesn't reject: `outcome` says what is known. */
export const signedInRequest = createSignedInRequest({ client: apiClient, token: currentToken })
