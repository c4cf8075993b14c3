/*
 * Holds the wording of the dialog that sends the steps, including one sentence for each code a
 * sending can end with. The dialog looks the sentences up by code, so the reducer and the rules
 * deal in codes and never in text.
 */
import { STEPS_NOTE_MAX, type StepsCode } from '#shared/email/emailDomains.ts'

export const STEPS_COPY = {
  title: 'Send the steps',
  lead: 'For whoever manages your website.',
  to: 'Their email',
  note: 'Your note (optional)',
  placeholder: 'Hi, can you add these for our email?',
  about:
    'They get a page with the 3 settings and a live check. No Kivo account needed. We’ll email you when it’s done.',
  send: 'Send steps',
  sending: 'Sending…',
  cancel: 'Cancel',
  sent: 'Sent. We’ll email you when it’s done.',
  noDomain: 'Start connecting your domain first, then send the steps.',
  done: 'Done',
}

/**
 * A count of 12 gives '12 of 280'. The length isn't capped, so a note that is too long reads '281
 * of 280'.
 */
export const noteCountText = (length: number): string => `${length} of ${STEPS_NOTE_MAX}`

/**
 * Shared by the two codes for which waiting is the only advice.
 */
const LATER = 'Kivo couldn’t send the steps just now. Try again in a few minutes.'

/**
 * The Record type makes a new StepsCode without a sentence fail the type check. The 280 in
 * note_too_long is written out, so it has to change together with STEPS_NOTE_MAX.
 */
export const STEPS_ERROR_TEXT: Record<StepsCode, string> = {
  INVALID_ADDRESS: 'Enter one email address.',
  RECIPIENT_REFUSED: 'Kivo can’t send the steps to that address.',
  DOMAIN_ALREADY_CONNECTED: 'This domain is already connected.',
  PRACTICE_NAME_UNVERIFIED: 'Finish setting up email before you send the steps.',
  PRACTICE_HELD: 'Email is paused for your practice, so Kivo can’t send the steps right now.',
  STEPS_UNAVAILABLE: LATER,
  STEPS_SEND_FAILED: LATER,
  RATE_LIMITED: 'You’ve sent the steps a few times today. Try again tomorrow.',
  note_too_long: 'Keep the note to 280 characters.',
  note_link: 'Leave links and email addresses out of the note.',
  note_html: 'The note can only be plain text.',
  offline: 'Connect to the internet to send the steps.',
  not_found: 'Kivo couldn’t find this domain. Close this and start connecting it again.',
  forbidden: 'Only owners and admins can send the steps.',
  signed_out: 'Sign in again to send the steps.',
  failed: 'That didn’t work. Nothing was sent. Try again.',
  unknown: 'Kivo can’t tell whether the steps were sent. Ask them before you send again.',
}
