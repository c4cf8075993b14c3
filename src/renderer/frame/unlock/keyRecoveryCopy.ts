/*
 * Holds the wording for the screen that offers ways back to locked keys after a password change:
 * the recovery code, another computer, the old password, going on without them, or new keys. The
 * texts are put together once, when the module loads, with OPENED_BY_KEYS set into several of them
 * so that they name the same things. Errors from the recovery code go through recoveryErrorText,
 * which words two reasons itself and leaves the rest to failureText.
 */
import { OPENED_BY_KEYS } from '#renderer/frame/recovery/openedByKeys.ts'
import { failureText } from '#renderer/frame/recovery/recoveryCopy.ts'
import { timeLabel } from '#shared/time/day.ts'

/**
 * OPENED_BY_KEYS has to read well after "your" and as a plural, since the sentences go on with
 * "are locked" and "stay locked".
 */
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
  oldText: `It still opens your ${OPENED_BY_KEYS}.`,
  oldAction: 'Enter old password',
  askedTitle: 'Your other computer asks for its keys',
  askedText: 'If it shows this code right now, confirm it. Both computers then open.',
  confirm: 'It shows this code',
  confirmed: 'Confirmed. This computer opens as soon as the other one has.',
  continueTitle: 'Start without them',
  continueText: `Kivo opens and calls work, but your ${OPENED_BY_KEYS} stay locked, old and new, until your keys come back. Nothing is deleted, and the next time you unlock, Kivo asks again.`,
  continueAction: 'Continue without them',
  anewTitle: 'Start anew',
  anewText:
    'If nothing else helps, Kivo makes new keys for your practice and its lines. You can then read new messages and save contacts again.',
  anewQuestion: 'Start with new keys?',
  anewLocked:
    'What came until now stays locked, also texts that nobody has read yet. If you remember your old password or find your recovery code, open it in Settings.',
  anewForms:
    'Forms stay locked, too, also those that clients fill out from now on. Ask for their answers in another way.',
  anewCode: 'Look for your recovery code first. It brings everything back.',
  anewFailures: {
    keys_here: 'This computer still has your old keys. Sign out and in again first, then start anew.',
    others_have_keys:
      'Another device of your practice has keys, so ask for them above. If it is gone for good, choose “Start without them”, remove it, and come back.',
  },
  signOut: 'Sign out',
} as const

const retryTime = (time: number): string => timeLabel(time)

/** As in every dialog, but this screen knows when the next try counts, and shows the other computer's way below. */
export function recoveryErrorText(reason: string, retryAt?: number): string {
  // Needs the time as well as the reason. Without `retryAt`, or with 0, `too_many` falls through
  // to failureText, so the sentence never ends without a time.
  if (reason === 'too_many' && retryAt) return `Too many tries. Try again after ${retryTime(retryAt)}.`
  // Typing the code again can't help here, so the text sends the reader on instead of asking for
  // another try.
  if (reason === 'no_backup') return 'There’s no backup for this code. Try another computer below.'
  return failureText(reason)
}
