/*
 * Plays lists of events through `openFlow` and `portStep` and checks the flow they end in and the
 * calls they ask for. Nothing is sent: an event may be a function that `play` hands the waiting
 * call, and it returns the service's answer or a failure. The order of the events matters, since
 * an answer is tied to whichever call is out at that moment. Later tests resume from records
 * derived from `NEW` and so start in the middle of the flow.
 */
import { expect, test } from 'vitest'

import { FAILURE_COPY } from '#renderer/data/reading/failure.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { PortRecord } from '#shared/lines/porting.ts'

import { openFlow } from './flowSteps.ts'
import type { Call, Effect, Flow, Opening } from './portFlow.ts'
import { portStep, type PortEvent } from './portStep.ts'

const PHONE = '+15125550134'
/**
 * Stands for the main button in every step; what it does depends on the step, view and record that
 * the flow is in.
 */
const next: PortEvent = { type: 'continue', me: 'dana' }

/** The service's answer to the call that waits for one: the record as it was, with these fields. */
const answer =
  (fields: Partial<PortRecord> = {}) =>
  (call: Call, { port }: Flow): PortEvent => ({ type: 'stored', call, port: { ...(port ?? NEW), ...fields } })
/**
 * `unknown: true` means that nobody can tell whether the call reached the service, which is what
 * makes the flow unsure after a submit.
 */
const lost = (call: Call): PortEvent => ({ type: 'failed', call, text: 'No answer', unknown: true })

/**
 * A request just after its start: a carrier was detected, but no source is chosen and no account
 * details are set. `answer` falls back to it while the flow has no record, so the first stored
 * answer creates the request from these fields.
 */
const NEW = testPort({
  phone_number: PHONE,
  carrier_name: null,
  carrier_name_detected: 'GOOGLE (GRAND CENTRAL)',
  source: null,
  missing: ['carrier_name'],
  ready_to_submit: false,
  details: {
    ...testPort().details,
    btn: null,
    other_numbers_stay: null,
    account_number_set: false,
    account_number_last4: null,
    pin_set: false,
  },
})

/**
 * The function form is for answers, which must be built from the call and the flow as they are
 * when the event is played, not when the list is written.
 */
type Event = PortEvent | ((call: Call, flow: Flow) => PortEvent)

/**
 * 'changed' and 'close' are messages to the surrounding screen and get no answer, so they must not
 * be taken for the last call.
 */
const isCall = (effect: Effect): effect is Call => effect.name !== 'changed' && effect.name !== 'close'

/** Plays a list of events; an answer belongs to the last call. */
function play(opening: Opening, ...events: Event[]) {
  // The opening may already ask for calls, such as the `get` of a resumed request with
  // corrections, so its effects are collected too.
  let { flow, effects } = openFlow(opening)
  const all: Effect[] = [...effects]
  for (const event of events) {
    // The busy call comes first. Notes and updates made on leaving go out without marking the flow
    // busy, so for those the last call in the list is the one answered.
    const call = flow.busy ?? all.findLast(isCall)
    ;({ flow, effects } = portStep(flow, event instanceof Function && call ? event(call, flow) : (event as PortEvent)))
    all.push(...effects)
  }
  return { flow, effects: all, calls: all.filter(isCall) }
}

/**
 * The cast allows a partial check: `start` reads just `portable` and `phone_number`.
 */
const check = { phone_number: PHONE, portable: true } as Extract<PortEvent, { type: 'checked' }>['check']
/**
 * From an empty form to a stored request. The phone is edited before the check because an edit of
 * it drops the check, and the last answer is for the `start` call.
 */
const started: Event[] = [
  { type: 'edit', forms: { phone: '(512) 555-0134', name: 'Front desk' } },
  { type: 'check' },
  { type: 'checked', check },
  next,
  answer(),
]
/**
 * The first press stores the picked company and shows its guide; the second leaves the guide. The
 * answer must carry the variant, or the second press would store the source again instead of going
 * on.
 */
const from = (source: string, variant: string | null): Event[] => [
  { type: 'pick', choice: { source, variant } },
  next,
  answer({ source, source_variant: variant }),
  next,
]

