// Form automations: what a practice's flows do when one of its forms is submitted.
import { randomUUID } from 'node:crypto'

import { TRIGGER_TYPE } from '#shared/automations/flowSpec.ts'
import { isStepType, type StepType } from '#shared/automations/stepTypes.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { timestamp, type World } from '#standin/world.ts'

interface Step {
  id: string
  type: string
  data: Record<string, unknown>
}

/**
 * `error` is set exactly when the status is 'failed'.
 */
interface StepResult {
  node_id: string
  node_type: string
  status: 'completed' | 'skipped' | 'failed'
  error: { code: string } | null
}

/**
 * `steps` ends at the first failure, so steps that were not reached are absent rather than marked.
 */
interface Run {
  run_id: string
  status: 'completed' | 'failed'
  started_at: string
  contact_label: string | null
  steps: StepResult[]
}

export interface Flow {
  flow_id: string
  practiceId: string
  name: string
  enabled: boolean
  /**
   * Submissions are matched on this field, not on the form id inside the trigger node's data.
   */
  trigger_form_id: string
  graph: { nodes: Step[]; edges: { source: string; target: string }[] }
  created_at: string
  updated_at: string
  /** Newest first. */
  runs: Run[]
  secret: string
}

export interface Contact {
  name?: string
  email?: string
  phone?: string
}

/**
 * Each step sends only the field that it changes, so a receiver must leave an absent field as it
 * was.
 */
export interface SubmissionChange {
  status?: 'new' | 'closed' | 'spam'
  tags?: string[]
}

export const flows = (world: World) => world.feature<Flow[]>('flows', () => [])

/** What the flows sent, newest last. */
export const flowMail = (world: World) => world.feature<{ to: string; subject: string }[]>('flowMail', () => [])

export const newSecret = () => `whsec_${randomUUID().replaceAll('-', '')}`

/** The steps that a run passes through. A branch takes all of its ways. */
function stepsOf({ graph }: Flow): Step[] {
  // Without a trigger node nothing is reached, and the run counts as completed with no steps.
  const start = graph.nodes.find(({ type }) => type === TRIGGER_TYPE)
  const reached = new Set(start ? [start.id] : [])
  // A Set also iterates over ids added during the loop, so this walks the graph breadth first.
  // Adding a known id does nothing, so loops end and a shared step runs once: the edges t→a, t→b,
  // a→c and b→c give t, a, b, c.
  for (const id of reached) for (const { source, target } of graph.edges) if (source === id) reached.add(target)
  // An edge may point to an id that has no node. The empty array drops it.
  return [...reached].flatMap((id) => graph.nodes.find((node) => node.id === id) ?? [])
}

interface RunOptions {
  contact: Contact
  /** A practice run sends nothing. */
  sends: boolean
  change?: (change: SubmissionChange) => void
}

/** Returns "skipped" if there was nothing to do. */
type RunStep = (data: Step['data'], options: Omit<RunOptions, 'sends'> & { mail: (to: string) => void }) => unknown

/** Null for a type that the service refuses. */
const RUN_STEP: Record<StepType, RunStep | null> = {
  'action.email_notify': ({ to }, { mail }) => textsIn(to).forEach(mail),
  'action.email_autoreply': (_data, { contact, mail }) => (contact.email ? mail(contact.email) : 'skipped'),
  'action.update_status': ({ status }, { change }) => change?.({ status: status === 'spam' ? 'spam' : 'closed' }),
  'action.tag': ({ tag }, { change }) => change?.({ tags: [textOf(tag)] }),
  'action.webhook_notify': () => {},
  'action.create_prospect': () => {},
  'action.sms': null,
  'action.delay': null,
  'action.route': null,
}

/**
 * The trigger has no entry in RUN_STEP, so it needs its own case to count as runnable. isStepType
 * must come before the lookup.
 */
export const canRun = (type: string): boolean => type === TRIGGER_TYPE || (isStepType(type) && RUN_STEP[type] !== null)

function runStep(world: World, { type, data }: Step, { sends, ...options }: RunOptions): StepResult['status'] {
  if (!canRun(type)) return 'failed'
  // Steps get this callback in practice runs too, so an autoreply without an address reports
  // 'skipped' in both kinds of run. Only the push depends on `sends`.
  const mail = (to: string) => void (sends && flowMail(world).push({ to, subject: textOf(data.subject) }))
  // Only the text 'skipped' matters here. Anything else a step returns, including undefined,
  // counts as completed.
  const result = isStepType(type) && RUN_STEP[type]?.(data, { ...options, mail })
  return result === 'skipped' ? 'skipped' : 'completed'
}

export function runFlow(world: World, flow: Flow, options: RunOptions): Run {
  const steps: StepResult[] = []
  for (const step of stepsOf(flow)) {
    const status = runStep(world, step, options)
    const error = status === 'failed' ? { code: 'STEP_FAILED' } : null
    steps.push({ node_id: step.id, node_type: step.type, status, error })
    // The failed step is recorded before the loop stops, so it is last and decides the run's
    // status. With trigger, SMS and tag steps there are two results, the run fails and the tag
    // step doesn't run.
    if (status === 'failed') break
  }
  return {
    run_id: `run_${randomUUID()}`,
    status: steps.at(-1)?.status === 'failed' ? 'failed' : 'completed',
    started_at: timestamp(world),
    contact_label: options.contact.name ?? null,
    steps,
  }
}

interface Submitted {
  practiceId: string
  form_id: string
  contact: Contact
}

export function runFlowsFor(
  world: World,
  { practiceId, form_id, contact }: Submitted,
  change: (change: SubmissionChange) => void,
): void {
  // One submission can start several flows. Each matching flow gets its own run, in list order.
  for (const flow of flows(world)) {
    if (flow.practiceId !== practiceId || flow.trigger_form_id !== form_id || !flow.enabled) continue
    flow.runs.unshift(runFlow(world, flow, { contact, sends: true, change }))
  }
}

export function addFlow(
  world: World,
  flow: Pick<Flow, 'practiceId' | 'name' | 'trigger_form_id'> & { steps: Omit<Step, 'id'>[] } & Partial<Flow>,
): Flow {
  const { steps, ...given } = flow
  // Steps are chained in the order given. Two steps become `step_1` and `step_2`, with edges from
  // `node_trigger` to `step_1` and from `step_1` to `step_2`.
  const nodes = [
    { id: 'node_trigger', type: TRIGGER_TYPE, data: { form_id: flow.trigger_form_id } },
    ...steps.map((step, place) => ({ id: `step_${place + 1}`, ...step })),
  ]
  // `given` is spread last, so whatever the caller passes overrides these defaults, including the
  // id and the whole graph.
  const added: Flow = {
    flow_id: `flow_${randomUUID()}`,
    enabled: true,
    graph: { nodes, edges: nodes.slice(1).map(({ id }, place) => ({ source: nodes[place]?.id ?? '', target: id })) },
    created_at: timestamp(world),
    updated_at: timestamp(world),
    runs: [],
    secret: newSecret(),
    ...given,
  }
  flows(world).push(added)
  return added
}

/**
 * An empty text leaves its field out instead of storing ''. A contact without a name then gets a
 * null label on its runs.
 */
export const contactFrom = (value: unknown): Contact => {
  const { name, email, phone } = recordOf(value)
  return {
    ...(textOf(name) && { name: textOf(name) }),
    ...(textOf(email) && { email: textOf(email) }),
    ...(textOf(phone) && { phone: textOf(phone) }),
  }
}
