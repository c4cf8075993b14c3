/*
 * Holds the words for a contact's payment and language settings: the channel choices, the missed
 * visit fees and the messages for a save that failed or went through in part.
 */
import { CHANNEL_PREF_HINT, type ChannelPref } from '#shared/clients/contactPayments.ts'

/**
 * `satisfies` on the channels demands an entry for each `ChannelPref` while keeping their exact
 * type.
 */
export const CONTACT_PAYMENTS_COPY = {
  notAllowed: "You can't change this. Ask an owner or admin.",
  failed: "Couldn't save. Nothing changed. Try again.",
  partly: 'Saved for only some of this client’s numbers and addresses. Try again.',
  handoverPending: 'A new number on this contact hasn’t reached Kivo yet.',
  channel: 'How this client wants to hear from us',
  channels: {
    none: { label: 'Any way', hint: CHANNEL_PREF_HINT.none },
    no_texts: { label: 'No texts', hint: CHANNEL_PREF_HINT.no_texts },
    no_email: { label: 'No email', hint: CHANNEL_PREF_HINT.no_email },
    secure_only: { label: 'Secure only', hint: CHANNEL_PREF_HINT.secure_only },
  } satisfies Record<ChannelPref, unknown>,
  emailsStay: 'Reminders and newsletters may still go out.',
  fees: 'Missed visit fees',
  askForFees: 'Ask for them',
  // An empty first name reads “Off for this client.”
  feesOff: (firstName: string) =>
    `Off for ${firstName || 'this client'}. Kivo won't offer the fee, and the texts leave the fee line out.`,
  feesPolicy: 'Apply your policy the same way to Medicare and non-Medicare clients.',
}
