/*
 * Holds the wording of the address settings and the small functions that put names and addresses
 * into it. It also checks signatures and display names, where null means that the text is fine and
 * a string is the message to show. The functions keep no state and take names already made for
 * display, in which the viewer is "You".
 */
import { EMAIL_KEYS_COPY, type EmailSender, type KeyHandOver, type SenderFailure } from '#shared/email/emailSenders.ts'

import { firstNameOf } from './addressRules.ts'

export const ADDRESSES_COPY = {
  title: 'Addresses',
  sub: 'The addresses your practice sends from, the name clients see, signatures, and who may read what comes in. Kivo itself doesn’t show replies.',
  off: 'Email isn’t on for your practice yet.',
  none: 'No addresses yet. Set up email first.',
  ownDomainNeeded: 'More addresses need your own domain.',
  everyone: 'Everyone on the team',
  onlyOwnerAdds: 'Only the person this address belongs to can add readers.',
  teamSwitch: 'Let the team send regular emails',
  teamSwitchSub:
    'Regular emails go without the secure page. It counts once the team can write emails in Kivo, which isn’t possible yet.',
  teamSwitchOwnerOnly: 'Only the practice owner can change this.',
  confirmReaders: 'Confirm who reads this address',
  confirmReadersSub: 'The reader list changed on another screen. Confirm it so the readers keep getting new emails.',
  freshSignIn: 'Sign in again to confirm it’s you. Changing who reads an address needs a fresh sign-in.',
  freshSignInSwitch: 'Sign in again to confirm it’s you. Turning on regular emails for the team needs a fresh sign-in.',
  offline: 'Connect to the internet to change addresses.',
  part2:
    'Your practice is marked as a substance use program. Regular emails can carry less protected details. Turn them on anyway?',
  readersUnknown: 'Kivo couldn’t read who this address’s readers are.',
  failed: 'That didn’t work. Try again.',
  unknown: 'Kivo couldn’t tell whether that was saved. Check the list.',
  signInUnfinished: 'Signing in didn’t finish. Try again.',
  notApproved: 'This computer can’t open new emails yet',
  notApprovedSub:
    'Approve it from another phone or computer where you use Kivo. Until then, emails to some addresses stay closed here.',
  noApprover:
    'You have no other phone or computer that could approve this one. New emails to the practice stay readable for your colleagues.',
} as const

/**
 * Both limits are also written out in the messages below, so a changed number has to be changed
 * there too.
 */
const SIGNATURE_MAX = 1000
const DISPLAY_NAME_MAX = 80

/**
 * Finds anything shaped like a tag, such as <b>, </p> or < br />. "<3" passes, because a letter
 * must follow the bracket, and so does "a < b", which has no closing bracket.
 */
const HTML_TAG = /<\s*\/?\s*[a-z][^>]*>/i

export function signatureProblem(text: string): string | null {
  // Array.from splits by code point, so an emoji such as 😀 counts as one character, where length
  // would count two.
  if (Array.from(text).length > SIGNATURE_MAX) return 'Use at most 1,000 characters.'
  return HTML_TAG.test(text) ? 'A signature is plain text. Remove the HTML.' : null
}

export function displayNameProblem(text: string): string | null {
  if (!text.trim()) return 'Enter the name clients see.'
  // Measured after trimming, because the name is sent trimmed as well; spaces around it don't use
  // up the 80.
  if (text.trim().length > DISPLAY_NAME_MAX) return 'Use at most 80 characters.'
  // Refuses control characters, tabs and line breaks among them, and the two Unicode line
  // separators, which Cc doesn't cover. The untrimmed text is tested, so a tab at the end is
  // refused too.
  return /[\p{Cc}\u2028\u2029]/u.test(text) ? 'Use letters, numbers and ordinary punctuation.' : null
}

/**
 * Leaves out missing and blank lines, so no empty line appears: "Dana Reyes", null and "Willow"
 * give two lines. With nothing to fill in, the result is an empty string.
 */
