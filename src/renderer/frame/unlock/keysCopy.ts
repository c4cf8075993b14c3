export const KEYS_COPY = {
  unlockTitle: 'Unlock your messages',
  unlockText: 'Enter your Kivo password once to open your messages on this computer.',
  passwordLabel: 'Password',
  unlock: 'Unlock',
  unreachable: 'Couldn’t reach Kivo to open your messages. Check your connection and try again.',
} as const

export const FORGOT_PASSWORD_COPY = {
  link: 'Forgot your password?',
  title: 'Forgot your password?',
  text: 'Reset it on the Kivo website. Then come back, unlock with the new password, and enter your recovery code to bring back your messages, contacts and forms.',
  action: 'Reset password',
  close: 'Close',
} as const
