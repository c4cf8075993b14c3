import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { errorMessageIn } from '#shared/values/read.ts'

/** Builds the error that a screen gets for a failed request. Requests without a response have their own error. */
export type Failing = (tag: string, answer: ServiceAnswer) => Error

export const asApiError: Failing = (tag, { status, data }) => new Error(apiErrorText(tag, status, data))

/** Only for a decision of the service: the screens must hear when the work may have been done all the same. */
export const byStatus: Failing = (tag, answer) =>
  answer.outcome === 'refused' ? new Error(`${tag}:${answer.status}`) : asApiError(tag, answer)

export const inWords: Failing = (tag, answer) => {
  const message = answer.outcome === 'refused' && errorMessageIn(answer.data)
  return message ? new Error(message) : byStatus(tag, answer)
}

/** For callers that only report failures: returns the body on success, and throws otherwise. */
export function bodyOrThrow(tag: string, answer: ServiceAnswer, failing = asApiError): unknown {
  if (answer.outcome === 'done') return answer.data
  throw failing(tag, answer)
}
