/*
 * Holds the words of the contacts pages, with small functions where a sentence depends on the
 * contact, and the words for how a contact came to be. The functions only build text: callers pass
 * in dates and phone numbers already formatted.
 */
import type { PersonRecord } from '#shared/clients/contacts.ts'
import type { FormsInboxRow } from '#shared/forms/formsInbox.ts'
import { textOf } from '#shared/values/read.ts'
import { andList } from '#shared/values/words.ts'

/**
 * Components import this as `COPY`. Entries that are functions have to be called with their
 * values; the rest are used as they are.
 */
export const CONTACTS_SPINE_COPY = {
  title: 'Contacts',
  search: 'Name, number or tag',
  everyone: 'Everyone',
  tags: 'Tags',
  noTags: 'No tags yet. Add one from a contact.',
  newContact: 'New contact',
  story: 'Story',
  newestFirst: 'Newest first',
  storyNoDate: 'No date',
  // An empty first name reads “with them”, so a nameless contact still gets a whole sentence.
  storyEmpty: (firstName: string) => `Calls, texts and visits with ${firstName || 'them'} show here.`,
  storyIncomplete: 'Some calls, texts or visits couldn’t be loaded.',
  loading: 'Loading contacts',
  storyLoading: 'Loading their story…',
  empty: 'No contacts yet',
  emptyText: 'Kivo adds callers you missed and visitors who write in your website’s chat. Add everyone else here.',
  noMatch: 'Nobody matches',
  noMatchText: 'Try another name, number or tag.',
  pick: 'Pick a contact',
  pickText: 'Their calls, texts and visits show here, newest first.',
  errorTitle: 'Couldn’t load contacts',
  errorText: 'Check your connection, then try again.',
  locked: 'Unlock to see contacts',
  lockedText: 'Contacts open with your password, like messages.',
  waiting: 'Contacts are on their way',
  waitingText:
    'Contacts are encrypted with your practice’s key. Another computer on your team hands it to this one the next time it’s open.',
  nextVisit: 'Next visit',
  nothingBooked: 'Nothing booked',
  remindersTo: (phone: string) => `Booked under ${phone}, so its reminders go there.`,
  keepNumber: (phone: string) => `${phone} is still theirs too`,
  remindersStay: 'Reminders for booked visits, forms and payment requests already sent still go to the old one.',
  visitsUnknown: 'Couldn’t check the calendar',
  note: 'Note for the team',
  noteEmpty: 'Add a note everyone on the team can see.',
  whoTitle: 'Who is this?',
  // Only the phones are looked at: one or more gives “a number”, and none is taken to mean that
  // there is an email address.
  whoText: (contact: Pick<PersonRecord, 'phones'>) =>
    `Only ${contact.phones.length > 0 ? 'a number' : 'an email address'} so far. Add a name after you talk, or send a form so they can tell you themselves.`,
  // The ending depends on `others`. With none, the advice is to add the name once you know that
  // it's them; with “Omar Vega”, it says that he gave it too and leaves open who it is. A form
  // without a title is called “Form”. The test of the “Who is this?” block matches parts of this
  // sentence, so rewording it can break that test.
  whoWrote: (
    contact: Pick<PersonRecord, 'phones'>,
    form: Pick<FormsInboxRow, 'name' | 'form_title'>,
    when: string,
    others: string[],
  ) =>
    `${form.name} gave this ${contact.phones.length > 0 ? 'number' : 'email address'} in “${form.form_title ?? 'Form'}”, ${when}. ${others.length > 0 ? `${andList(others)} gave it too. Add the name once you know who it is.` : 'Add the name once you know that it’s them.'}`,
  handledText:
    'Marked handled for everyone in the practice. It leaves Today and the Now card on every computer and phone.',
  noteChanged: (note: string) => `A colleague just changed this note to: “${note}”`,
  gone: 'A colleague just deleted this contact, or merged it with another. Copy what you still need.',
  saveFailed: 'Couldn’t save. Try again.',
  deleteFailed: 'Couldn’t delete the contact. Try again.',
  deleteChanged: 'A colleague just changed this contact, so it wasn’t deleted. Look at it again first.',
}

/** Why two contacts weren't merged. */
export const MERGE_FAILURES = {
  NOTES_TOO_LONG: 'Together, their notes are too long for one contact. Shorten one of them, then merge.',
  TOO_MANY_TAGS: 'Together, they have more tags than one contact can hold. Remove some, then merge.',
  CONTACT_CHANGED: 'A colleague just changed one of them. Look at both again, then merge.',
  CONTACT_GONE: 'A colleague just deleted one of them, or merged it.',
  MERGE_WAITS: 'The connection was lost. The merge finishes by itself once Kivo is online again.',
}

/** How a contact came to be, worded to follow "Added". */
export const SOURCE_HOW = new Map([
  ['manual', 'by your team'],
  ['missed_call', 'from a missed call'],
  ['voicemail', 'from a voicemail'],
  ['webchat', 'from website chat'],
  ['submission', 'from a form'],
  ['fax', 'from a fax'],
])

/**
 * A contact whose source has no kind counts as added by the team. Other kinds pass through
 * unchecked, so looking one up in `SOURCE_HOW` can give undefined.
 */
export const sourceKindOf = (contact: PersonRecord): string => textOf(contact.source?.kind) || 'manual'
