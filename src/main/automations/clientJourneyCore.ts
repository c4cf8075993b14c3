/*
 * Loads and saves the client journey settings, sends test replies, lists who is waiting and closes
 * inquiries. Requests go through ask, which logs failures; the answers are then read by
 * settingsFrom and waitingFrom or turned into refusals that a person can read. When the answer to
 * a save or a Done is lost, the state is read back to settle it. A test has nothing to read back,
 * so its outcome stays unknown.
 */
import { holds } from '#main/core/api/holds.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import {
  isDecision,
  refusalOf,
  type ApiRequest,
  type ServiceAnswer,
  type ServiceCall,
} from '#main/core/signedInRequest.ts'
import {
  draftOf,
  WAITING_REASONS,
  type JourneyDraft,
  type JourneyRefusal,
  type JourneySaved,
  type JourneySettings,
  type JourneyTest,
  type JourneyTested,
  type JourneyWaiting,
  type JourneyWaitingItem,
} from '#shared/automations/clientJourney.ts'
import {
  errorCodeIn,
  errorMessageIn,
  isRecordObject,
  listOf,
  nonBlankOrNull,
  oneOf,
  recordOf,
  textOf,
} from '#shared/values/read.ts'

/**
 * Stands in when the settings hold no text. The names in braces stay as they are, as nothing in
 * this module fills them in.
 */
const DEFAULT_SUBJECT = 'Thanks for reaching out to {practice}'
const DEFAULT_BODY =
  'Hi {first_name},\n\nThanks for reaching out to {practice}. You can pick a time that works for you with the button below.'
const DEFAULT_WAITING_HOURS = 2

const UNREACHABLE = 'Couldn’t reach Kivo. Check your connection and try again.'
const TEST_UNKNOWN = 'Kivo can’t tell whether the test was sent. Look in your inbox before you try again.'
const NOT_YOUR_PAGE = 'That isn’t one of your booking pages. Pick another.'
const TOO_MANY_TESTS = 'That’s a lot of tests. Try again in an hour.'

/**
 * The keys are upper case because codeTextOf raises the service's code to upper case before the
 * lookup. For a code that isn't listed, the callers fall back to other texts.
 */
const CODE_TEXT = new Map([
  ['INVALID_BOOKING_PAGE', NOT_YOUR_PAGE],
  ['BOOKING_PAGE_REQUIRED', 'Pick the booking page to send, then turn it on.'],
  ['BOOKING_PAGE_UNAVAILABLE', 'That booking page isn’t live right now. Publish it, or pick another.'],
  ['INVALID_ASSIGNEE', 'That person isn’t on your team anymore. Pick someone else.'],
  ['NO_ACCOUNT_EMAIL', 'Your account has no email address to send the test to.'],
  ['VALIDATION_ERROR', 'Something in the reply isn’t right. Check the subject and message.'],
  ['RATE_LIMITED', TOO_MANY_TESTS],
])

export interface ClientJourneyDeps {
  /** False in the line-only build. */
  available: boolean
  request: ApiRequest
  /**
   * Calling it marks the current session; the returned check turns false once that session has
   * ended.
   */
  epochGuard: () => () => boolean
  /**
   * Milliseconds as from Date.now, used to date a save whose answer carries no settings.
   */
  now: () => number
  warn: LogEvent
}