test('what a company filled in goes when another is picked, also after it was saved', () => {
  // Google Voice fills in its own name, the phone number as account number, and that no other
  // numbers stay.
  const picked = play({ look: 'guided' }, ...started, ...from('google_voice', 'personal'))
  expect(picked.flow).toMatchObject({
    step: 'account',
    forms: { account: { carrierName: 'Google Voice', accountNumber: '(512) 555-0134', otherNumbersStay: false } },
  })

  const other = { carrierName: 'AT&T', accountNumber: '', otherNumbersStay: null }
  // The first back leads from the account to the guide, the second from the guide to the list of
  // companies, where another can be picked.
  const back: Event[] = [{ type: 'back' }, { type: 'back' }, ...from('att', 'mobile')]
  const again = play({ look: 'guided' }, ...started, ...from('google_voice', 'personal'), ...back)
  expect(again.flow.forms.account).toMatchObject(other)

  // The source is already AT&T, but the carrier name is still Google Voice and the account number
  // ends in 0134, like the phone number. These leftovers must not count as answers for AT&T.
  const saved = testPort({
    ...NEW,
    source: 'att',
    source_variant: 'mobile',
    carrier_name: 'Google Voice',
    missing: [],
    details: { ...NEW.details, account_number_set: true, account_number_last4: '0134', other_numbers_stay: false },
  })
  const reopened = play({ look: 'guided', resume: saved }, next)
  expect(reopened.flow).toMatchObject({ step: 'account', forms: { account: other } })
  // With the leftover number gone the field is empty, so the press is refused and no update goes
  // out.
  expect(reopened.flow.errors).toHaveProperty('accountNumber')
  expect(reopened.calls).toEqual([])
})

test('a name that someone typed stays whichever company is picked', () => {
  // An edit replaces the whole `account` entry, so the other fields are taken from a freshly
  // opened flow.
  const typed: PortEvent = {
    type: 'edit',
    forms: { account: { ...play({ look: 'guided' }).flow.forms.account, carrierName: 'Cricket' } },
  }
  const back: Event[] = [{ type: 'back' }, { type: 'back' }, ...from('att', 'mobile')]
  const { flow } = play({ look: 'guided' }, ...started, ...from('google_voice', 'personal'), typed, ...back)
  expect(flow.forms.account.carrierName).toBe('Cricket')
})

/**
 * `asked` ties an answer to one reading of the letter. It is copied from the waiting `loaPreview`
 * call, so the flow accepts it as the current one.
 */
const letter =
  (name: string): Event =>
  (call) => ({
    type: 'letterRead',
    asked: call.name === 'loaPreview' ? call.asked : 0,
    preview: { must_sign_as: name, paragraphs: [] },
  })
/**
 * One straight stroke across 0.9 of the pad, well over the 0.3 that `hasSignature` asks for.
 */
const signed: PortEvent = {
  type: 'letter',
  letter: {
    strokes: [
      [
        [0, 0.5],
        [0.9, 0.5],
      ],
    ],
    consent: true,
  },
}
const toSign = testPort({ ...NEW, source: 'att', missing: ['loa', 'bill'] })

test('a drawing and a tick hold for one letter only', () => {
  const address = {
    entityName: 'Willow',
    street: '1 Elm St',
    extended: '',
    city: 'Austin',
    state: 'TX',
    postalCode: '78701',
    authPersonName: 'Ben Cole',
    authPersonTitle: '',
  }
  // Ana's letter is signed, then the address names Ben instead. Before Ben's letter arrives, a
  // late answer with `asked: 1` brings Ana's once more. The drawing and the tick were given for
  // her letter, so the last press must find both missing.
  const renamed = play(
    { look: 'guided', resume: toSign },
    letter('Ana Ruiz'),
    signed,
    { type: 'back' },
    { type: 'edit', forms: { address } },
    next,
    answer(),
    { type: 'letterRead', asked: 1, preview: { must_sign_as: 'Ana Ruiz', paragraphs: [] } },
    letter('Ben Cole'),
    next,
  )
  expect(renamed.flow).toMatchObject({
    step: 'loa',
    letter: { typedName: 'Ben Cole', strokes: [], consent: false, preview: { must_sign_as: 'Ben Cole' } },
  })
  // The typed name isn't among the errors, since it already matches the new letter.
  expect(Object.keys(renamed.flow.errors)).toEqual(['signature', 'consent'])
  expect(renamed.calls.filter(({ name }) => name === 'signLoa')).toEqual([])
})

const ready = testPort({ ...NEW, source: 'att', missing: [], ready_to_submit: true })

