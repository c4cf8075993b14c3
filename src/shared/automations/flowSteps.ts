import { groupBy } from '#shared/groupBy.ts'
import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull, textsIn } from '#shared/read.ts'

import { STATUSES, TRIGGER_TYPE, type FlowEdge, type FlowNode, type FlowSpec } from './flowSpec.ts'

// The screens edit a flow as a list of steps; the service stores a graph.

const TRIGGER_ID = 'node_trigger'

type Graph = Pick<FlowSpec, 'nodes' | 'edges'>

const isTrigger = ({ type }: FlowNode) => type === TRIGGER_TYPE

export const triggerFormId = ({ nodes }: Pick<FlowSpec, 'nodes'>): string | null =>
  textOrNull(nodes.find(isTrigger)?.data.form_id)

/** Between nodes that exist. */
function soundEdges({ nodes, edges }: Graph): FlowEdge[] {
  const ids = new Set(nodes.map(({ id }) => id))
  return edges.filter(({ source, target }) => ids.has(source) && ids.has(target))
}

/** Whether a step has several next steps. As a list, every client would get all of them. */
export const hasBranches = (graph: Graph): boolean =>
  [...groupBy(soundEdges(graph), ({ source }) => source).values()].some(
    (edges) => new Set(edges.map(({ target }) => target)).size > 1,
  )

/** In running order, without the trigger. Steps that no edge reaches come last. */
export function orderedSteps(graph: Graph): FlowNode[] {
  const { nodes } = graph
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const edges = soundEdges(graph)
  const next = groupBy(edges, ({ source }) => source)
  const targets = new Set(edges.map(({ target }) => target))
  const trigger = nodes.find(isTrigger)
  const queue = trigger ? [trigger.id] : nodes.map(({ id }) => id).filter((id) => !targets.has(id))

  // A set visits what is added while it is walked, and each id once.
  const visited = new Set(queue)
  for (const id of visited) for (const { target } of next.get(id) ?? []) visited.add(target)
  for (const { id } of nodes) visited.add(id)
  return [...visited].flatMap((id) => byId.get(id) ?? []).filter((node) => !isTrigger(node))
}

export interface FlowDraft {
  flowId: string
  practiceId: string
  name: string
  formId: string | null
  steps: readonly FlowNode[]
  enabled: boolean
  createdAt?: number | undefined
}

/** One straight chain from the trigger through all steps. */
export function buildSpec({ flowId, practiceId, name, formId, steps, enabled, createdAt }: FlowDraft): FlowSpec {
  const now = Date.now()
  const trigger = {
    id: TRIGGER_ID,
    type: TRIGGER_TYPE,
    position: { x: 80, y: 40 },
    data: formId ? { form_id: formId } : {},
  }
  const nodes = [trigger, ...steps.map((step, place) => ({ ...step, position: { x: 80, y: 200 + 160 * place } }))]
  return {
    schema_version: 1,
    flow_id: flowId,
    practice_id: practiceId,
    name,
    status: enabled ? 'active' : 'paused',
    created_at: createdAt ?? now,
    updated_at: now,
    nodes,
    edges: nodes
      .slice(1)
      .map(({ id }, place) => ({ id: `edge_${place + 1}`, source: nodes[place]?.id ?? '', target: id })),
  }
}

function withText(data: Record<string, unknown>, ...fields: string[]) {
  return { ...data, ...Object.fromEntries(fields.map((field) => [field, textOf(data[field])])) }
}

function without(data: Record<string, unknown>, drop: (field: string) => boolean) {
  return Object.fromEntries(Object.entries(data).filter(([field]) => !drop(field)))
}

const OPTIONAL_TEXTS = ['from_name', 'reply_to']

function normalData(type: string, data: Record<string, unknown>): Record<string, unknown> {
  switch (type) {
    case 'action.email_notify':
      return {
        ...withText(data, 'subject', 'body_template'),
        to: Array.isArray(data.to) ? textsIn(data.to) : [textOrNull(data.to)].filter(Boolean),
        mode: data.mode === 'include_fields' ? 'include_fields' : 'no_phi',
      }
    case 'action.email_autoreply':
      return without(
        withText(data, 'subject', 'body_template'),
        (field) => OPTIONAL_TEXTS.includes(field) && typeof data[field] !== 'string',
      )
    case 'action.update_status':
      return { ...data, status: oneOf(STATUSES, data.status) ?? 'closed' }
    case 'action.tag':
      return withText(data, 'tag')
    case 'action.webhook_notify':
      return withText(data, 'url')
    case 'action.sms':
      return withText(data, 'body_template')
    case 'action.delay':
      return { ...data, delay_minutes: Math.max(0, numberOrNull(data.delay_minutes) ?? 0) }
    case 'action.route':
      return { ...data, rules: listOf(data.rules).filter(isRecordObject) }
    case 'action.create_prospect':
      return { ...data, source: 'form_submission' }
    default:
      return data
  }
}

/** The fields of its type, each of the right kind. */
export const normalizeStep = (node: FlowNode): FlowNode => ({
  ...node,
  id: textOf(node.id),
  data: normalData(node.type, recordOf(node.data)),
})

const TRIMMED: Readonly<Record<string, readonly string[]>> = {
  'action.email_notify': ['subject'],
  'action.email_autoreply': ['subject', 'body_template', ...OPTIONAL_TEXTS],
  'action.tag': ['tag'],
  'action.webhook_notify': ['url'],
}

function cleanStep(node: FlowNode): FlowNode {
  if (isTrigger(node)) return node
  const { data, ...step } = normalizeStep(node)
  const trimmed = Object.fromEntries((TRIMMED[node.type] ?? []).map((field) => [field, textOf(data[field]).trim()]))
  const clean = {
    ...data,
    ...trimmed,
    ...(Array.isArray(data.to) && { to: textsIn(data.to).map((address) => address.trim()) }),
  }
  return { ...step, data: without(clean, (field) => OPTIONAL_TEXTS.includes(field) && trimmed[field] === '') }
}

/** As it is stored: trimmed, and without optional texts that are empty. */
export const cleanSpec = (spec: FlowSpec): FlowSpec => ({
  ...spec,
  name: spec.name.trim(),
  nodes: spec.nodes.map(cleanStep),
})
