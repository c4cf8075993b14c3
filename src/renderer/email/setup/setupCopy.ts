/*
 * Holds the words of the e-mail set-up: fixed labels, small functions that put a name or an
 * address into a sentence, and one text for each refusal code. Sentences that are needed both as a
 * label and as a refusal are constants at the top, so the two can't drift apart.
 */
import { NO_REPLIES } from '#renderer/email/settings/emailCopy.ts'
import type { EmailSetupCode } from '#shared/email/emailSettings.ts'

/**
 * Read both as the notice above the terms and as the text for `EMAIL_TERMS_OUTDATED`.
 */
const TERMS_UPDATED = 'These terms have been updated. Read the current version and agree again.'
/**
 * Also the words that `useOwnAddress` hands to its sign-in step, so they have to make sense
 * outside the form.
 */
const FRESH_SIGN_IN = 'Sign in again to confirm it’s you. Setting up email needs a fresh sign-in.'
/**
 * Promises that nothing was set up, so it suits only codes where that is certain. An outcome that
 * isn't known has its own text under `unknown`.
 */
const FAILED = 'That didn’t work. Nothing was set up. Try again.'

/**
 * The labels are plain text without placeholders; what depends on a value goes through the
 * functions below. `doneReplies` is put together once, when the module loads.
 */
export const SETUP_COPY = {
  window: 'Set up email',
  termsWindow: 'Email terms',
  loading: 'Loading…',
  title: 'How clients see you',
  termsTitle: 'Before you set up email',
  termsLead: 'Read the Email terms and the acceptable use policy. Kivo sets nothing up until you agree.',
  termsUpdated: TERMS_UPDATED,
  termsLink: 'Email terms',
  aupLink: 'Acceptable use policy',
  agree: 'I agree to the Email terms and the acceptable use policy',
  agreeButton: 'Continue',
  nameLabel: 'Name clients see',
  nameHint: 'From Settings › Brand. Clients see it next to your address.',
  readyEyebrow: 'Ready now',
  kivoAddress: 'Your Kivo address',
  ownLabel: 'Use your own address',
  ownAddress: 'Your address',
  ownDomain: 'Your domain',
  useKivo: 'Use the Kivo address for now',
  cancel: 'Cancel',
  settingUp: 'Setting up…',
  doneTitle: 'Email is ready',
  doneReplies: `Clients see it on every email. ${NO_REPLIES}`,
  doneHeld:
    'Kivo is checking this name before it shows to clients. We’ll email you within 1 business day. Until then, emails go from your Kivo address with your practice’s legal name.',
  doneAction: 'Done',
  freshSignIn: FRESH_SIGN_IN,
  loadError: 'Couldn’t load email setup. Try again.',
}

/**
 * A blank name still gives a whole sentence: " " becomes "Clients see your practice.", and "
 * Willow " becomes "Clients see Willow."
 */
export const readyLine = (name: string): string => `Clients see ${name.trim() || 'your practice'}.`
export const doneLine = (address: string): string => `Your emails now come from ${address}`
export const versionText = (version: string): string => `Version ${version}`
/**
 * Takes the full address, not just the part before the @. `useOwnAddress` shows it when the domain
 * is connected but the chosen address isn't on it.
 */
export const addressMissing = (address: string): string =>
  `Kivo couldn’t add ${address}. Add it in Settings › Email addresses.`

/**
 * The `Record` type makes a new `EmailSetupCode` a type error until it has a text here. For the
 * two terms codes the reducer goes back to the terms and leaves `error` null, so a text here isn't
 * what a failed request shows for them. The text for `unknown` can invite another try because each
 * try of a run carries the same `runKey`.
 */
export const SETUP_ERROR_TEXT: Record<EmailSetupCode, string> = {
  EMAIL_TERMS_REQUIRED: 'Before you set up email, read and agree to the Email terms and the acceptable use policy.',
  EMAIL_TERMS_OUTDATED: TERMS_UPDATED,
  LOCAL_PART_TAKEN: 'That address is taken. Try another.',
  LOCAL_PART_INVALID: 'Use 3 to 32 lowercase letters or numbers. Dots and hyphens can go between them, one at a time.',
  LOCAL_PART_RESERVED: 'That address is kept for Kivo. Pick another one.',
  LOCAL_PART_HELD:
    'That address uses a name Kivo checks first, like an insurer, a bank or a government agency. Pick another one, or contact support to have it reviewed.',
  NAME_INVALID: 'Use your practice’s name in letters and numbers, up to 80 characters.',
  NAME_NEEDS_ATTESTATION: 'This name doesn’t match your practice’s legal name. Use the legal name, or contact support.',
  NAME_REFUSED: 'Kivo reviewed this name and can’t show it to clients. Contact support if you think this is wrong.',
  PART2_NAME_NOT_NEUTRAL: 'Pick a name that doesn’t say what clients come to you for.',
  EMAIL_ALREADY_SET_UP: 'Email is already set up. Change the address in Settings › Email.',
  PRACTICE_NOT_READY:
    'Finish setting up your practice first: the owner’s identity check and the BAA. Then set up email.',
  PRACTICE_CHECK_UNAVAILABLE:
    'We couldn’t check your practice’s setup just now. Nothing changed. Try again in a minute.',
  FRESH_SIGN_IN_REQUIRED: FRESH_SIGN_IN,
  RATE_LIMITED: 'Too many tries. Wait a few minutes, then try again. Nothing was set up.',
  offline: 'Connect to the internet to set up email. Nothing was set up.',
  off: 'Email isn’t available for your practice yet.',
  forbidden: 'Only owners and admins can set up email.',
  signed_out: 'Sign in again to set up email.',
  malformed: FAILED,
  failed: FAILED,
  unknown: 'Kivo can’t tell whether that worked. Try again: nothing is set up twice.',
}
