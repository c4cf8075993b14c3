/*
 * The words of the recovery code screens, with the functions that choose a sentence for a refusal
 * or a backup state. Several texts are put together once, at import, around `OPENED_BY_KEYS`, so
 * what the keys are said to open follows the build's config. Components take most texts straight
 * from `RECOVERY_COPY`; `useCodeEntry` goes through `failureText` for refusals and
 * `RecoveryCodeRow` through `rowText` for its description.
 */
import type { KeyBackupStatus } from '#shared/account/keyBackup.ts'

import { OPENED_BY_KEYS } from './openedByKeys.ts'

/**
 * The `lost…` entries are the lines that `keysAtRisk` lists between `lossText` and `lossHint`. It
 * drops duplicates by comparing the finished sentences, so two kinds of loss with the same wording
 * would appear as one.
 */
export const RECOVERY_COPY = {
  rowTitle: 'Recovery code',
  rowOn: `Signs you in without your phone. It also brings back your ${OPENED_BY_KEYS} if you forget your password.`,
  rowOff: `Signs you in without your phone. Turn on the backup so it also brings back your ${OPENED_BY_KEYS} if you forget your password.`,
  rowChanged: 'Your recovery code changed on another device. Type it to keep backing up from this computer.',
  rowUnknown: `Signs you in without your phone, and can bring back your ${OPENED_BY_KEYS} if you forget your password.`,
  rowNone: `You have no recovery code yet. It signs you in without your phone, and brings back your ${OPENED_BY_KEYS} if you forget your password or lose your only computer.`,
  firstTitle: 'Make a recovery code',
  firstText:
    'Kivo shows it once. Keep it in a password manager or on paper, where you find it when this computer is gone.',
  firstAction: 'Make a recovery code',
  newTitle: 'Make a new recovery code?',
  newText: 'Your current code stops working, both for signing in and for bringing back your keys.',
  newAction: 'Make new code',
  lossText: 'Only your current code still opens these. A new code loses them for good:',
  lossHint: 'To keep them, bring back your keys with your current code first.',
  lossAction: 'Lose them and make a new code',
  lostPractice: 'Contacts and team chat',
  lostElsewhere:
    'Messages and contacts of your other practices and earlier lines. To back up another practice again, switch to it before your password changes.',
  lostInbox: 'Forms your clients sent you',
  // The default steps in when `keysAtRisk` finds no known line for an id and passes undefined,
  // which gives "Texts and voicemails of a line". Several such lines share that sentence and are
  // listed once.
  lostLine: (name = 'a line') => `Texts and voicemails of ${name}`,
  shownTitle: 'Your new recovery code',
  shownText: `It signs you in if you lose your phone, and brings back your ${OPENED_BY_KEYS} if you forget your password.`,
  keepSafe: `It can open your ${OPENED_BY_KEYS}, so keep it safe and private: in a password manager or on paper. Kivo can’t show it again.`,
  notBackedUp:
    'Your keys aren’t backed up under this code yet. Unlock Kivo, then choose Turn on here and type this code.',
  enableTitle: 'Back up your keys',
  enableText: 'Type your recovery code. Kivo keeps only a locked copy of your keys that this code opens.',
  enableAction: 'Turn on',
  confirmTitle: 'Confirm your recovery code',
  confirmText:
    'Your recovery code changed on another device. Type the new code so this computer keeps backing up your keys.',
  confirmAction: 'Confirm',
  olderTitle: 'Older messages',
  olderText:
    'Some are locked since your password was reset. Your old password, a recovery code from then or a device that still has the keys opens them.',
  olderNotice: 'Some texts, calls or forms are still locked. “Older messages” in Settings can open them.',
  olderPassword: 'Old password',
  olderDevice: 'Another device',
  restoreTitle: 'Bring back your keys',
  restoreText: `If you forgot your password, your recovery code opens the backup of your ${OPENED_BY_KEYS}.`,
  restoreAction: 'Bring back',
  restoreLink: 'Use your recovery code',
  promptTitle: 'Back up your keys',
  promptText: `If you forget your password, your recovery code can bring back your ${OPENED_BY_KEYS}. Type your code to turn this on, or make a new one.`,
  promptNoCode: `If you forget your password or lose your only computer, a recovery code brings back your ${OPENED_BY_KEYS}. You have none yet.`,
  promptServerMade:
    'Your current code was made before codes were made on your devices, so it can’t protect your keys. Make a new one.',
  promptHaveCode: 'Type my code',
  promptNewCode: 'Make a new code',
  promptLater: 'Not now',
  promptNever: 'Don’t ask again',
  unnotedTitle: 'Do you have your new recovery code?',
  unnotedText:
    'Kivo made one, but you may not have noted it. Earlier codes may no longer work. If you don’t have the new one, make another.',
  unnotedHave: 'I have it',
  label: 'Recovery code',
  placeholder: 'XXXX-XXXX-XXXX-XXXX',
} as const

/**
 * For failures without a reason that can be put in words: a bridge call that rejects, a reason
 * missing from the table below, or a new code that couldn't be made.
 */
export const TRY_AGAIN = 'That didn’t work. Try again.'

/**
 * Keyed by the reason in a refusal, except that `useCodeEntry` also uses "format" itself, before
 * it sends anything. The 16 there has to agree with `LENGTH` in recoveryCode.ts. The wait under
 * "too_many" is fixed text, as only the reason reaches this table; a caller that wants to use
 * `retryAt` gives `useCodeEntry` its own `errorText`.
 */
const FAILURES: Readonly<Record<string, string>> = {
  format: 'A recovery code has 16 letters and numbers.',
  wrong_code: 'That code isn’t right. Check it and try again.',
  used: 'That code was already used. Make a new one in Settings.',
  not_eligible: 'This code can’t back up your keys. Make a new code.',
  too_many: 'Too many tries. Wait 15 minutes and try again.',
  no_backup: 'There’s no backup for this code. Open Kivo on a computer that has your keys.',
  locked: 'Unlock Kivo with your password first.',
  changed: 'Your recovery code changed on another device. Type the new code.',
}

/**
 * The table's type promises a string for any key, but a reason that isn't listed gives undefined
 * at run time, so the fallback is needed.
 */
export const failureText = (reason: string): string => FAILURES[reason] ?? TRY_AGAIN

/**
 * Takes just the two fields it reads, so `RecoveryCodeRow` can pass its defaults before the status
 * has loaded.
 */
export function rowText({ state, codeOrigin }: Pick<KeyBackupStatus, 'state' | 'codeOrigin'>): string {
  // Has to come before the general "off" case, or someone without a code would be told to turn on
  // a backup for it. `RecoveryCodeRow` tests the same for `hasNone`, and the two must agree for
  // the text to match the link beside it.
  if (state === 'off' && !codeOrigin) return RECOVERY_COPY.rowNone
  // "behind" reads like "on", just as both get the "Backup on" tag in the row.
  if (state === 'on' || state === 'behind') return RECOVERY_COPY.rowOn
  // Only people who have a code get here, so the text can ask them to turn on the backup.
  if (state === 'off') return RECOVERY_COPY.rowOff
  // Whatever isn't named above, "unknown" among it, gets the text that makes no claim about the
  // backup.
  return state === 'changed' ? RECOVERY_COPY.rowChanged : RECOVERY_COPY.rowUnknown
}
