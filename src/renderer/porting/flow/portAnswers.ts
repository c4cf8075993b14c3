// What the service's answers do to the flow.
import { FAILURE_COPY } from '#renderer/data/reading/failure.ts'
import type { LoaPreview, PortCheck, PortRecord } from '#shared/lines/porting.ts'

import { goOn, openPort, showSent } from './flowSteps.ts'
import { isFixing, type AfterUpdate, type Call, type Effect, type Flow, type StepResult } from './portFlow.ts'

/**
 * The answer brings back the very call it belongs to: `afterStored` compares it with `busy` and
 * reads from its `after` what comes next.
 */
interface Stored {
  type: 'stored'
  call: Call
  port: PortRecord
}

interface LetterRead {
  type: 'letterRead'
  asked: number
  preview: LoaPreview
}

interface Failed {
  type: 'failed'
  call: Call
  text: string
  /** The request may have been carried out. */
  unknown: boolean
}

export type PortAnswer = { type: 'checked'; check: PortCheck } | LetterRead | Stored | Failed

/**
 * Handed in by the caller and used when a lookup shows that the request never went out.
 */
type Send = (flow: Flow & { port: PortRecord }, me: string | null) => StepResult

const CHANGED: Effect = { name: 'changed' }

/**
 * The same object goes into `busy` and into the effects. The answers are matched to it by
 * identity, so a copy in either place would leave the flow busy for good.
 */
export const begin = (flow: Flow, call: Call): StepResult => ({
  flow: { ...flow, busy: call, error: null },
  effects: [call],
})

const and = ({ flow, effects }: StepResult, ...more: Effect[]): StepResult => ({ flow, effects: [...effects, ...more] })

/** Sends the request, or its corrections. */
export function dispatch(flow: Flow & { port: PortRecord }): StepResult {
  const portId = flow.port.port_id
  const note = flow.forms.note.trim()
  // Corrections carry the note with them. A first request has no place for it, so `finish` sends
  // it afterwards as a comment.
  return begin(flow, isFixing(flow) ? { name: 'resubmit', portId, ...(note && { note }) } : { name: 'submit', portId })
}

/** The newer of the two records. An older service keeps no source, so it stays as it was sent. */
function newest(known: PortRecord, call: Call, answer: PortRecord): PortRecord {
  // Only a strictly older answer is dropped; with equal times the answer wins.
  if (Date.parse(answer.updated_at) < Date.parse(known.updated_at)) return known
  if (answer.source) return answer
  // An update that named a source tells what was sent; for other calls the known record does.
  const { source, source_variant: variant } = call.name === 'update' && call.details.source ? call.details : known
  return { ...answer, source: source ?? null, source_variant: variant ?? null }
}

export function afterStored(before: Flow, { call, port: answer }: Stored, send: Send): StepResult {
  // A quiet update can be answered while another call is being stored, and must not release that
  // one.
  const flow = before.busy === call ? { ...before, busy: null } : before
  // Comes before the comparison of ids, because a flow that is just starting has no record to
  // compare with.
  if (call.name === 'start') {
    const opened = openPort(flow, answer)
    const { owner } = opened.flow.forms
    const details = { owner_sub: owner }
    // The new record may not have the chosen owner yet, so it is stored by a quiet update. Faxes
    // have no owner to store.
    const withOwner = flow.kind === 'voice' && owner !== answer.owner_sub && opened.flow.view !== 'sent'
    return withOwner
      ? and(opened, CHANGED, { name: 'update', portId: answer.port_id, details, after: 'quiet' })
      : and(opened, CHANGED)
  }
  // An answer about another request than the open one changes no record here.
  if (answer.port_id !== flow.port?.port_id) return { flow, effects: [] }
  const port = newest(flow.port, call, answer)
  const next = { ...flow, port }
  switch (call.name) {
    case 'update':
      return afterUpdate(next, call.after)
    case 'signLoa':
      return and(goOn(next), CHANGED)
    case 'submit':
    case 'resubmit':
      return finish(next, call.name === 'submit')
    case 'get':
      if (call.after === 'show') return isFixing(next) ? { flow: next, effects: [] } : openPort(next, port)
      // `flow.port` is still the record from before the lookup. The same stage means that the
      // request didn't go out, so it is sent now. A different stage means that it did, and a
      // former "draft" tells that it was the first sending rather than corrections.
      if (port.stage === flow.port.stage) return send({ ...next, unsure: false }, call.me ?? null)
      return finish(next, flow.port.stage === 'draft')
    case 'uploadBill':
    case 'check':
    case 'loaPreview':
    case 'comment':
      return { flow: next, effects: [CHANGED] }
  }
}

