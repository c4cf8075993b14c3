/*
 * Finds what is unfinished in a single step or keeps a whole flow from being saved, worded for the
 * screen. Steps are judged field by field through the rules of their type; the flow is then judged
 * by name, form, steps, format and graph, and the first failure wins.
 */
import { flowSpecSchema, TRIGGER_TYPE, type FlowNode, type FlowSpec } from './flowSpec.ts'
import { normalizeStep, orderedSteps, triggerFormId } from './flowSteps.ts'
import { isStepType, STEP_RULES, type StepField } from './stepTypes.ts'

export type StepProblems = { [Field in StepField]?: string }

/** Empty when the step is complete. */
export function stepProblems(node: FlowNode): StepProblems {
  const { type, data } = normalizeStep(node)
  const problems = isStepType(type) ? STEP_RULES[type].problems?.(data) : undefined
  // Rules give false or null for a field that is fine. Those are dropped, because saveBlocker
  // counts the keys that are left.
  return Object.fromEntries(Object.entries(problems ?? {}).filter(([, problem]) => problem))
}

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
  if (spec.name.trim() === '') return 'Give it a name.'
  if (!triggerFormId(spec)) return 'Choose a form to save.'
  const steps = orderedSteps(spec)
  if (steps.length === 0) return 'Add a step to save.'
  const unfinished = steps.findIndex((step) => Object.keys(stepProblems(step)).length > 0)
  if (unfinished >= 0) return `Finish step ${unfinished + 1} to save.`
  // Catches what the field checks pass over: an unknown type, or a delay stored without minutes,
  // which is normalized to 0 while the format wants at least 1.
  const accepted = flowSpecSchema.safeParse(spec)
  if (!accepted.success) return 'Something in a step isn’t filled in.'
  return validateFlowGraph(accepted.data)[0] ?? null
}