export function createClientJourney({ available, request, epochGuard, now, warn }: ClientJourneyDeps) {
  // The what argument is only a label for the log. Failures are returned, not thrown, so each
  // caller decides what they mean.
  async function ask(what: string, path: string, call?: ServiceCall): Promise<ServiceAnswer> {
    const answer = await request(`/client-journey/${path}`, call)
    // A 404 with NOT_FOUND is about one record. Any other 404 comes from a service without
    // journeys, which is an expected state and stays out of the log.
    const isOld = answer.status === 404 && errorCodeIn(answer.data) !== 'NOT_FOUND'
    if (answer.outcome !== 'done' && !isOld)
      warn('client_journey_failed', { what, status: answer.status, code: errorCodeIn(answer.data) })
    return answer
  }

  /** Null where the service has no journey. */
  async function getSettings(): Promise<JourneySettings | null> {
    if (!available) return null
    const answer = await ask('settings', 'settings')
    if (answer.status === 404) return null
    if (answer.outcome === 'done') return settingsFrom(answer.data)
    // Offline there are no words from the service, so the general text is used.
    throw new Error(saidBy(answer) ?? 'The new client journey couldn’t load. Try again.')
  }

  async function saveSettings(input: JourneyDraft): Promise<JourneySaved> {
    const body = draftOf(input)
    // Putting the same draft twice leaves the same settings, so this call can be marked
    // repeatable.
    const answer = await ask('save', 'settings', { method: 'PUT', body, repeatable: true })
    if (answer.outcome === 'unknown') {
      // The save may have gone through although its answer was lost. Only stored settings that
      // hold all that was sent prove it; a failed read proves nothing and ends in the refusal
      // below.
      const stored = await getSettings().catch(() => null)
      if (stored && holds(stored, body)) return { ok: true, settings: stored }
    }
    if (answer.outcome !== 'done') return saveErrorFrom(answer)
    // Looks at the top level of the answer only. Without settings there, the sent draft is given
    // back with the local time, and the waiting hours become the default.
    const isSettings = 'reply_subject' in recordOf(answer.data)
    const settings = isSettings ? answer.data : { ...body, updated_at: new Date(now()).toISOString() }
    return { ok: true, settings: settingsFrom(settings) }
  }

  /** Sends the person the reply as given, saved or not. */
  async function sendTest(draft: JourneyTest = {}): Promise<JourneyTested> {
    const { reply_subject: subject, reply_body: text, booking_form_id: booking } = draft
    // An undefined text is left out of the body, while a blank one is sent as empty. A missing or
    // empty booking id is left out as well.
    const body = {
      ...(subject !== undefined && { reply_subject: subject.trim() }),
      ...(text !== undefined && { reply_body: text.trim() }),
      ...(booking && { booking_form_id: booking }),
    }
    const answer = await ask('test', 'test', { method: 'POST', body })
    const { ok, to } = recordOf(answer.data)
    // A successful request can still say ok: false in its body, which counts as a refusal. A
    // missing ok counts as sent.
    if (answer.outcome === 'done' && ok !== false) return { ok: true, to: typeof to === 'string' ? to : null }
    return testErrorFrom(answer)
  }

  async function listWaiting(): Promise<JourneyWaiting> {
    if (!available) return { available: false, items: [] }
    const answer = await ask('waiting', 'waiting')
    // A service without journeys gives an unavailable list. Other failures throw, so that an error
    // can't pass for nobody waiting.
    if (answer.status === 404) return { available: false, items: [] }
    if (answer.outcome !== 'done') throw new Error('Couldn’t load who’s waiting.')
    return { available: true, items: listOf(recordOf(answer.data).items).flatMap(waitingFrom) }
  }

  /** Stops the follow-up of inquiries that the practice has dealt with. Resolves with those that the service left undecided. */
  async function submissionStatus(submissionIds: readonly string[], status: 'done' | 'spam'): Promise<string[]> {
    if (!available) return []
    const isCurrent = epochGuard()
    const undecided: string[] = []
    // Goes one by one, since a single answer can make the remaining requests pointless.
    for (const [index, id] of submissionIds.entries()) {
      // What to return if the round stops here, the current id included. With b undecided and a
      // stop at c in a, b, c, d, this is b, c, d.
      const untold = [...undecided, ...submissionIds.slice(index)]
      // Checked before each request, because after a change of session it would go out under
      // someone else's sign-in.
      if (!isCurrent()) return untold
      const path = `submissions/${idInPath(id)}/status`
      const answer = await ask('submission_status', path, { method: 'POST', body: { status } })
      // A 404 without this code means that the service has no journeys at all.
      if (answer.status === 404 && errorCodeIn(answer.data) !== 'NOT_FOUND') return []
      // Offline, or after too many requests, nobody hears of the others either.
      if (answer.outcome === 'notSent') return untold
      // A decision settles the id even if it is a refusal, such as NOT_FOUND. After a 500 the id
      // is kept for another try.
      if (!isDecision(answer)) undecided.push(id)
    }
    return undecided
  }

  async function markDone(journeyId: string): Promise<{ ok: true } | JourneyRefusal> {
    const isCurrent = epochGuard()
    const answer = await ask('done', `${idInPath(journeyId)}/done`, { method: 'POST', body: {} })
    if (answer.outcome === 'done') return { ok: true }
    // In another session the waiting list would say nothing about this journey, so the list is
    // read only while the session still holds.
    if (answer.outcome === 'unknown' && isCurrent()) {
      const waiting = await listWaiting().catch(() => null)
      // An unavailable list is empty too, and every() is true for an empty list. Without the check
      // on available, a service without journeys would look like proof that the journey is done.
      if (waiting?.available && waiting.items.every(({ journey_id }) => journey_id !== journeyId)) return { ok: true }
    }
    return refusal(answer, saidBy(answer) ?? 'Couldn’t mark it done. Try again.')
  }

  return { getSettings, saveSettings, sendTest, listWaiting, submissionStatus, markDone }
}

