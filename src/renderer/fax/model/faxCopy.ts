/*
 * Holds the wording of the fax screens in one place, as plain strings and a few functions for
 * sentences with details in them. The functions take text that is already formatted and leave out
 * the parts that are null or empty, so callers needn't build sentences themselves. The kinds and
 * labels are typed by the shared fax types, so a new kind or label without a word here fails the
 * type check.
 */
import { FAX_CONTACT_KINDS, type FaxContactKind, type FaxLabel } from '#shared/practice/fax.ts'

/**
 * Short words for the state of a fax. They stand before FAX_COPY because it reads waitingForKey
 * from here while it is being built.
 */
export const FAX_WORDS = {
  arriving: 'Arriving now',
  arrivingTitle: 'Fax arriving',
  newFax: 'New',
  waitingForKey: 'Waiting for your practice key',
  cantOpenHere: 'Can’t open on this computer',
  didntArrive: 'Didn’t arrive',
  didntGoThrough: 'Didn’t go through',
  sending: 'Sending',
  delivered: 'Delivered',
  noDate: 'No date',
}

/**
 * Keyed by the stored value, so the words can change without touching saved contacts.
 */
export const FAX_KIND_WORDS: Record<FaxContactKind, string> = {
  provider: 'Provider',
  insurer: 'Insurer',
  lab: 'Lab',
  school: 'School',
  other: 'Other',
}

/**
 * Follows the order of FAX_CONTACT_KINDS, so that list also sets the order of the choices.
 */
export const FAX_KIND_OPTIONS = FAX_CONTACT_KINDS.map((value) => ({ value, label: FAX_KIND_WORDS[value] }))

/**
 * "other" is excluded by type, so code that looks up a word has to deal with that label first.
 */
export const LABEL_WORDS: Record<Exclude<FaxLabel, 'other'>, string> = {
  referral: 'Referral',
  records: 'Records',
  prior_auth: 'Prior auth',
  lab_results: 'Lab results',
}

/**
 * Entries that are functions need their arguments in the order given, and several of those are
 * strings side by side, so the type check won't notice two that are swapped.
 */