test('a request whose sending was never answered is looked at before anything is sent again', () => {
  // The review is stored before the submit. When the submit gets no answer, the next press reads
  // the request with `get` instead of submitting again.
  const sent = play({ look: 'guided', resume: ready }, next, answer(), lost, next)
  expect(sent.calls.map(({ name }) => name)).toEqual(['update', 'submit', 'get'])
  // If the reading is lost as well, the flow stays unsure, so another press would read again.
  const unread = play({ look: 'guided', resume: ready }, next, answer(), lost, next, lost)
  expect(unread.flow).toMatchObject({ error: FAILURE_COPY.unknown, unsure: true })
  // The record shows that the request had gone out, so the flow ends as sent with its single
  // submit.
  const there = play({ look: 'guided', resume: ready }, next, answer(), lost, next, answer({ stage: 'with_carrier' }))
  expect(there.flow).toMatchObject({ view: 'sent', sent: 'submitted' })
  expect(there.calls.filter(({ name }) => name === 'submit')).toHaveLength(1)
  // Here the record comes back as it was, which shows that the submit never arrived; sending then
  // runs once more, making two submits.
  const missing = play({ look: 'guided', resume: ready }, next, answer(), lost, next, answer(), answer())
  expect(missing.calls.filter(({ name }) => name === 'submit')).toHaveLength(2)
})

test('the owner is stored as soon as there is a request, and what the review holds with "Save and close"', () => {
  const { calls } = play({ look: 'guided', owner: 'sam' }, ...started)
  expect(calls.at(-1)).toMatchObject({ name: 'update', details: { owner_sub: 'sam' } })

  const choices: PortEvent = { type: 'edit', forms: { people: ['ana'], owner: 'sam', addressId: 'elm' } }
  const close: PortEvent = { type: 'saveAndClose', me: 'dana' }
  // The person at the screen and the owner are added to the chosen people: 'dana' and 'sam' around
  // 'ana'.
  const review = { answer_subs: ['dana', 'ana', 'sam'], emergency_address_id: 'elm', owner_sub: 'sam' }
  // Both ways out must store the same fields, although one closes the screens after the answer and
  // the other doesn't wait for it.
  for (const leaving of [close, { ...close, type: 'leave' as const }]) {
    const held = play({ look: 'guided', resume: ready }, choices, leaving)
    expect(held.calls.at(-1)).toMatchObject({ name: 'update', details: review })
  }
  // Untouched choices give no change to store, so closing asks for no update first.
  expect(play({ look: 'guided', resume: ready }, close)).toMatchObject({ effects: [{ name: 'close' }] })
})

test('an unfinished step is saved as far as it goes; what was filled in wrongly is shown first', () => {
  const resume = testPort({ ...NEW, source: 'att', source_variant: 'mobile' })
  const { account } = play({ look: 'guided', resume }).flow.forms
  const close: PortEvent = { type: 'saveAndClose', me: null }
  const withPin = play(
    { look: 'guided', resume },
    { type: 'edit', forms: { account: { ...account, pin: '123456' } } },
    close,
  )
  expect(withPin.calls).toMatchObject([{ details: { pin: '123456', carrier_name: 'AT&T' } }])
  // The question is still unanswered, so the field is left out rather than sent as null.
  expect(withPin.calls[0]).not.toHaveProperty('details.other_numbers_stay')
  // '512' is too short for a phone number. That error stops the saving, while fields that are
  // still empty aren't reported.
  const wrong = play(
    { look: 'guided', resume },
    { type: 'edit', forms: { account: { ...account, btn: '512' } } },
    close,
  )
  expect(wrong.calls).toEqual([])
  expect(Object.keys(wrong.flow.errors)).toEqual(['btn'])
})

const pinWrong = {
  code: 'PASSCODE_PIN_INVALID',
  title: 'Wrong PIN',
  fix: '',
  step: 'account',
  carrier_action: false,
  no_action: false,
  detail: null,
}
/**
 * Two corrections in different steps: a PIN in the account step and a blocked document in the bill
 * step.
 */
const sentBack = testPort({
  ...ready,
  stage: 'needs_corrections',
  corrections: [pinWrong, { ...pinWrong, code: 'DOCUMENT_BLOCKED', step: 'bill' }],
})

