/**
 * Holds the fixed wording for entering the password that opens the messages.
 */
export const KEYS_COPY = {
  unlockTitle: 'Unlock your messages',
  unlockText: 'Enter your Kivo password once to open your messages on this computer.',
  passwordLabel: 'Password',
  unlock: 'Unlock',
  unreachable: 'Couldn’t reach Kivo to open your messages. Check your connection and try again.',
} as const
