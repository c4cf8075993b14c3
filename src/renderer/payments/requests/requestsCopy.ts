/** Those that were made elsewhere still show, and can be sent again. */
export const NO_REQUESTS_YET = 'You can’t make payment requests in Kivo yet.'

/**
 * Fixed texts for the list, its filters, its search and the detail beside it. The action labels
 * here are also what rowAction and afterActionWords return, so a change shows on the buttons and
 * in the notes after them.
 */
export const REQUESTS_COPY = {
  tabs: { waiting: 'Waiting', paid: 'Paid', all: 'All' },
  columns: { client: 'Client', for: 'For', amount: 'Amount', status: 'Status', date: 'Date' },
  emptyTitle: 'No payment requests yet.',
  emptyText: NO_REQUESTS_YET,
  emptyTab: {
    waiting: 'Nothing waiting. Every request has been paid or closed.',
    paid: 'No payments yet.',
    all: 'No payment requests yet.',
  },
  emptyFiltered: 'No requests match these filters.',
  clearFilters: 'Clear filters',
  searchLabel: 'Search client names',
  searchPlaceholder: 'Client name',
  // A function, because the sentence quotes what was typed.
  searchNone: (text: string) => `No requests for a client named “${text}” on this computer.`,
  searchCapped: 'Showing the first 20 clients that match. Type more of the name to narrow it.',
  errorTitle: 'Couldn’t load payment requests.',
  retry: 'Try again',
  loadMore: 'Load more',
  loadingMore: 'Loading…',
  pick: 'Choose a request to see it here.',
  gone: 'This request isn’t available.',
  detailFailed: 'Couldn’t load this request.',
  remind: 'Remind',
  sendAgain: 'Send again',
  sendNow: 'Send now',
  remindedJustNow: 'Reminded just now',
  filters: 'Filters',
  offline: 'You’re offline',
}

/**
 * The last resort of errorWords, for a code without an entry and for no code at all.
 */
const FAILED = 'That didn’t go through. Try again.'

/**
 * Keyed by error code. EMAIL_PAUSED can also come from useRowActions, which checks for it before
 * it calls the service. UNKNOWN is what that hook passes for a failure without a code, so such a
 * failure gets the careful wording rather than the general one.
 */
const ERROR_WORDS: Readonly<Record<string, string>> = {
  OFFLINE: 'You’re offline. Try again when you’re connected.',
  OFFLINE_LIMIT: 'Connect to the internet to see payments.',
  VAULT_LOCKED: 'Unlock Kivo to see payments.',
  STRIPE_SLOW: 'Payments are slow to respond right now. Try again in a minute.',
  QUIET_HOURS: 'It’s quiet hours for this client. Try again later.',
  CHANNEL_BLOCKED: 'This client can’t get payment texts right now.',
  NO_CONSENT_BASIS: 'No texting consent on file for this client.',
  EMAIL_PAUSED: 'Not sent: Kivo has paused your practice’s email.',
  PAYMENTS_OFF: 'Payments is off for your practice.',
  NOT_ALLOWED: 'You can’t do that here.',
  PAYING_NOW: 'The client is paying right now. Check again in a moment.',
  ALREADY_PAID: 'Already paid.',
  DUPLICATE_RECENT: 'A request like this went out a few minutes ago.',
  STEP_UP_REQUIRED: 'Confirm it’s you to do that.',
  // For ten minutes, another try goes out as the same request.
  UNKNOWN: 'Kivo can’t tell whether that went through. Trying again now won’t send it twice.',
}

/**
 * Looks at the table's own keys only; a code like "constructor" would otherwise return an
 * inherited function instead of text.
 */
export const errorWords = (code: string | undefined): string =>
  (code !== undefined && Object.hasOwn(ERROR_WORDS, code) ? ERROR_WORDS[code] : undefined) ?? FAILED