function settingsFrom(answer: unknown): JourneySettings {
  const outer = recordOf(answer)
  // Takes settings wrapped in a settings field as well as bare ones, as when saveSettings passes
  // its own draft.
  const settings = isRecordObject(outer.settings) ? outer.settings : outer
  // Number turns the text '3' into 3. A missing value gives NaN and null gives 0; neither passes
  // the test below, so both become 2 hours.
  const hours = Number(settings.waiting_after_business_hours)
  return {
    enabled: settings.enabled === true,
    booking_form_id: nonBlankOrNull(settings.booking_form_id),
    reply_subject: nonBlankOrNull(settings.reply_subject) ?? DEFAULT_SUBJECT,
    reply_body: nonBlankOrNull(settings.reply_body) ?? DEFAULT_BODY,
    assignee_sub: nonBlankOrNull(settings.assignee_sub),
    waiting_after_business_hours: Number.isFinite(hours) && hours > 0 ? hours : DEFAULT_WAITING_HOURS,
    updated_at: nonBlankOrNull(settings.updated_at),
  }
}

/**
 * Gives a list of one or none for flatMap. An entry needs a journey_id, a since and a known
 * reason; the other ids may be empty.
 */
function waitingFrom(value: unknown): JourneyWaitingItem[] {
  const item = recordOf(value)
  const [journey_id, since] = [nonBlankOrNull(item.journey_id), nonBlankOrNull(item.since)]
  const reason = oneOf(WAITING_REASONS, item.reason)
  if (!journey_id || !since || !reason) return []
  return [
    {
      journey_id,
      submission_id: textOf(item.submission_id),
      form_id: textOf(item.form_id),
      reason,
      since,
      assignee_sub: nonBlankOrNull(item.assignee_sub),
    },
  ]
}

/** The service's own words, if it answered. */
const saidBy = (answer: ServiceAnswer): string | null =>
  answer.status > 0 && errorCodeIn(answer.data) !== 'NO_SESSION' ? errorMessageIn(answer.data) : null

const codeTextOf = (answer: ServiceAnswer) => CODE_TEXT.get((errorCodeIn(answer.data) ?? '').toUpperCase())

/**
 * The text is the caller's choice, but the code comes from refusalOf, so a lost answer carries
 * UNKNOWN whatever the text says.
 */
const refusal = (answer: ServiceAnswer, error: string): JourneyRefusal => ({
  ok: false,
  error,
  code: refusalOf(answer).code,
})

function saveErrorFrom(answer: ServiceAnswer): JourneySaved {
  const code = (errorCodeIn(answer.data) ?? '').toUpperCase()
  // The prefix also catches booking page codes without a text of their own: BOOKING_PAGE_OTHER
  // still marks the field and says NOT_YOUR_PAGE.
  if (code.startsWith('BOOKING_PAGE') || code === 'INVALID_BOOKING_PAGE')
    return { ...refusal(answer, codeTextOf(answer) ?? NOT_YOUR_PAGE), field: 'booking_form_id' }
  // The order matters. A known code explains the most, and the 403 text comes before the service's
  // own words, so a FORBIDDEN with the message 'no' still tells who may change this.
  const text =
    codeTextOf(answer) ??
    (answer.status === 403 ? 'Only Owners and Admins can change this.' : null) ??
    (answer.status === 0 ? UNREACHABLE : saidBy(answer)) ??
    'That didn’t save. Try again.'
  return refusal(answer, text)
}

function testErrorFrom(answer: ServiceAnswer): JourneyRefusal {
  if (answer.status === 429) return refusal(answer, TOO_MANY_TESTS)
  if (answer.status === 403) return refusal(answer, 'Only Owners and Admins can send a test.')
  // Status 0 covers two cases. If the outcome is unknown, the test may have gone out, so the
  // person is told to look in the inbox before trying again.
  if (answer.status === 0) return refusal(answer, answer.outcome === 'unknown' ? TEST_UNKNOWN : UNREACHABLE)
  return refusal(answer, codeTextOf(answer) ?? saidBy(answer) ?? 'The test didn’t send. Try again.')
}
