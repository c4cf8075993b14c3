/*
 * Decides what happens next in the flow without making any call itself: it returns the new state
 * and a list of effects for the caller to carry out. Typing and picking change the state at once,
 * while the buttons go through `pressed` and are ignored as long as a call is out. The outcome of
 * a call comes back as another event, and the call's `after` says how to go on from there. Sending
 * is split this way too: changes are stored first, and the request goes out after that answer.
 */
import { toUsE164 } from '#shared/clients/phone.ts'
import type { PortUpdate, ProofKind } from '#shared/lines/porting.ts'

import { billFileCheck } from './billFile.ts'
import {
  accountChange,
  addressChange,
  fixChange,
  heldChange,
  lineChange,
  problemsOf,
  sourceChange,
} from './flowChanges.ts'
import { goOn, goTo, showFixes } from './flowSteps.ts'
import { unchangedRows } from './flowView.ts'
import { afterFailure, afterLetter, afterStored, begin, dispatch, type PortAnswer } from './portAnswers.ts'
import {
  isFixing,
  letterDone,
  positionOf,
  stepsOf,
  type AfterUpdate,
  type Flow,
  type Forms,
  type Letter,
  type StepResult,
} from './portFlow.ts'
import type { FieldErrors, SourceChoice } from './portForms.ts'
import { SIGNATURE_ASPECT } from './signature.ts'

/** `me` is the user id of the person at the screen; null while the staff list isn't known. */
export type PortEvent =
  | { type: 'edit'; forms: Partial<Forms> }
  | { type: 'letter'; letter: Partial<Omit<Letter, 'asked' | 'preview'>> }
  | { type: 'check' }
  /** The step's main button. */
  | { type: 'continue'; me: string | null }
  /** Sends corrections although some are missing, or goes back to them. */
  | { type: 'unchanged'; send: boolean; me: string | null }
  | { type: 'back' }
  | { type: 'goTo'; step: Flow['step'] }
  | { type: 'pick'; choice: SourceChoice }
  | { type: 'variant'; variant: string }
  | { type: 'proof'; proof: ProofKind }
  | { type: 'upload'; file: File }
  | { type: 'howTo'; field: string }
  /** Once more, after it failed. */
  | { type: 'sendNote' }
  | { type: 'saveAndClose'; me: string | null }
  /** The person goes to another page, or the screens are about to lock. */
  | { type: 'leave'; me: string | null }
  | PortAnswer

/**
 * A flow that surely has a request. Callers make one with `{ ...flow, port }` after testing
 * `port`; the copy keeps the same `forms` object, which `leave` compares by identity.
 */
type Started = Flow & { port: NonNullable<Flow['port']> }

const stay = (flow: Flow): StepResult => ({ flow, effects: [] })
/**
 * `refusals` goes up each time, so a second press with the same errors still gives a state that
 * differs from the last.
 */
const refuse = (flow: Flow, errors: FieldErrors) => stay({ ...flow, error: null, errors, refusals: flow.refusals + 1 })
const isEmpty = (fields: object) => Object.keys(fields).length === 0

/**
 * `after` travels with the call and is read when its answer arrives, so nothing about the next
 * step needs to be kept in the flow.
 */
const update = (flow: Started, details: PortUpdate, after: AfterUpdate) =>
  begin(flow, { name: 'update', portId: flow.port.port_id, details, after })

