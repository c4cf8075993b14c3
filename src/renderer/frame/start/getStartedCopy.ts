/**
 * Keeps the fixed wording for two moments around signing in: while the browser finishes it, and
 * when a signed-out person has no internet.
 */
export const HANDOFF_COPY = {
  title: 'Continue in your browser',
  signin: 'We opened Kivo sign-in in your browser. Sign in there and Kivo opens here by itself.',
  signup: 'We opened Kivo in your browser. Finish there and Kivo opens here by itself.',
  waiting: 'Waiting for your browser…',
  again: 'Open sign-in again',
  cancel: 'Cancel',
} as const

export const SIGNED_OUT_OFFLINE_COPY = {
  title: 'You’re offline',
  text: 'Signing in needs the internet. Until you’re back, calls can’t ring this computer.',
  action: 'Try again',
} as const
