/*
 * Translates the account as the service reports it into one state for the settings, and into the
 * words that go with it. Status comes first; what is due, the reason for disabling and the enabled
 * flags settle the cases that a status leaves open. The word builders share the helpers for counts
 * and for naming the owner, so an admin is told who can act. All of it is computed from the
 * arguments alone.
 */
import type { PaymentsFailureDetails, PayoutAccountView } from '#shared/practice/payments.ts'
import { formatDate } from '#shared/time/day.ts'

export type PayoutRole = 'owner' | 'admin'
export type PayoutState =
  | 'not_set_up'
  | 'waiting'
  | 'continue_setup'
  | 'checking'
  | 'review'
  | 'ready'
  | 'needs_info'
  | 'paused'
  | 'disconnected'
  | 'rejected'
  | 'unknown'

/** What the settings show. `opened`: this person has the processor's form open in the browser. */
export function payoutStateOf(account: PayoutAccountView, role: PayoutRole, opened: boolean): PayoutState {
  const { status, requirements_due, disabled_reason, charges_enabled, payouts_enabled } = account
  const due = requirements_due.count > 0
  // The open form counts only for an owner; an admin is never shown as waiting for it.
  const waits = role === 'owner' && opened
  const unfinished = waits ? 'waiting' : 'continue_setup'
  switch (status) {
    case 'not_started':
      return waits ? 'waiting' : 'not_set_up'
    case 'onboarding':
      // To an admin, a setup the owner has begun still counts as not set up, so they see the
      // reminder rather than a list of missing details.
      return role === 'admin' ? 'not_set_up' : unfinished
    case 'review':
      // Anything still due outranks the review, because the person has to act before the checks
      // can be all that is left.
      if (due) return unfinished
      return disabled_reason === 'under_review' ? 'review' : 'checking'
    case 'active':
      return 'ready'
    case 'restricted':
    case 'disabled':
      // If either flag is on, the account has worked and is now held up: 'paused'. With 2 things
      // due and both flags off it counts as unfinished setup instead.
      if (due) return charges_enabled || payouts_enabled ? 'paused' : unfinished
      // Nothing is due from here on, so the reason tells a running check or review from a pause.
      if (disabled_reason === 'requirements.pending_verification') return 'checking'
      return disabled_reason === 'under_review' ? 'review' : 'paused'
    case 'needs_info':
    case 'disconnected':
    case 'rejected':
    case 'unknown':
      // These statuses bear the same names as the states, so they pass through unchanged.
      return status
  }
}

export const OWNER_FALLBACK = 'the owner'
/**
 * Compares with the fallback words themselves, so callers without a name must pass OWNER_FALLBACK
 * and not a text of their own.
 */
export const known = (owner: string) => owner !== OWNER_FALLBACK
const onlyOwner = (owner: string) => (known(owner) ? `Only ${owner}, the owner,` : 'Only the owner')

const TRY_AGAIN = 'That didn’t work. Try again.'
const OFFLINE = 'You’re offline. Connect to the internet and try again.'

/**
 * Null and a missing entry differ: null means that no notice is wanted, a missing code gets the
 * general text.
 */
const ERROR_TEXTS: Readonly<Record<string, string | null>> = {
  OFFLINE,
  OFFLINE_LIMIT: OFFLINE,
  BROWSER_NOT_OPENED: 'Your browser didn’t open. Try Open Stripe again.',
  RATE_LIMITED: 'Too many tries. Try again later.',
  ALREADY_IN_PROGRESS: 'Your Stripe account is already being set up. Try again in a minute.',
  STRIPE_SLOW: 'Stripe is slow to answer. Try again in a few minutes.',
  UNKNOWN: 'Kivo can’t tell whether that went through. Trying again now won’t do it twice.',
  // The person closed the dialog that asks for it.
  FRESH_SIGN_IN_REQUIRED: null,
}

/** Null for a failure that needs no notice. */
export function payoutErrorText(code: string, details: PaymentsFailureDetails, owner: string): string | null {
  // The name sent with the failure wins over the one the page looked up.
  const name = details.owner_first_name ?? owner
  if (code === 'OWNER_SETS_UP_PAYOUTS')
    return known(name) ? `${name} (owner) sets up payouts` : 'The owner sets up payouts'
  if (code === 'OWNER_CONTINUES_WITH_STRIPE') return `Ask ${name} to continue with Stripe.`
  if (code === 'STRIPE_REPRESENTATIVE_ONLY') {
    const representative = details.representative_name ?? 'The person who set up payouts'
    return `${representative} still manages the Stripe account. Ask them to add you as an owner in Stripe.`
  }
  // Only the table's own keys count, so a code such as 'toString' is not answered with an
  // inherited function.
  const text = Object.hasOwn(ERROR_TEXTS, code) ? ERROR_TEXTS[code] : undefined
  return text === undefined ? TRY_AGAIN : text
}

/**
 * things(1, ' more') gives "1 more thing" and things(3) gives "3 things".
 */
const things = (count: number, more = '') => (count === 1 ? `1${more} thing` : `${count}${more} things`)

export interface StateWords {
  title: string
  text: string
}

export function continueSetupWords({ requirements_due: due }: PayoutAccountView, role: PayoutRole, owner: string) {
  const who = role === 'owner' ? 'you' : owner
  const overdue = (due.past_due_count ?? 0) > 0
  // A count of 0 still needs a sentence, so it becomes vague rather than "0 things".
  const what = due.count > 0 ? things(due.count) : 'a few things'
  // The admin's sentence ends in a space because the next one is attached directly; the owner's
  // template has its own space.
  const late =
    role === 'owner'
      ? 'Some were due already, so clients can’t pay you yet.'
      : 'Some were due already, so clients can’t pay yet. '
  const text =
    role === 'owner'
      ? `${overdue ? late : 'Stripe takes payments for you once they’re added.'} It usually takes about 10 minutes.`
      : `${overdue ? late : ''}${onlyOwner(owner)} can add them in Stripe.`
  return { title: `Stripe needs ${what} from ${who}`, text }
}

export function needsInfoWords({ requirements_due: due }: PayoutAccountView, role: PayoutRole, owner: string) {
  // Date.parse gives NaN when there is no deadline. An empty result drops the date from the title
  // and turns "by then" into "soon".
  const deadline = formatDate(Date.parse(due.earliest_deadline ?? ''), 'monthDay')
  const what = due.count > 0 ? things(due.count, ' more') : 'a bit more'
  const text =
    role === 'owner'
      ? `Add them ${deadline ? 'by then' : 'soon'} to keep payouts on.`
      : `${onlyOwner(owner)} can add them in Stripe.`
  return { title: `Stripe needs ${what}${deadline && ` by ${deadline}`}`, text: `${text} Clients can still pay you.` }
}

/**
 * Charges still on means that only the money to the bank is held back; charges off means that
 * clients can't pay either.
 */
export function pausedWords({ requirements_due: due, charges_enabled }: PayoutAccountView): StateWords {
  const what = due.count > 0 ? things(due.count) : 'some information'
  return charges_enabled
    ? {
        title: 'Payouts are paused',
        text: `Stripe needs ${what} before it sends money to your bank again. Clients can still pay you.`,
      }
    : { title: 'Payments are paused', text: `Stripe needs ${what} before clients can pay you again.` }
}
