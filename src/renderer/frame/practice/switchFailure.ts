/**
 * Sorts the error of a failed practice switch into three cases by the code inside its text, and
 * words each for the person. An error with neither code counts as `failed`, which suggests trying
 * again.
 */
export type SwitchFailure = 'invalid_practice' | 'sign_in_required' | 'failed'

/** The main process's code arrives inside a longer text. */
export function switchFailureFromError(error: unknown): SwitchFailure {
  const text = String(error)
  if (text.includes('INVALID_PRACTICE')) return 'invalid_practice'
  return text.includes('SWITCH_SIGN_IN_REQUIRED') ? 'sign_in_required' : 'failed'
}

export function switchFailureText(failure: SwitchFailure, practiceName: string): string {
  if (failure === 'invalid_practice') return `You’re no longer a member of ${practiceName}.`
  return failure === 'sign_in_required' ? 'Sign in again to switch practice.' : 'Couldn’t switch practice. Try again.'
}