/** The whole flow that brings a number in: state and event in, state and calls out. */
export function portStep(flow: Flow, event: PortEvent): StepResult {
  switch (event.type) {
    case 'edit':
      return stay(edited(flow, event.forms))
    case 'letter': {
      // The errors are judged against the new letter; with the old one, a drawing just finished
      // would still be reported as missing.
      const next = { ...flow, letter: { ...flow.letter, ...event.letter } }
      return stay({ ...next, errors: stillWrong(next) })
    }
    case 'pick':
      // Picking sends nothing. The choice is stored when the main button is pressed.
      return stay({ ...flow, picked: event.choice })
    case 'proof':
      // An error about the file is worded for the kind of proof, so it can't stay when the kind
      // changes.
      return stay({ ...flow, proof: event.proof, errors: {} })
    case 'howTo':
      // Choosing the open field again closes its help.
      return stay({ ...flow, howTo: flow.howTo === event.field ? null : event.field })
    case 'sendNote': {
      const { port, unsentNote: body } = flow
      if (!port || body === null) return stay(flow)
      // The note is taken out of the flow as it is sent, so a second press can't send it twice.
      return { flow: { ...flow, unsentNote: null }, effects: [{ name: 'comment', portId: port.port_id, body }] }
    }
    case 'variant':
      return switchVariant(flow, event.variant)
    case 'checked':
      // The result is kept even if the number isn't portable; `start` is where that stops the
      // flow.
      return stay({ ...flow, busy: null, check: event.check })
    case 'letterRead':
      return stay(afterLetter(flow, event))
    case 'stored':
      // `send` is handed over so that an answer can carry on with the sending, for example when a
      // `get` shows that the request hasn't gone out.
      return afterStored(flow, event, send)
    case 'failed':
      return stay(afterFailure(flow, event))
    case 'leave': {
      // Nobody is there to read errors any more, so only the patch is used. The flow isn't marked
      // busy, and with a call already out nothing is sent.
      const { patch } = heldChange(flow, event.me)
      if (!flow.port || flow.busy || isEmpty(patch)) return stay(flow)
      return { flow, effects: [{ name: 'update', portId: flow.port.port_id, details: patch, after: 'left' }] }
    }
    case 'unchanged':
      if (!event.send) return stay({ ...flow, unchanged: null })
      // 'accepted' must be set before the press, or `send` would ask the same question again.
      return pressed({ ...flow, unchanged: 'accepted' }, { type: 'continue', me: event.me })
    case 'check':
    case 'continue':
    case 'back':
    case 'goTo':
    case 'upload':
    case 'saveAndClose':
      // One change at a time.
      return flow.busy ? stay(flow) : pressed(flow, event)
  }
}

function pressed(
  flow: Flow,
  event: Extract<PortEvent, { type: 'check' | 'continue' | 'back' | 'goTo' | 'upload' | 'saveAndClose' }>,
): StepResult {
  const { port } = flow
  switch (event.type) {
    case 'check': {
      // A number that can't be read gives null and is refused here, before any call. Just the
      // phone's problem is shown, so an empty name doesn't hold up the check.
      const number = toUsE164(flow.forms.phone)
      if (!number) return refuse(flow, { phone: problemsOf({ ...flow, port: null }).phone })
      // The old result goes first: if this check fails, `start` has nothing to rely on.
      return begin({ ...flow, check: null, errors: {} }, { name: 'check', number })
    }
    case 'goTo':
      return port ? goTo(flow, event.step) : stay(flow)
    case 'back':
      return back(flow)
    case 'upload':
      return port ? upload({ ...flow, port }, event.file) : stay(flow)
    case 'saveAndClose': {
      // Wrong fields stop the closing, so the person sees them. With nothing to store the screens
      // close at once; otherwise the close waits for the update's answer.
      const { patch, errors } = heldChange(flow, event.me)
      if (!isEmpty(errors)) return refuse(flow, errors)
      if (!port || isEmpty(patch)) return { flow, effects: [{ name: 'close' }] }
      return update({ ...flow, port }, patch, 'close')
    }
    case 'continue':
      if (flow.view === 'sent') return { flow, effects: [{ name: 'close' }] }
      return port ? leave({ ...flow, port }, event.me) : start(flow)
  }
}

/** While someone types, errors only go away. */
function stillWrong(flow: Flow): FieldErrors {
  if (isEmpty(flow.errors)) return flow.errors
  const problems = problemsOf(flow)
  return Object.fromEntries(Object.entries(flow.errors).filter(([field]) => problems[field]))
}

function edited(flow: Flow, fields: Partial<Forms>): Flow {
  // A check holds for the number that was checked.
  const check = fields.phone === undefined ? flow.check : null
  // Whole entries of `forms` are replaced, so an edit of one account field must bring the rest of
  // the account along.
  const next = { ...flow, check, forms: { ...flow.forms, ...fields } }
  return { ...next, errors: stillWrong(next) }
}

function start(flow: Flow): StepResult {
  const { check, kind, forms } = flow
  if (!check?.portable) return stay(flow)
  const { name } = problemsOf(flow)
  if (name) return refuse(flow, { name })
  // The number comes from the check, not from the field, so what starts is exactly what was
  // checked.
  return begin(flow, { name: 'start', number: check.phone_number, title: forms.name.trim(), kind })
}

