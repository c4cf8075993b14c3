/**
 * Holds the fixed wording for unlocking with the password, for a forgotten password, and for the
 * dialogs that ask for an old or a new one. KEYS_COPY stands first because OLD_PASSWORD_COPY reads
 * its `unreachable` text while the module loads. The early unlock screen sets several KEYS_COPY
 * texts straight into its markup, so a `<` or a double quote in them would be read as HTML.
 */
export const KEYS_COPY = {
  unlockTitle: 'Unlock your messages',
  unlockText: 'Enter your Kivo password once to open your messages on this computer.',
  passwordLabel: 'Password',
  unlock: 'Unlock',
  unlocking: 'Unlocking…',
  unreachable: 'Couldn’t reach Kivo to open your messages. Check your connection and try again.',
} as const

export const FORGOT_PASSWORD_COPY = {
  link: 'Forgot your password?',
  title: 'Forgot your password?',
  action: 'Reset password',
  close: 'Close',
} as const

export const OLD_PASSWORD_COPY = {
  title: 'Enter your old password',
  text: 'The one from before the reset. Your new password then opens everything, and stays as it is.',
  label: 'Old password',
  action: 'Open',
  failures: {
    wrong_password: 'That password doesn’t open them.',
    KEY_SALT_UNAVAILABLE: KEYS_COPY.unreachable,
    UNLOCK_LOCKED_OUT: 'Too many wrong passwords. Wait a few minutes, then try again.',
  },
} as const

/**
 * A wrong password is `INVALID_PASSWORD` here but `wrong_password` in OLD_PASSWORD_COPY, so the
 * two `failures` lists can't stand in for each other.
 */
export const NEW_PASSWORD_COPY = {
  banner: 'Your password was changed elsewhere. Until you enter it here, this computer can’t renew your keys.',
  bannerAction: 'Enter password',
  title: 'Enter your new password',
  text: 'Kivo needs it to make new keys, for example so that someone who left a line can’t read new messages.',
  label: 'Password',
  action: 'Continue',
  failures: {
    INVALID_PASSWORD: 'That password isn’t right.',
    UNLOCK_LOCKED_OUT: 'Too many wrong passwords. Wait a few minutes, then try again.',
    KEY_SALT_UNAVAILABLE: 'Couldn’t reach Kivo. Check your connection and try again.',
  },
} as const
