/**
 * Holds the wording for linking a computer: the wait for approval, the recovery code form, the two
 * banners about keys that are still missing, and the notice after a removal. Texts that depend on
 * data are functions, and they expect words that are ready to show: the callers format the time
 * and join the names first.
 */
export const LINK_APPROVAL_COPY = {
  title: 'Approve this computer',
  sending: 'Asking your other devices…',
  text: 'You already use Kivo on another phone or computer. Open Kivo there: it will ask you to approve this computer.',
  colleagueOnly:
    'No other phone or computer of yours can approve this one. If you have colleagues, ask them to open Today in Kivo: whoever sees your request there can approve it.',
  colleagueToo:
    'Not at hand? If you have colleagues, ask them to open Today in Kivo: whoever sees your request there can approve it too.',
  check: 'Check that it shows this code before you approve.',
  codeLabel: 'Code',
  // Gets the result of formatExpiry, so 65 seconds left reads "New code in 1:05".
  newCode: (left: string) => `New code in ${left}`,
  waiting: 'Waiting for approval…',
  approved: 'Approved. Opening Kivo…',
  denied: 'The request was turned down. Send a new one when you’re ready.',
  expired: 'Nobody approved this computer within a day. Send a new request.',
  sendAgain: 'Send a new request',
  failed: 'Couldn’t reach Kivo. Check your connection and try again.',
  noDevice: 'I don’t have my other device',
  recoveryTitle: 'Use your recovery code',
  recoveryText:
    'Enter the recovery code you saved when you set up Kivo. This computer will be linked. Your other phones and computers stay linked.',
  recoverySubmit: 'Link this computer',
  recoverySubmitting: 'Linking…',
  noCode:
    'No recovery code? Ask another owner or admin at your practice to remove your old devices, then sign in again.',
  noAdmin: 'Is there nobody else? Write to support.',
  signOut: 'Sign out',
  whyOtherAccount:
    'Why again? Another account signed in on this computer since you last used it, so its old link was removed.',
} as const

/**
 * The plain text stands in when no colleague is known for the shut lines.
 */
export const COLLEAGUE_APPROVAL_COPY = {
  title: 'A colleague must approve this computer',
  text: 'Until then it can’t open your practice’s messages. Read them this code when they ask.',
  // The names come shortened to first names where possible and joined into one phrase.
  askText: (names: string) =>
    `Until then it can’t open your practice’s messages, so ask ${names} what came in. Read them this code when they approve it.`,
} as const

export const SHUT_LINES_COPY = {
  // Takes the line names already joined by andList.
  title: (lines: string) => `New texts and calls on ${lines} can’t be read here yet`,
  askAgain: 'Ask again',
} as const

/**
 * The button signs the person out, which is how they get to sign in again.
 */
export const REMOVED_BY_RECOVERY_COPY = {
  title: 'This computer was removed',
  text: 'This computer was removed when you used your recovery code on another device. Sign in again to link it.',
  action: 'Sign in again',
} as const
