/*
 * Turns a failed form creation into a sentence for the user: a specific one for two HTTP statuses
 * and a general one otherwise, passed through failureOf.
 */
import { failureOf } from '#renderer/data/failure.ts'
import { parseApiError } from '#shared/apiErrorText.ts'

const BY_STATUS: Partial<Record<number, string>> = {
  401: 'Sign in again, then try once more.',
  403: 'Only an owner or admin can create forms.',
}

/** Why a form couldn't be created. */
export function createErrorText(error: unknown): string {
  // An unreadable error counts as status 0, which has no entry.
  const failure = BY_STATUS[parseApiError(error)?.status ?? 0] ?? 'The form couldn’t be created. Try again.'
  return failureOf(error, { failure }).text
}
