/** Messages in braces are filled by `fillMessage`. An element's own messages replace most of these. */
export const RULE_MESSAGES = {
  min_len: 'Use at least {min} characters.',
  max_len: 'Use {max} characters or fewer.',
  pattern: 'Check the format of this answer.',
  min: 'Enter {min} or more.',
  max: 'Enter {max} or less.',
  step: 'Use steps of {step}.',
  whole: 'Enter a whole number.',
  number: 'Enter a number.',
  phone: 'Enter a valid phone number.',
  phone_digits: 'Enter a {n}-digit phone number, or start with + and your country code.',
}

/**
 * Fixed sentences without placeholders, so they can be shown as they are, unlike the messages
 * above that need filling.
 */
export const CHECK_COPY = {
  required: 'This field is required.',
  email: 'Enter a valid email.',
  mobile: 'Enter a valid mobile number (10 to 15 digits).',
  unread: 'Please confirm you have read this document.',
  state: 'Choose a state from the list.',
  zip: 'Enter a 5-digit ZIP code, like 60601 or 60601-1234.',
  postal: 'Enter a valid postal code.',
}

/**
 * `poweredBy` keeps its trailing space because a name is meant to follow it directly.
 */
export const FORM_COPY = {
  select: 'Select',
  other: 'Other',
  toggle: 'Yes',
  captcha: 'Captcha',
  unsupported: 'Unsupported element',
  moreQuestions: 'More questions',
  emptyRow: 'Empty row',
  emptySection: 'Empty section',
  hipaa: 'Built for HIPAA',
  poweredBy: 'Powered by ',
  product: 'Kivo',
}

/**
 * `sent` is the wording for when there is no practice name; `sentTo` puts its argument in
 * unchecked, so a blank name would leave a gap before the full stop.
 */
export const STATE_COPY = {
  thanks: 'Thank you',
  sent: 'Your answers were sent.',
  sentTo: (practice: string) => `Your answers were sent to ${practice}.`,
  almostDone: 'Almost done',
  confirmSubscription: 'Check your email to confirm your subscription.',
  retry: 'Try again',
}

export const SIGNATURE_COPY = {
  how: 'How to sign',
  drawTab: 'Draw',
  typeTab: 'Type my name',
  drawLabel: 'Draw your signature',
  signHere: 'Sign here',
  arrowKeys: 'You can also draw with the arrow keys.',
  clear: 'Clear',
  nameLabel: 'Typed name',
  namePlaceholder: 'Type your name',
  dateLabel: 'Date',
}

/**
 * `drop` ends in a space so that `browse` can continue the sentence as a separate piece. Sizes are
 * given in megabytes, so a limit held in bytes has to be converted first.
 */
export const FILE_COPY = {
  drop: 'Drag & drop files here or ',
  browse: 'browse',
  anyFile: 'Any file',
  maxSize: (megabytes: number) => `Max ${megabytes}MB`,
  upTo: (count: number) => `Up to ${count} files`,
  // One gives "Maximum 1 file allowed." and three gives "Maximum 3 files allowed."
  tooMany: (count: number) => `Maximum ${count} ${count === 1 ? 'file' : 'files'} allowed.`,
  tooLarge: (name: string, megabytes: number) => `${name} is too large. Maximum size is ${megabytes}MB.`,
  wrongType: (name: string) => `${name} is not an accepted file type.`,
  failed: 'Failed',
  remove: (name: string) => `Remove ${name}`,
}

export const PDF_COPY = {
  unnamed: 'Document',
  previewLater: 'PDF preview available when form is published',
  noFile: 'Select a PDF file in the properties panel',
  download: 'Download',
  // The name is set in straight quotes, as part of a statement in the client's own voice.
  acknowledge: (name: string) => `I have read and downloaded "${name}"`,
}

/**
 * The wording changes from a promise while the form is being filled in to a confirmation once it
 * is sent.
 */
export function privacyLine(practiceName: string | undefined, sent: boolean): string {
  // `||` and not `??`, because a name of spaces trims to an empty string, which must also fall
  // back to "the practice".
  const reader = practiceName?.trim() || 'the practice'
  return sent ? `Sent privately. Only ${reader} can read it.` : `Private. Only ${reader} can read this.`
}