export const signatureStarter = (...lines: (string | null | undefined)[]): string =>
  lines.filter((line) => line?.trim()).join('\n')

/**
 * Begins with a space because it is joined straight onto a finished sentence. A null name adds
 * nothing, which is the case when the viewer owns the address.
 */
const ownerTold = (ownerName: string | null) => (ownerName ? ` ${ownerName} will be told.` : '')

export const newReaderNotice = (name: string) => `${name} may then read past and new emails to this address.`
export const removeReaderConfirm = (reader: string, address: string, ownerName: string | null) =>
  `${reader} will stop seeing emails to ${address}.${ownerTold(ownerName)}`
export const removeAddressConfirm = (address: string, ownerName: string | null) =>
  `New emails to ${address} stop. Past emails stay in Kivo.${ownerTold(ownerName)}`

export interface Notice {
  tone: 'ok' | 'warn' | 'error'
  text: string
}

/**
 * A refusal comes first: with one refused and two waiting, only the warning shows. Null means
 * there is nothing to tell, either because no handover came back or because nobody is waiting.
 */
export function handoverNotice(handover: KeyHandOver | undefined, name = 'The new reader'): Notice | null {
  if (handover && handover.refused > 0) return { tone: 'warn', text: EMAIL_KEYS_COPY.wrapRefused }
  if (!handover || handover.waiting === 0) return null
  return {
    tone: 'ok',
    text: `${name} can read it once their computer is set up. Open Kivo on your other device.`,
  }
}

/**
 * Keyed by failure code. It has no entry for "failed", which lets the service's own message
 * through for that code.
 */
const FAILURE_TEXT: Partial<Record<string, string>> = {
  offline: ADDRESSES_COPY.offline,
  unknown: ADDRESSES_COPY.unknown,
  sign_in_unfinished: ADDRESSES_COPY.signInUnfinished,
  reader_not_confirmed:
    'The reader list doesn’t match the one this computer last checked. Nothing changed. Use Confirm readers to check every name first.',
  reader_not_member: 'Every reader must be an active member of your team.',
  not_owner: 'Only the person this address belongs to can change its readers.',
  sign_unavailable: 'This computer isn’t set up to sign yet. Open Kivo on your other device, then try again.',
  locked: 'Unlock Kivo, then try again.',
}

/**
 * Text from the table wins over the service's message, and the general sentence comes last. The
 * code "failed" with "That address is taken." shows that message; without one it shows "That
 * didn’t work. Try again."
 */
export const failureText = ({ code, message }: SenderFailure): string =>
  FAILURE_TEXT[code] ?? message ?? ADDRESSES_COPY.failed

/** What happens when an address that nobody can read goes to someone. `owner` is "You" for the viewer. */
export function giveAddressText({ local_part }: EmailSender, owner: string, picked: string): string {
  // Used only in the sentences about another owner; those for "You" have their own wording.
  const first = firstNameOf(owner)
  // Compares display names, not ids, so owner and picked must both come from nameOf with the same
  // viewer.
  if (owner === picked && owner === 'You')
    return `Your computer makes a new key for ${local_part}@ while Kivo is open. New replies come to you again. Past emails stay locked.`
  if (owner === picked)
    return `${owner}’s computer makes a new key for ${local_part}@ the next time ${first} opens Kivo. New replies go to ${first} from then on. Past emails stay locked.`
  // Lower case, since the name lands in the middle of a sentence: "you can add Sam as a reader",
  // or "Kim can add you as a reader".
  const reader = picked === 'You' ? 'you' : firstNameOf(picked)
  return owner === 'You'
    ? `Only you can let others read ${local_part}@. Once your computer has made a new key, you can add ${reader} as a reader.`
    : `Only ${owner} can let others read ${local_part}@. Once ${first}’s computer has made a new key, ${first} can add ${reader} as a reader.`
}