function leave(flow: Started, me: string | null): StepResult {
  const { port, step, view, picked } = flow
  // The list of corrections is tested before the step, since its button sends whichever step the
  // flow holds.
  if (view === 'fix' || step === 'review') return send(flow, me)
  switch (step) {
    case 'number':
      return goOn(flow)
    case 'where':
      // On the list of companies the choice is stored and its guide follows. In the guide a press
      // goes on, unless the variant differs from the stored one.
      if (view === 'pick') return picked.source ? update(flow, sourceChange(flow), 'guide') : stay(flow)
      // The variant was switched, and the service doesn't have it yet.
      return picked.variant === (port.source_variant ?? null) ? goOn(flow) : update(flow, sourceChange(flow), 'next')
    case 'account':
    case 'address': {
      const errors = problemsOf(flow)
      if (!isEmpty(errors)) return refuse(flow, errors)
      // Whatever is sent counts as corrected, also if it is the same as before.
      if (isFixing(flow) && flow.forms === flow.opened) return goOn(flow)
      return update(flow, step === 'account' ? accountChange(flow) : addressChange(flow), 'next')
    }
    case 'loa':
      // `again` asks for a new signature although the letter is already signed.
      return letterDone(flow) && !flow.letter.again ? goOn(flow) : sign(flow)
    case 'bill':
      return port.bill?.uploaded ? goOn(flow) : stay(flow)
  }
}

function sign(flow: Started): StepResult {
  const { preview, typedName, style, strokes } = flow.letter
  if (!preview) return stay(flow)
  const errors = problemsOf(flow)
  if (!isEmpty(errors)) return refuse(flow, errors)
  // For any style but 'drawn' this is false, and spreading false adds nothing, so `strokes` is
  // left out.
  const drawing = style === 'drawn' && { strokes }
  // `consent` can be a fixed true because a missing tick was refused just above.
  const signature = { typedName: typedName.trim(), consent: true as const, style, ...drawing, aspect: SIGNATURE_ASPECT }
  return begin(flow, { name: 'signLoa', portId: flow.port.port_id, signature })
}

function upload(flow: Started, file: File): StepResult {
  const { look, port, proof } = flow
  const guided = look === 'guided'
  // Gives either an error or the type to upload as. That type goes into the call, not the one the
  // browser reports.
  const checked = billFileCheck(file.name, file.size, file.type)
  if ('error' in checked) {
    const isScreenshot = guided && proof === 'screenshot'
    return refuse(flow, { bill: isScreenshot ? checked.error.replace('the bill', 'the screenshot') : checked.error })
  }
  return begin(
    { ...flow, errors: {} },
    { name: 'uploadBill', portId: port.port_id, file, mime: checked.mime, ...(guided && { documentType: proof }) },
  )
}

/** Stores what belongs to the request, then sends it. */
function send(flow: Started, me: string | null): StepResult {
  // The order counts: a lost answer is cleared up before anything else, then errors are refused,
  // and only then comes the question about unchanged corrections. A request being corrected
  // needn't be `ready_to_submit`.
  const { port, view, look, unsure } = flow
  // After an answer was lost, the request may have gone out already.
  if (unsure) return begin(flow, { name: 'get', portId: port.port_id, after: 'send', me })
  if (!isFixing(flow) && !port.ready_to_submit) return stay(flow)
  const errors = problemsOf(flow)
  if (!isEmpty(errors)) return refuse(flow, errors)
  if (isFixing(flow) && flow.unchanged !== 'accepted' && unchangedRows(flow).length > 0)
    return stay({ ...flow, errors: {}, unchanged: 'asked' })
  const details = view === 'fix' ? fixChange(flow) : look === 'lineOnly' ? {} : lineChange(flow, me)
  // With nothing to store the request goes out now. Otherwise it waits for the update, so the
  // service never gets it without the changes.
  return isEmpty(details) ? dispatch(flow) : update({ ...flow, errors: {} }, details, 'send')
}

function switchVariant(flow: Flow, variant: string): StepResult {
  // The switch shows at once, before the service has it. If the update doesn't arrive, `leave`
  // sees that the variant differs from the record and stores it again.
  const next = { ...flow, picked: { ...flow.picked, variant } }
  const { port } = flow
  if (!port || !flow.picked.source) return stay(next)
  return {
    flow: next,
    effects: [{ name: 'update', portId: port.port_id, details: sourceChange(next), after: 'variant' }],
  }
}

function back(flow: Flow): StepResult {
  // This comes first: with guides, a step opened from the corrections returns to them and not to
  // the step before it.
  if (isFixing(flow) && flow.look === 'guided') return showFixes(flow)
  if (flow.view === 'guide') return stay({ ...flow, view: 'pick', error: null, howTo: null })
  // In the first step the index is -1, which gives undefined, and the flow stays where it is.
  const previous = stepsOf(flow)[positionOf(flow) - 1]
  return previous ? goTo(flow, previous.key) : stay(flow)
}