export const FAX_COPY = {
  title: 'Faxes',
  received: 'Received',
  sent: 'Sent',
  contacts: 'Fax contacts',
  sendFax: 'Send a fax',
  sendOff: 'Get a fax number in Lines first.',
  addContact: 'Add fax contact',
  loading: 'Opening your faxes',
  searching: 'Looking through older faxes…',
  searchCut: 'Older faxes couldn’t be searched.',
  errorTitle: 'Your faxes didn’t load',
  errorText: 'Check your connection, then try again.',
  offTitle: 'Fax isn’t on yet',
  offText: 'Faxes show here once fax is turned on for your practice.',
  numbersErrorTitle: 'Your fax numbers didn’t load',
  numbersErrorText:
    'Kivo couldn’t reach the server, so it can’t tell which fax number you have. Nothing is lost. Check your connection, then try again.',
  emptyTitle: 'No faxes yet',
  copyNumber: 'Copy fax number',
  emptySentTitle: 'Nothing sent yet',
  emptySentText: 'Faxes you send from Kivo show here with how they went.',
  sendingRecordsTitle: 'Sending records?',
  pick: 'Pick a fax',
  pickText: 'Its pages show here.',
  fcPick: 'Pick an office',
  fcSearch: 'Name or fax number',
  fcEmpty: 'Kivo adds offices here by itself when you send to a new number or name a sender.',
  fcUnsupported: 'Fax contacts need the newest Kivo server. They show here once it’s updated.',
  doneToast: 'Marked done',

  noNumberTitle: 'Get your fax number',
  noNumberText:
    'Referrals, records and prior auths from other offices arrive here, and you can fax records from any client’s page.',
  bringTitle: 'Bring your fax number',
  bringText:
    'Keep the number other offices already have. It moves in about 1–3 weeks; faxes keep arriving at your old service until then. You’ll need a recent bill.',
  newTitle: 'Get a new number',
  newText: 'Pick a local number now. It can receive faxes in about a minute.',
  previewLabel: 'How faxes will look',
  previewText: 'Each fax shows who sent it, what it is and who it’s about. Kivo learns the offices you fax with.',
  movingTitle: 'Your fax number is moving to Kivo',
  // An empty day drops the middle part. With "Friday" it reads "… is on its way: move day is
  // Friday. Until then, …", and with an empty text "… is on its way. Until then, …".
  movingText: (number: string, day: string) =>
    `${number} is on its way${day && `: move day is ${day}`}. Until then, faxes keep arriving at your old fax service, and you send from there too.`,
  movingOpen: 'See the move in Lines',
  draftTitle: 'Finish moving your fax number',
  // For a move in the "draft" stage, which the practice has yet to send.
  draftText: (number: string) => `The request to move ${number} hasn’t been sent yet.`,
  // For the "needs_corrections" stage. It shares its title and button with the draft, so this
  // sentence alone tells the user that the request was sent and came back.
  sentBackText: (number: string) =>
    `Your old fax service needs a correction before ${number} can move. Without an answer, the request is closed after 14 days.`,
  draftOpen: 'Continue in Lines',

  pendingTitle: 'Can’t open this fax here yet',
  pendingText:
    'Faxes are locked with your practice key. This computer doesn’t have the key yet. Link it from a computer or phone that’s already set up, and the fax opens here.',
  linkComputer: 'Link this computer',
  keyHelp: 'How the practice key works',
  pendingServerTitle: FAX_WORDS.waitingForKey,
  pendingServerText:
    'This fax came in before your practice’s encryption key was ready. Kivo keeps it sealed at the fax carrier and shows it here as soon as the key is set up.',
  pendingKnowTitle: 'What we know without opening it',
  // Each detail brings its own comma or preposition, so any of them can be missing. "3 pages",
  // "9:12 am" and null give "3 pages, arrived at 9:12 am. Who sent it …". With all three null the
  // sentence starts with a small "arrived".
  pendingKnowText: (pages: string | null, time: string | null, number: string | null) =>
    `${pages ? `${pages}, ` : ''}arrived${time ? ` at ${time}` : ''}${number ? ` on ${number}` : ''}. Who sent it is locked too, with the pages, so nothing about it can leak.`,
  pendingKnowTeam: 'Teammates whose devices are set up can open it now.',
  receivingText: 'This fax is still arriving. Its pages show here when it’s done.',
  noPages: 'This PDF has no pages.',
  noFile: 'This fax has no pages to show.',
  keyMissing:
    'This computer can’t open this fax yet. Unlock Kivo, or ask someone at your practice to approve this computer.',
  unreadable: 'This fax couldn’t be opened. Try again, or download it on another computer.',
  clientDeleted: 'The client this was attached to was deleted.',
  unknownNumber: 'Unknown number',
  newFax: 'New fax',
  deleteTitle: 'Delete this fax?',
  // The verb hangs on the exact text "1 page": that gives "The 1 page from Lakeside is deleted",
  // while "4 pages" gives "are". Null pages read as "The pages … are deleted". If the page wording
  // changes elsewhere, this comparison has to change with it. The part about the story appears
  // only with a client.
  deleteText: (pages: string | null, from: string | null, practice: string, client: string | null) =>
    `The ${pages ?? 'pages'} ${from ? `from ${from} ` : ''}${pages === '1 page' ? 'is' : 'are'} deleted for everyone at ${practice}${client ? `, and from ${client}’s story` : ''}. You can’t undo this.`,

  whatIsIt: 'What is it?',
  whoAbout: 'Who is it about?',
  whoSent: 'Who sent it?',
  whoSentPlaceholder: 'Name, as it reads on the fax',
  saveAsFaxContact: 'Save as fax contact',
  createContact: 'Create contact',
  attachToClient: 'Attach to client',
  referralHint: 'A referral is usually someone new.',
  openContact: 'Open contact',
  change: 'Change',
  forward: 'Forward by fax',
  download: 'Download',
  print: 'Print',
  other: 'Other…',
  notInContacts: 'Not in your fax contacts',
  faxContact: 'Fax contact',
  // Takes the name as it should be read, since "’s story" is added straight after it.
  confirmationSaved: (who: string) => `The confirmation is also saved in ${who}’s story.`,
  downloadConfirmation: 'Download confirmation',
  sendAgain: 'Send again',
  changeNumber: 'Change number',
  sendingHint: 'Faxes usually take a minute or two.',
}

/**
 * Kept apart from FAX_COPY: a short invitation to set up fax, with one action and a way to dismiss
 * it.
 */
export const FAX_HINT_COPY = {
  title: 'Get faxes in Kivo',
  text: 'Referrals and records from other offices land here, and you can fax from any client’s page.',
  action: 'Set up fax',
  dismiss: 'Not now',
}