test('with guides, a step that was corrected leads back to the corrections, which go out together', () => {
  const typed: PortEvent = { type: 'edit', forms: { fixes: { pin: ' 123456 ' }, note: 'Sorry!' } }
  const { flow, calls } = play(
    { look: 'guided', resume: sentBack },
    { type: 'goTo', step: 'bill' },
    { type: 'back' },
    next,
  )
  // Back returns to the list of corrections instead of the step before the bill, and the press
  // there is refused because no PIN was entered.
  expect(flow).toMatchObject({ view: 'fix', errors: { pin: 'Enter the new transfer PIN first.' } })
  expect(calls.map(({ name }) => name)).toEqual(['get'])

  const asked = play({ look: 'guided', resume: sentBack }, typed, next)
  // The PIN is new but the bill isn't, so the flow asks before it sends. The one call is the `get`
  // from the opening.
  expect([asked.flow.unchanged, asked.calls.map(({ name }) => name)]).toEqual(['asked', ['get']])
  const sent = play(
    { look: 'guided', resume: sentBack },
    typed,
    next,
    { type: 'unchanged', send: true, me: null },
    answer(),
    answer({ stage: 'corrections_sent' }),
  )
  expect(sent.flow).toMatchObject({ view: 'sent', sent: 'corrections' })
  // The `get` of the opening is cut off. The PIN is stored without its spaces before the
  // corrections go out with the note.
  expect(sent.calls.slice(1)).toMatchObject([
    { name: 'update', details: { pin: '123456' } },
    { name: 'resubmit', note: 'Sorry!' },
  ])
})

test('without guides, the flow goes from one step to correct to the next, then to the review', () => {
  const { account } = play({ look: 'plain', resume: sentBack }).flow.forms
  const filled: PortEvent = {
    type: 'edit',
    forms: { account: { ...account, accountNumber: '4821', pin: '1', otherNumbersStay: false, btn: PHONE } },
  }
  // The answer to the account update already carries a bill, so the bill step can be passed
  // without an upload.
  const uploaded = answer({ bill: { uploaded: true, filename: 'bill.pdf', uploaded_at: null } })
  const first = play({ look: 'plain', resume: sentBack }, filled, next, uploaded)
  // Once stored, the account number is cleared from the form.
  expect(first.flow).toMatchObject({ step: 'bill', forms: { account: { accountNumber: '' } } })
  expect(play({ look: 'plain', resume: sentBack }, filled, next, uploaded, next).flow.step).toBe('review')

  // Details on file don't help: the PIN was refused, so a new one is needed, and the problems are
  // looked at before an unchanged step may be passed.
  const onFile = { ...sentBack, details: testPort().details }
  expect(play({ look: 'plain', resume: onFile }, next).flow.errors).toHaveProperty('pin')
})

test('a step that is passed without a change doesn’t count as corrected', () => {
  const corrections = [{ ...pinWrong, code: 'LOCATION_MISMATCH', step: 'address' }]
  const { flow, calls } = play({ look: 'lineOnly', resume: { ...sentBack, corrections } }, next)
  // No update was sent, as the forms are still those the flow opened with. The call is the reading
  // for the next step's letter.
  expect([flow.step, flow.errors, calls.map(({ name }) => name)]).toEqual(['loa', {}, ['loaPreview']])
})

test('an answer that was overtaken, or that is about another request, changes nothing', () => {
  const old = answer({ updated_at: '2000-01-01T00:00:00Z', display_name: 'Old' })
  const other = answer({ port_id: 'other', display_name: 'Other' })
  // The first has the same id but an older `updated_at`, the second another `port_id`; either
  // alone must be enough to drop the answer.
  for (const late of [old, other]) {
    expect(play({ look: 'guided', resume: sentBack }, late).flow.port?.display_name).toBe(sentBack.display_name)
  }
})

test('a number that was changed after its check is checked again before anything starts', () => {
  // The first three events end with a portable check. The edit drops it, so the press does
  // nothing: there is one check and no `start`.
  const { calls } = play(
    { look: 'plain' },
    ...started.slice(0, 3),
    { type: 'edit', forms: { phone: '(512) 555-0100' } },
    next,
  )
  expect(calls.map(({ name }) => name)).toEqual(['check'])
})

test('a note that didn’t follow its request can be sent again', () => {
  // Hides the outer `ready` within this test. There is nothing to store before sending, so the
  // first press submits at once.
  const ready: Opening = { look: 'plain', kind: 'fax', resume: testPort({ missing: [], ready_to_submit: true }) }
  const { flow, calls } = play(
    ready,
    { type: 'edit', forms: { note: 'Call after five' } },
    next,
    answer({ stage: 'with_carrier' }),
    lost,
    { type: 'sendNote' },
  )
  // `lost` belongs to the first comment, not to the submit, which was answered. The request
  // therefore stays sent and just the note goes out again.
  expect(calls.map(({ name }) => name)).toEqual(['submit', 'comment', 'comment'])
  expect(calls.at(-1)).toMatchObject({ body: 'Call after five' })
  expect([flow.view, flow.unsentNote]).toEqual(['sent', null])
})
