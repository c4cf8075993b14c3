/*
 * Turns untyped service answers about automations into the app's own shapes. Missing or wrong
 * fields fall back to a default or null, so one bad value doesn't cost the whole answer.
 * Summaries, graph nodes and run steps all take their step types through normalizeNodeType. A
 * stored flow goes further: its graph is cleaned first, then put in order and rebuilt into a spec.
 */
import type {
  AutomationDetail,
  AutomationRun,
  AutomationRuns,
  AutomationSummary,
  RunStep,
  TestRunResult,
  WebhookSecretInfo,
} from '#shared/automations/automation.ts'
import { TRIGGER_TYPE, type FlowEdge, type FlowNode } from '#shared/automations/flowSpec.ts'
import { buildSpec, hasBranches, normalizeStep, orderedSteps, triggerFormId } from '#shared/automations/flowSteps.ts'
import {
  idOf,
  isRecordObject,
  listOf,
  numberOrNull,
  recordOf,
  textOf,
  textOr,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

const UNTITLED = 'Untitled automation'
const SIGNATURE_HEADER = 'X-Kivo-Signature'

const records = (value: unknown) => listOf(value).filter(isRecordObject)

/**
 * Gives a list of one or none, so a caller can flatten many rows and lose those without a flow_id.
 */
export function summaryFrom(value: unknown): AutomationSummary[] {
  const row = recordOf(value)
  if (typeof row.flow_id !== 'string') return []
  return [
    {
      flow_id: row.flow_id,
      name: textOrNull(row.name) ?? UNTITLED,
      enabled: row.enabled === true,
      trigger_form_id: textOr(row.trigger_form_id, null),
      updated_at: textOr(row.updated_at, null),
      step_types: textsIn(row.step_types).map(normalizeNodeType),
      runs_7d: numberOrNull(row.runs_7d),
      last_run_status: textOr(row.last_run_status, null),
    },
  ]
}

/**
 * Older stored names and the present ones. The lookup is made once and not repeated, so each value
 * must itself be a present name.
 */
const OLD_TYPES = new Map([
  ['action_trigger.form_submitted', TRIGGER_TYPE],
  ['action_action.create_prospect', 'action.create_prospect'],
  ['action_action.email_notify', 'action.email_notify'],
  ['action_action.email_autoreply', 'action.email_autoreply'],
  ['action_action.webhook_notify', 'action.webhook_notify'],
  ['action.webhook', 'action.webhook_notify'],
])

/**
 * A type that isn't in the map keeps its name, as 'action.tag' does.
 */
function normalizeNodeType(stored: unknown): string {
  const type = textOf(stored)
  return OLD_TYPES.get(type) ?? type
}

/**
 * The stored fields are spread first so that the checked ones replace them. The place is counted
 * after non-records are dropped: a third node without an id becomes node_2.
 */
function nodeFrom(node: Record<string, unknown>, place: number): FlowNode {
  const { x, y } = recordOf(node.position)
  return normalizeStep({
    ...node,
    id: textOrNull(node.id) ?? `node_${place}`,
    type: normalizeNodeType(node.type),
    position: { x: numberOrNull(x) ?? 0, y: numberOrNull(y) ?? 0 },
    data: recordOf(node.data),
  })
}

/**
 * An edge with an unusable end is kept with an empty source or target, not dropped.
 */
const edgeFrom = ({ id, source, target }: Record<string, unknown>, place: number): FlowEdge => ({
  id: textOr(id, `edge_${place}`),
  source: idOf(source) ?? '',
  target: idOf(target) ?? '',
})

export function detailFrom(flowId: string, value: unknown, signedInPractice: string): AutomationDetail {
  const row = recordOf(value)
  const { nodes, edges } = recordOf(row.graph)
  const graph = { nodes: records(nodes).map(nodeFrom), edges: records(edges).map(edgeFrom) }
  // Date.parse gives NaN for text it can't read; that becomes undefined below, so NaN never
  // reaches the spec.
  const createdAt = Date.parse(textOf(row.created_at))
  const enabled = row.enabled === true
  // The trigger's own form_id wins over the one found in the graph. The order of steps comes from
  // orderedSteps, not from the order in which the nodes were stored.
  const spec = buildSpec({
    flowId: textOf(row.flow_id),
    practiceId: textOr(row.practice_id, signedInPractice),
    name: textOrNull(row.name) ?? UNTITLED,
    formId: textOr(recordOf(row.trigger).form_id, triggerFormId(graph)),
    steps: orderedSteps(graph),
    enabled,
    createdAt: Number.isNaN(createdAt) ? undefined : createdAt,
  })
  // Branches are looked for in the stored graph, because the spec is built from a single list of
  // steps and can no longer show them.
  return {
    flow_id: flowId,
    name: spec.name,
    enabled,
    trigger_form_id: triggerFormId(spec),
    spec,
    branched: hasBranches(graph),
    updated_at: textOr(row.updated_at, null),
  }
}

/**
 * A flat error_code wins over a nested error.code. A step without a status counts as skipped.
 */
function stepFrom(value: unknown): RunStep {
  const step = recordOf(value)
  return {
    node_id: textOf(step.node_id),
    node_type: normalizeNodeType(step.node_type),
    status: textOr(step.status, 'skipped'),
    output_summary: textOr(step.output_summary, null),
    error_code: textOr(step.error_code, textOr(recordOf(step.error).code, null)),
  }
}

const runFrom = (run: Record<string, unknown>): AutomationRun => ({
  run_id: textOf(run.run_id),
  status: textOf(run.status),
  started_at: textOr(run.started_at, null),
  contact_label: textOr(run.contact_label, null),
  skipped_reason: textOr(run.skipped_reason, null),
  steps: listOf(run.steps).map(stepFrom),
})

/**
 * Only an explicit false means that runs are unavailable; an answer without the flag counts as
 * available.
 */
export function runsFrom(value: unknown): AutomationRuns {
  const { available, runs } = recordOf(value)
  return { available: available !== false, runs: records(runs).map(runFrom) }
}

/**
 * Any mode other than exactly 'real' is reported as a sandbox run.
 */
export function testResultFrom(value: unknown): TestRunResult {
  const { run_id, status, mode, steps } = recordOf(value)
  return {
    run_id: textOf(run_id),
    status: textOf(status),
    mode: mode === 'real' ? 'real' : 'sandbox',
    steps: listOf(steps).map(stepFrom),
  }
}

/**
 * Null means that there is no usable secret. The header name falls back to the default, so a
 * caller with a secret also has a header to show.
 */
export function secretFrom(value: unknown): WebhookSecretInfo | null {
  const { secret, created_at, signature_header } = recordOf(value)
  if (typeof secret !== 'string' || secret === '') return null
  return {
    secret,
    created_at: textOr(created_at, null),
    signature_header: textOrNull(signature_header) ?? SIGNATURE_HEADER,
  }
}
