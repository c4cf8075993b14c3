import { OPENED_BY_KEYS } from '#renderer/frame/recovery/openedByKeys.ts'
import { failureText } from '#renderer/frame/recovery/recoveryCopy.ts'
import { timeLabel } from '#shared/time/day.ts'

export const KEY_RECOVERY_COPY = {
  title: 'Your password changed',
  text: `So your ${OPENED_BY_KEYS} are locked. Enter your recovery code to bring them back.`,
  noBackupText: `So your ${OPENED_BY_KEYS} are locked. There’s no recovery-code backup for your account, so the code can’t bring them back. Try one of the options below.`,
  submit: 'Bring them back',
  submitting: 'Checking…',
  otherTitle: 'Send keys from another computer',
  otherShutToo: 'Is that computer locked out as well? Then it shows this code on its own recovery screen.',
  otherNothing:
    'The other device answered, but sent no keys that open this computer. Try one that you used most lately.',
  oldTitle: 'Use your old password',
  oldText: `It may still open your ${OPENED_BY_KEYS}. Quit Kivo, open it again and unlock with the old password. Then change your password in Settings, so that the new one opens them too.`,
  askedTitle: 'Your other computer asks for its keys',
  askedText: 'If it shows this code right now, confirm it. Both computers then open.',
  confirm: 'It shows this code',
  confirmed: 'Confirmed. This computer opens as soon as the other one has.',
  continueTitle: 'Start without them',
  continueText: `Kivo opens and calls work, but your ${OPENED_BY_KEYS} stay locked, old and new, until your keys come back. Nothing is deleted, and the next time you unlock, Kivo asks again.`,
  continueAction: 'Continue without them',
  signOut: 'Sign out',
} as const

const retryTime = (time: number): string => timeLabel(time)

/** As in every dialog, but this screen knows when the next try counts, and shows the other computer's way below. */
export function recoveryErrorText(reason: string, retryAt?: number): string {
  if (reason === 'too_many' && retryAt) return `Too many tries. Try again after ${retryTime(retryAt)}.`
  if (reason === 'no_backup') return 'There’s no backup for this code. Try another computer below.'
  return failureText(reason)
}
