/*
 * Sorts a failed practice switch into one of three failures and gives each its message code. A 400
 * without the code INVALID_PRACTICE is a plain 'failed', as is any other status except 401.
 */
import { errorCodeIn } from '#shared/values/read.ts'

export const SWITCH_PRACTICE_PATH = '/session/switch-practice'

export type SwitchFailure = 'invalid_practice' | 'sign_in_required' | 'failed'

export function switchFailureFrom(status: number, data: unknown): SwitchFailure {
  if (status === 400 && errorCodeIn(data) === 'INVALID_PRACTICE') return 'invalid_practice'
  return status === 401 ? 'sign_in_required' : 'failed'
}

export function switchErrorMessage(failure: SwitchFailure): string {
  const messages = {
    invalid_practice: 'INVALID_PRACTICE',
    sign_in_required: 'SWITCH_SIGN_IN_REQUIRED',
    failed: 'SWITCH_FAILED',
  }
  return messages[failure]
}
