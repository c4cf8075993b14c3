/*
 * The fixed wording of the inbox, kept as data apart from the components that show it. Two tables
 * are keyed by submission status and one by the state of the keys, so a screen looks its text up
 * by the value it already holds.
 */
import type { InboxState, SubmissionStatus } from '#shared/forms/formsInbox.ts'

interface Words {
  title: string
  text: string
}

export const FORMS_INBOX_SPINE_COPY = {
  title: 'Inbox',
  loading: 'Opening your submissions',
  errorTitle: 'Couldn’t load your inbox',
  errorText: 'Check your connection, then try again.',
  pick: 'Pick a submission',
  pickText: 'Its answers, signature and files show here.',
  allForms: 'All forms',
  allTags: 'All tags',
  doneToast: 'Marked done',
  privacy: 'Encrypted for the people this form is sent to. Only they can open it.',
  failed: 'That didn’t work. Try again.',
  zipSaved: 'ZIP saved. Share the password separately.',
  // Takes the count of files left out. With 1 it reads "without a file that couldn’t be opened",
  // with 3 "without 3 files that couldn’t be opened". It has no wording for 0, which is the case
  // for zipSaved.
  zipIncomplete: (missing: number) =>
    `The ZIP was saved without ${missing === 1 ? 'a file' : `${missing} files`} that couldn’t be opened. Export it again before you delete anything here.`,
}

export const INBOX_TAB_LABEL: Record<SubmissionStatus, string> = { new: 'New', done: 'Done', spam: 'Spam' }

export const INBOX_TAB_EMPTY: Record<SubmissionStatus, Words> = {
  new: { title: 'Nothing new', text: 'Forms people fill in show here, encrypted for you.' },
  done: { title: 'Nothing done yet', text: 'Submissions you mark done move here.' },
  spam: { title: 'No spam', text: 'Submissions marked spam, by you or an automation, move here.' },
}

/**
 * What to say for each key state that keeps submissions closed. Because the record is typed over
 * the states except ready, a new state in InboxState fails to compile until it gets a text here.
 */
export const KEY_TEXT: Record<Exclude<InboxState['keys'], 'ready'>, Words> = {
  locked: { title: 'Unlock to see submissions', text: 'Submissions open with your password, like messages.' },
  no_key: {
    title: 'Unlock to see submissions',
    text: 'Your inbox key is made the first time you unlock with your password on an approved computer.',
  },
  waiting: {
    title: 'Your submissions are still locked here',
    text: 'Open Kivo on a computer that already has them. Forgot your password? Your recovery code brings them back.',
  },
  not_linked: {
    title: 'This computer isn’t linked to your inbox yet',
    text: 'Unlock with your password to link it. Submissions sent from then on arrive here.',
  },
  unavailable: { title: 'Forms isn’t in this build', text: 'Form submissions come with the new Kivo.' },
}
