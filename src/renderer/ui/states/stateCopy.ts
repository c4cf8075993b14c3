/**
 * Holds the wording for what is empty, locked or couldn't be loaded, as constants and small
 * functions without state. The keys of `EMPTY_COPY` become `EmptyKind`: `satisfies` checks the
 * shape of its entries, while `as const` keeps their exact words as types. `loadErrorCopy` and
 * `KEYS_SHUT_COPY` share the keys `title`, `text` and `action`, which is how `LoadError` can lay
 * one over the other.
 */
export const EMPTY_COPY = {
  dashboard: {
    title: 'You’re all caught up',
    text: 'New calls, messages and submissions that need you show up here.',
  },
  calls: {
    title: 'No calls yet',
    text: 'Calls to and from your lines show up here.',
    action: 'Make a call',
  },
  messages: {
    title: 'No messages yet',
    text: 'Texts, secure chats and website chats show up here.',
    action: 'New text',
  },
  contacts: {
    title: 'No contacts yet',
    text: 'Kivo adds callers you missed and visitors who write in your website’s chat. Add everyone else here.',
    action: 'Add a contact',
  },
  schedule: {
    title: 'Nothing booked this week',
    text: 'Visits booked on your booking page, and the ones you add, show up here.',
    action: 'New appointment',
  },
  'forms-inbox': {
    title: 'No submissions yet',
    text: 'Forms that clients fill out show up here if they go to you.',
    action: 'Share a form',
  },
  'forms-sent': {
    title: 'Nothing sent yet',
    text: 'Forms and packets you send to clients are tracked here until they’re done.',
    action: 'Send forms',
  },
  'my-forms': {
    title: 'No forms yet',
    text: 'Start from a template, like Contact us or a new client packet.',
    action: 'New form',
  },
  packets: {
    title: 'No packets yet',
    text: 'A packet is a set of forms a client fills out in one go.',
    action: 'New packet',
  },
  automations: {
    title: 'No automations yet',
    text: 'Do something when a form comes in, like email your team or add a tag.',
    action: 'New automation',
  },
  'team-chat': {
    title: 'No messages yet',
    text: 'Talk with your team. Only people in your practice see it.',
  },
} as const satisfies Record<string, { title: string; text: string; action?: string }>

/**
 * A key added above becomes a kind at once, and then needs an icon in `PageEmptyState` as well.
 */
export type EmptyKind = keyof typeof EMPTY_COPY

/**
 * Spaces around the query don't reach the title: " ana " is quoted as “ana”.
 */
export const searchEmptyCopy = (query: string) => ({
  title: `No one matches “${query.trim()}”`,
  text: 'Try a name, phone number or email.',
  action: 'Clear search',
})

/**
 * Picks the second sentence in `loadErrorCopy`: "this line" matches and gives "Nothing is lost.",
 * while "calls" doesn't and gives "Your calls are safe." The space at the end keeps longer words,
 * such as "whatever", from matching.
 */
const HAS_ARTICLE = /^(the|this|these|what|your) /

/** After a forgotten password, for whatever the keys protect. */
export const KEYS_SHUT_COPY = {
  title: 'Locked until your keys are back',
  text: 'Your password was reset, so this waits for your keys. Nothing is lost. Calls still work.',
  action: 'Bring them back',
  banner: 'Your messages, contacts and forms are locked until your keys are back. Calls still work.',
}

/** For what is there but can't be opened on this computer. */
export const shutCopy = (what: string, reason: string) => ({ title: `Kivo can’t open ${what} here yet`, text: reason })

/** `what` is a plural, such as "calls", or one thing with its article, such as "this line". */
export const loadErrorCopy = (what: string) => ({
  title: `Couldn’t load ${what}`,
  text: `Kivo couldn’t reach the server. ${HAS_ARTICLE.test(what) ? 'Nothing is lost.' : `Your ${what} are safe.`}`,
  stale: `Couldn’t refresh ${what}. What you see may be out of date.`,
  filling: `Kivo is still bringing older ${what} to this computer.`,
  action: 'Try again',
  busy: 'Trying…',
})
