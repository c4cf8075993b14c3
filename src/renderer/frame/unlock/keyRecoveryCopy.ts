import { failureText } from '#renderer/frame/recovery/recoveryCopy.ts'
import { formatDate } from '#shared/day.ts'

export const KEY_RECOVERY_COPY = {
  title: 'Your password changed',
  text: 'So your messages, contacts and forms are locked. Enter your recovery code to bring them back.',
  noBackupText:
    'So your messages, contacts and forms are locked. There’s no recovery-code backup for your account, so the code can’t bring them back. Try one of the options below.',
  submit: 'Bring them back',
  submitting: 'Checking…',
  otherTitle: 'Send keys from another computer',
  otherText:
    'Open Kivo on another computer that still has your keys and unlock it. It can send them to this one. Then check again here.',
  otherCheck: 'Check again',
  otherChecking: 'Checking…',
  otherNothing: 'Nothing has arrived yet. Keep Kivo open on the other computer and check again in a minute.',
  continueTitle: 'Start without them',
  continueText:
    'Kivo opens, but your messages, contacts and forms stay locked, old and new, until your keys come back. Nothing is deleted, and the next time you unlock, Kivo asks again.',
  continueAction: 'Continue without them',
  signOut: 'Sign out',
} as const

const retryTime = (time: number): string => formatDate(time, 'clock')

/** As in every dialog, but this screen knows when the next try counts, and shows the other computer's way below. */
export function recoveryErrorText(reason: string, retryAt?: number): string {
  if (reason === 'too_many' && retryAt) return `Too many tries. Try again after ${retryTime(retryAt)}.`
  if (reason === 'no_backup') return 'There’s no backup for this code. Try another computer below.'
  return failureText(reason)
}
