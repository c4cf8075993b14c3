/*
 * Builds the icons for locks, keys, shields and visibility from one shared pair of paths. Id and
 * label are independent: the id yields the name, as key-recovery gives KeyRecoveryIcon, and the
 * label is free text.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const LockIcon = pathIcon('lock', 'Locked / encrypted', undrawn)
export const KeyIcon = pathIcon('key', 'Practice key', undrawn)
export const KeyRecoveryIcon = pathIcon('key-recovery', 'Recovery code', undrawn)
export const PasscodeIcon = pathIcon('passcode', 'Code / password', undrawn)
export const PasskeyIcon = pathIcon('passkey', 'Passkey', undrawn)
export const FingerprintIcon = pathIcon('fingerprint', 'Fingerprint', undrawn)
export const ShieldIcon = pathIcon('shield', 'Security', undrawn)
export const ShieldAlertIcon = pathIcon('shield-alert', 'Security problem', undrawn)
export const ShieldCheckIcon = pathIcon('shield-check', 'Protected', undrawn)
/**
 * This label and the next name an action, not a state.
 */
export const EyeIcon = pathIcon('eye', 'Show', undrawn)
export const EyeOffIcon = pathIcon('eye-off', 'Hide', undrawn)
