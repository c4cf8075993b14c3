/*
 * Turns the outcome of a send, resend, reactivation or recipient edit into the text for the
 * screen. For a request that failed, the service's code is looked up first and the HTTP status
 * decides only when the code has no entry. Recipient edits settle their own cases and hand the
 * rest to the same lookup, so a new code in the table reaches both. A successful edit goes through
 * a separate path that yields a notice, and a request with a lost response takes a fixed text by
 * action.
 */
import { SEND_PROBLEMS } from '#shared/forms/formsSending.ts'
import type { EditNotice, SendField } from '#shared/forms/formsSent.ts'

/**
 * `field` names the input that the text is about; it is left out when no input can put the problem
 * right.
 */
export interface Problem {
  error: string
  field?: SendField
}

export const TRY_AGAIN = 'That didn’t work. Try again.'

/**
 * Shared by the code INVALID_BODY and by a send that got a 400 with no known code.
 */
const CHECK_EMAIL: Problem = { error: 'Check the client’s email and try again.', field: 'email' }

/**
 * No entry has the key null. The key type admits it so that a missing code can be looked up as it
 * is and falls through to the status.
 */
const BY_CODE = new Map<string | null, Problem>([
  [
    'BUNDLE_DISABLED',
    { error: 'This packet’s link is off. Turn it on in Forms › Packets, then send again.', field: 'what' },
  ],
  [
    'FORM_NOT_PUBLISHED',
    { error: 'That form isn’t published. Publish it in My forms, then send again.', field: 'what' },
  ],
  [
    'FORM_NOT_FOUND',
    { error: 'A form in this packet was deleted. Remove it from the packet, then send again.', field: 'what' },
  ],
  ['BUNDLE_NOT_FOUND', { error: 'That packet was deleted. Pick another.', field: 'what' }],
  ['INVALID_BODY', CHECK_EMAIL],
  ['LINK_INACTIVE', { error: 'This link is off or expired. Reactivate it to send a new one.' }],
  ['ALREADY_COMPLETED', { error: 'The client already finished these forms.' }],
  ['INVALID_STATUS', { error: 'Only expired or turned-off links can be reactivated.' }],
  ['NOT_FOUND', { error: 'That send isn’t there any more. Refresh the list.' }],
  [
    'COMPLETED_EMAIL_LOCKED',
    { error: 'These forms are already done, so the email can’t change. There’s nothing left to send.', field: 'email' },
  ],
])

/** The codes that are the service's decision even when they come with a 5xx. */
export const SEND_REFUSALS = [...BY_CODE.keys()].filter((code) => code !== null)

/** For a request that is known not to have been carried out. */
export function sendErrorText(status: number, code: string | null, what: 'send' | 'resend' | 'reactivate'): Problem {
  // The code wins over the status: a 403 with LINK_INACTIVE gives the link's text, not the one
  // about Owners and Admins.
  const known = BY_CODE.get(code)
  if (known) return known
  if (status === 403) return { error: 'Only Owners and Admins can send forms to clients.' }
  if (status === 401) return { error: 'You’re signed out. Sign in again, then send.' }
  if (status === 0) {
    return what === 'send'
      ? { error: 'The forms weren’t sent. Check your connection and try again.' }
      : { error: 'That didn’t go through. Check your connection and try again.' }
  }
  // Only a send carries a newly typed email, so a bare 400 points at that field there; for a
  // resend or reactivation it gives the general text.
  return status === 400 && what === 'send' ? CHECK_EMAIL : { error: TRY_AGAIN }
}

export function editRecipientError(status: number, code: string | null, fields: string[]): Problem {
  // Has to come before the shared lookup, where INVALID_BODY means the email. Here the name or
  // phone may be at fault. If several fields are named, the first match in the order email, name,
  // phone is the one reported.
  if (code === 'INVALID_BODY') {
    if (fields.includes('recipient_email')) return { error: SEND_PROBLEMS.badEmail, field: 'email' }
    if (fields.includes('recipient_name'))
      return { error: 'Add the client’s name (200 characters at most).', field: 'name' }
    if (fields.includes('recipient_phone')) return { error: SEND_PROBLEMS.badPhone, field: 'phone' }
    return { error: 'Check the client’s details and try again.' }
  }
  if (status === 403) return { error: 'Only Owners and Admins can edit client details.' }
  if (status === 0) return { error: 'The details weren’t saved. Check your connection and try again.' }
  const problem = sendErrorText(status, code, 'resend')
  // Drops a field such as 'what', which belongs to sending and not to the client's details, but
  // keeps the text.
  return problem.field === 'email' ? problem : { error: problem.error }
}

/**
 * Keeps the first character and everything from the last @ on: with the @ at index 3, the
 * characters at 1 and 2 give way to the ellipsis. An index of -1 (no @) or 0 (nothing before it)
 * gives the general words instead.
 */
function maskEmail(email: string): string {
  const address = email.trim()
  const at = address.lastIndexOf('@')
  return at < 1 ? 'the new email' : `${address.charAt(0)}…${address.slice(at)}`
}

export interface EditAnswer {
  changed: unknown[]
  link_rotated: boolean
  invitation_sent: boolean
  status: string
  email: string
}

export function editRecipientNotice({ changed, link_rotated, invitation_sent, status, email }: EditAnswer): EditNotice {
  const address = maskEmail(email)
  // The order of these checks matters: each text relies on the earlier ones having been ruled out.
  // From the third on, the link is known to have been replaced.
  if (changed.length === 0) return { notice: 'Nothing changed.' }
  if (!link_rotated) return { notice: 'Details saved.' }
  if (invitation_sent) return { notice: `Sent a new link to ${address}; the old link no longer works.` }
  // No warning here: a link that was off or expired has to be reactivated before an email can go
  // out.
  if (status === 'revoked' || status === 'expired') {
    return { notice: `Details saved. The old link no longer works. Reactivate to send a new one to ${address}.` }
  }
  return {
    notice: `Details saved and the old link no longer works, but the email to ${address} didn’t go out. Use Resend invitation.`,
    warning: true,
  }
}

/** For a request whose response was lost. */
export const UNKNOWN_TEXT = {
  send: 'Kivo can’t tell whether the forms were sent. “Check and send” looks in Sent first, and sends only if they aren’t there.',
  reminder: 'Kivo can’t tell whether the reminder went out. Look under Reminders before you send another.',
  resend: 'Kivo can’t tell whether the invitation went out again. Ask the client before you resend it.',
  reactivate: 'Kivo can’t tell whether the new link went out. Check this send’s status before you try again.',
  deadline: 'Kivo can’t tell whether the due date changed. Check it before you try again.',
  revoke: 'Kivo can’t tell whether the link was turned off. Check this send’s status before you try again.',
  edit_recipient: 'Kivo can’t tell whether the details were saved. It’s safe to save them again.',
}
