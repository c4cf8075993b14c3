/*
 * Words a failed creation: 401 and 403 have sentences of their own, and a failure without a status
 * counts as 0 and gets the general one.
 */
import { parseApiError } from '#shared/apiErrorText.ts'
import { errText } from '#ui/errText.ts'

const BY_STATUS: Partial<Record<number, string>> = {
  401: 'Sign in again, then try once more.',
  403: 'Only an owner or admin can create forms.',
}

/** Why a form couldn't be created. */
export const createErrorText = (failure: unknown): string =>
  errText(failure, BY_STATUS[parseApiError(failure)?.status ?? 0] ?? 'The form couldn’t be created. Try again.')