function afterUpdate(flow: Flow & { port: PortRecord }, after: AfterUpdate): StepResult {
  const { forms, letter, step } = flow
  switch (after) {
    case 'next': {
      // Once stored, the account number, the PIN and the passcode don't stay in the form.
      const account = { ...forms.account, accountNumber: '', pin: '' }
      // The signer named in the address step becomes the name typed under the letter.
      const typedName = step === 'address' ? forms.address.authPersonName.trim() : letter.typedName
      return and(
        goOn({ ...flow, forms: { ...forms, account, passcode: '' }, letter: { ...letter, typedName } }),
        CHANGED,
      )
    }
    case 'guide':
      return { flow: { ...flow, view: 'guide', errors: {} }, effects: [] }
    case 'send':
      return and(dispatch(flow), CHANGED)
    case 'close':
      return { flow, effects: [CHANGED, { name: 'close' }] }
    case 'variant':
      return { flow, effects: [] }
    case 'left':
    case 'quiet':
      return { flow, effects: [CHANGED] }
  }
}

function finish(flow: Flow & { port: PortRecord }, first: boolean): StepResult {
  // Read before the forms are cleared below. For corrections it is false, since the note already
  // went with them.
  const note = first && flow.forms.note.trim()
  const sent = showSent({ ...flow, forms: { ...flow.forms, fixes: {}, note: '' } }, first ? 'submitted' : 'corrections')
  return note ? and(sent, CHANGED, { name: 'comment', portId: flow.port.port_id, body: note }) : and(sent, CHANGED)
}

/** A letter counts only if it is the last one asked for. */
export function afterLetter(flow: Flow, { asked, preview }: LetterRead): Flow {
  const { letter } = flow
  // If letter 3 was asked for last, an answer about letter 2 is ignored.
  if (asked !== letter.asked) return flow
  // A name already typed is kept, but strokes and consent were given for the earlier preview and
  // start over.
  const typedName = letter.typedName || preview.must_sign_as
  return { ...flow, letter: { ...letter, preview, typedName, strokes: [], consent: false } }
}

export function afterFailure(flow: Flow, { call, text, unknown }: Failed): Flow {
  // The request itself has gone out by now, so the note is kept apart and no error is raised.
  if (call.name === 'comment') return { ...flow, unsentNote: call.body }
  // Nobody is waiting for these, so their failure leaves the flow as it was.
  const isQuiet =
    (call.name === 'get' && call.after === 'show') ||
    (call.name === 'update' && call.after === 'quiet') ||
    (call.name === 'loaPreview' && call.asked !== flow.letter.asked)
  if (isQuiet) return flow
  const next = flow.busy === call ? { ...flow, busy: null } : flow
  // The line-only wizard shows this failure at the field instead of as a general error.
  if (call.name === 'uploadBill' && flow.look === 'lineOnly') return { ...next, errors: { bill: text } }
  // Whether it went out before couldn't be looked up either.
  if (call.name === 'get') return { ...next, error: FAILURE_COPY.unknown }
  const isSending = call.name === 'submit' || call.name === 'resubmit'
  // Once unsure, the flow stays so through later failures, until a lookup settles it.
  return { ...next, error: text, unsure: flow.unsure || (isSending && unknown) }
}
