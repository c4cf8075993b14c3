// Where the flow goes: into a request, from step to step, and to the end.
import type { FixField } from '#renderer/porting/guides/fixHelp.ts'
import { fixRows } from '#renderer/porting/guides/fixRows.ts'
import { guideResumeStep, type GuideStepKey } from '#renderer/porting/guides/guideSteps.ts'
import { preselect } from '#renderer/porting/guides/sources.ts'
import { resumeStep, stepsNeedingFix } from '#renderer/porting/portStages.ts'
import type { PortRecord } from '#shared/lines/porting.ts'

import {
  isFixing,
  newFlow,
  NO_LETTER,
  positionOf,
  stepsOf,
  type Effect,
  type Flow,
  type Opening,
  type StepResult,
} from './portFlow.ts'
import {
  accountFormFrom,
  addressFormFrom,
  filledBy,
  isFiledElsewhere,
  withoutForeignAccount,
  withSource,
  type SourceChoice,
} from './portForms.ts'

export const savedSource = (port: PortRecord): SourceChoice => ({
  source: port.source ?? null,
  variant: port.source_variant ?? null,
})

/** Fills in the account form for the chosen company. */
function applySource(flow: Flow, chosen: SourceChoice): Flow {
  if (!flow.port) return flow
  const port = withoutForeignAccount(flow.port)
  const account = withSource(flow.forms.account, port, flow.filledBy, chosen)
  const proof = port.bill?.document_type ?? (chosen.source === 'google_voice' ? 'screenshot' : 'bill')
  return { ...flow, port, filledBy: chosen, proof, forms: { ...flow.forms, account } }
}

/** What the carrier refused doesn't count as on file until it was entered anew. */
function withoutRefused(port: PortRecord): PortRecord {
  // Outside a correction nothing counts as refused, and the port keeps its flags. During one, a
  // refused `pin` turns `pin_set` off until “pin” appears in `changes_since_exception`.
  const refused = isFixing({ port }) ? fixRows(port, '').flatMap(({ help }) => help.inline?.field ?? []) : []
  const isRefused = (field: FixField) => refused.includes(field) && !port.changes_since_exception.includes(field)
  const { account_number_set, pin_set } = port.details
  const details = {
    ...port.details,
    account_number_set: account_number_set && !isRefused('account_number'),
    pin_set: pin_set && !isRefused('pin'),
  }
  return { ...port, details }
}

/** Leaving the letter clears the drawing, and each letter is read anew: nobody signs one with the drawing of another. */
const cleanLetter = ({ letter }: Flow) => ({ ...NO_LETTER, asked: letter.asked, typedName: letter.typedName })

/**
 * Every move to a step passes through here, so errors, open help and the drawn signature don't
 * carry over. “where” opens the guide if the port has a source, and the picker otherwise. Reaching
 * the letter with a port also asks for its preview.
 */
export function goTo(flow: Flow, step: GuideStepKey): StepResult {
  const { port } = flow
  const view = step !== 'where' ? 'form' : port?.source ? 'guide' : 'pick'
  let next: Flow = { ...flow, step, view, error: null, errors: {}, howTo: null, letter: cleanLetter(flow) }
  if (step === 'account' && port) {
    if (flow.look !== 'guided') next = { ...next, port: withoutRefused(port) }
    else if (port.source) next = applySource(next, savedSource(port))
  }
  // Has to follow the account prefill above. Taken earlier, the prefilled values would look like
  // edits of the person and be saved by `heldChange`.
  next = { ...next, opened: next.forms }
  if (step !== 'loa' || !port) return { flow: next, effects: [] }
  // `cleanLetter` keeps this counter, so it rises with each visit. The call and its answer carry
  // it: after a visit numbered 1, the next asks with 2, and a late answer can be told apart.
  const asked = next.letter.asked + 1
  return {
    flow: { ...next, letter: { ...next.letter, asked } },
    effects: [{ name: 'loaPreview', portId: port.port_id, asked }],
  }
}

/** The flow as it opens. */
export function openFlow(opening: Opening): StepResult {
  const flow = newFlow(opening)
  return opening.resume ? openPort(flow, opening.resume, opening.at) : { flow, effects: [] }
}

export const showFixes = (flow: Flow): StepResult => ({
  flow: { ...flow, view: 'fix', error: null, errors: {}, howTo: null, letter: cleanLetter(flow), opened: flow.forms },
  effects: [],
})

/** After a step was saved or passed. */
export function goOn(flow: Flow): StepResult {
  const later = stepsOf(flow).slice(positionOf(flow) + 1)
  const fixing = isFixing(flow)
  // Guided corrections are worked through from a list, so each saved step leads back to it and not
  // to the next step.
  if (fixing && flow.look === 'guided') return showFixes(flow)
  const toFix: ReadonlySet<string> = stepsNeedingFix(flow.port)
  // The plain look skips ahead to the next step that needs a correction; otherwise the following
  // step is taken. With none left, the flow ends at the review.
  const next = fixing && flow.look === 'plain' ? later.find(({ key }) => toFix.has(key)) : later[0]
  return goTo(flow, next?.key ?? 'review')
}

export const showSent = (flow: Flow, sent: Flow['sent']): StepResult => ({
  flow: { ...flow, view: 'sent', sent, unsure: false, error: null, errors: {}, howTo: null },
  effects: [],
})

/** Goes on with a request from what the service has of it; `at` names the step of someone who was interrupted. */
export function openPort(flow: Flow, port: PortRecord, at?: GuideStepKey): StepResult {
  const { details, answer_subs: people } = port
  const guided = flow.look === 'guided'
  const picked = guided ? preselect(port) : flow.picked
  // Saved values replace the forms, but an empty `answer_subs` or a missing owner keeps what the
  // flow already had. The address has no such fallback, and earlier corrections are cleared.
  const forms = {
    ...flow.forms,
    name: port.display_name,
    account: accountFormFrom(port, port.phone_number),
    address: addressFormFrom(port),
    username: details.authorized_username ?? '',
    people: people.length > 0 ? people : flow.forms.people,
    owner: port.owner_sub ?? flow.forms.owner,
    addressId: port.emergency_address_id,
    fixes: {},
  }
  const opened: Flow = {
    ...flow,
    port,
    forms,
    picked,
    filledBy: guided ? filledBy(port) : flow.filledBy,
    proof: port.bill?.document_type ?? (picked.source === 'google_voice' ? 'screenshot' : 'bill'),
  }
  // Only a draft or a request sent back can still be edited; any other stage opens on the sent
  // screen, even if `at` names a step.
  if (port.stage !== 'draft' && port.stage !== 'needs_corrections') return showSent(opened, 'submitted')

  const unfinished = at ?? resumeStep(port)
  if (!guided) return goTo(opened, unfinished)
  // The corrections appear at once from the port at hand, while a `get` fetches it anew. Here `at`
  // only sets the step underneath.
  if (isFixing(opened)) {
    const fixes = showFixes({ ...opened, step: unfinished })
    const refresh: Effect = { name: 'get', portId: port.port_id, after: 'show' }
    return { ...fixes, effects: [refresh] }
  }
  // An explicit `at` wins, then the account step for a request filed elsewhere, and last the place
  // that the guide works out from the unfinished step.
  return goTo(opened, at ?? (isFiledElsewhere(port) ? 'account' : guideResumeStep(port, unfinished)))
}
