import { groupBy } from '#shared/values/groupBy.ts'
import { recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

import { TRIGGER_TYPE, type FlowEdge, type FlowNode, type FlowSpec } from './flowSpec.ts'
import { isStepType, STEP_RULES, type StepData } from './stepTypes.ts'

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

function rulesOf(type: string) {
  const { normal, trimmed = [], optional = [] } = isStepType(type) ? STEP_RULES[type] : {}
  return { normal, trimmed, optional }
}

const without = (data: StepData, drop: (field: string) => boolean): StepData =>
  Object.fromEntries(Object.entries(data).filter(([field]) => !drop(field)))

/** The fields of its type, each of the right kind. */
export function normalizeStep(node: FlowNode): FlowNode {
  const { normal, optional } = rulesOf(node.type)
  const data = normal?.(recordOf(node.data)) ?? recordOf(node.data)
  return {
    ...node,
    id: textOf(node.id),
    data: without(data, (field) => optional.includes(field) && typeof data[field] !== 'string'),
  }
}

function cleanStep(node: FlowNode): FlowNode {
  if (isTrigger(node)) return node
  const { trimmed, optional } = rulesOf(node.type)
  const { data, ...step } = normalizeStep(node)
  const clean: StepData = {
    ...data,
    ...Object.fromEntries(trimmed.map((field) => [field, textOf(data[field]).trim()])),
    ...(Array.isArray(data.to) && { to: textsIn(data.to).map((address) => address.trim()) }),
  }
  return { ...step, data: without(clean, (field) => optional.includes(field) && clean[field] === '') }
}

/** As it is stored: trimmed, and without optional texts that are empty. */
export const cleanSpec = (spec: FlowSpec): FlowSpec => ({
  ...spec,
  name: spec.name.trim(),
  nodes: spec.nodes.map(cleanStep),
})
