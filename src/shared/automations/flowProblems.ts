import { textOf, textsIn } from '#shared/read.ts'

import { flowSpecSchema, TRIGGER_TYPE, validEmail, type FlowNode, type FlowSpec } from './flowSpec.ts'
import { normalizeStep, orderedSteps, triggerFormId } from './flowSteps.ts'

const MAX_ADDRESSES = 20
const NAME_IN_SUBJECT = /\{\s*first_name\s*\}/i
const WEB_ADDRESS = /^https:\/\/[^\s/]+\.\S+$/i

/** The fields of a step's card that can show a problem. */
export type StepField = 'to' | 'subject' | 'body' | 'reply_to' | 'tag' | 'url' | 'from'
export type StepProblems = { [Field in StepField]?: string }

const isBlank = (value: unknown) => textOf(value).trim() === ''

function addressesProblem(addresses: string[]): string | null {
  if (addresses.length === 0) return 'Add at least one email.'
  if (!addresses.every(validEmail)) return 'One of these isn’t an email address.'
  return addresses.length > MAX_ADDRESSES ? 'Twenty emails at most.' : null
}

function replySubjectProblem(subject: unknown): string | null {
  if (isBlank(subject)) return 'Add a subject.'
  return NAME_IN_SUBJECT.test(textOf(subject))
    ? 'Use {first_name} in the message only. The subject can use {practice}.'
    : null
}

function webAddressProblem(url: string): string | null {
  if (url === '') return 'Add a web address.'
  return WEB_ADDRESS.test(url) && URL.canParse(url) ? null : 'Use a full address that starts with https://'
}

function problemsOf({ type, data }: FlowNode): { [Field in StepField]?: string | null | false } {
  switch (type) {
    case 'action.email_notify':
      return { to: addressesProblem(textsIn(data.to)), subject: isBlank(data.subject) && 'Add a subject.' }
    case 'action.email_autoreply':
      return {
        subject: replySubjectProblem(data.subject),
        body: isBlank(data.body_template) && 'Add a message.',
        reply_to: !!data.reply_to && !validEmail(textOf(data.reply_to)) && 'Enter an email address.',
      }
    case 'action.tag':
      return { tag: isBlank(data.tag) && 'Add a tag.' }
    case 'action.webhook_notify':
      return { url: webAddressProblem(textOf(data.url).trim()) }
    case 'action.sms':
      return { body: isBlank(data.body_template) && 'Add a message.' }
    default:
      return {}
  }
}

/** Empty when the step is complete. */
export const stepProblems = (node: FlowNode): StepProblems =>
  Object.fromEntries(Object.entries(problemsOf(normalizeStep(node))).filter(([, problem]) => problem))

function validateFlowGraph(spec: FlowSpec): string[] {
  const { nodes, edges } = spec
  const reached = new Set(edges.map(({ target }) => target))
  const problems = []
  if (nodes.filter(({ type }) => type === TRIGGER_TYPE).length !== 1)
    problems.push('An automation starts with one form.')
  if (new Set(nodes.map(({ id }) => id)).size < nodes.length)
    problems.push('Two steps are the same. Remove one of them.')
  if (nodes.some(({ id, type }) => type !== TRIGGER_TYPE && !reached.has(id)))
    problems.push('A step isn’t connected. Remove it and add it again.')
  return problems
}

/** Why the flow can't be saved, or null. Expects a flow as `cleanSpec` leaves it. */
export function saveBlocker(spec: FlowSpec): string | null {
  if (isBlank(spec.name)) return 'Give it a name.'
  if (!triggerFormId(spec)) return 'Choose a form to save.'
  const steps = orderedSteps(spec)
  if (steps.length === 0) return 'Add a step to save.'
  const unfinished = steps.findIndex((step) => Object.keys(stepProblems(step)).length > 0)
  if (unfinished >= 0) return `Finish step ${unfinished + 1} to save.`
  const accepted = flowSpecSchema.safeParse(spec)
  if (!accepted.success) return 'Something in a step isn’t filled in.'
  return validateFlowGraph(accepted.data)[0] ?? null
}
