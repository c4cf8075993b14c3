import { failureOf } from '#renderer/data/reading/failure.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { capitalize } from '#shared/values/words.ts'

/** `unknown` is for a request that may have been carried out. */
export function crisisErrorText(error: unknown, failure: string, unknown = failure): string {
  if (parseApiError(error)?.status === 403) return 'Only practice owners and admins can change crisis settings.'
  const text = capitalize(failureOf(error, { failure, codes: { UNKNOWN: unknown } }).text.trim())
  return /[.!?]$/.test(text) ? text : `${text}.`
}
