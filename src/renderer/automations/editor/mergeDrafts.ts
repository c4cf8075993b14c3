import { sameValue } from '#renderer/formspec/edit/elements.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { mergeChange } from '#shared/values/mergeChange.ts'

import type { AutomationDraft } from './useStoredFlow.ts'

/** Applies what was edited since `base` to the newest draft, so that a colleague's changes stay. */
export function mergeDrafts(base: AutomationDraft, edited: AutomationDraft, newest: AutomationDraft): AutomationDraft {
  return {
    name: edited.name === base.name ? newest.name : edited.name,
    formId: edited.formId === base.formId ? newest.formId : edited.formId,
    steps: mergeSteps(base.steps, edited.steps, newest.steps),
  }
}

/** The order is the editor's own, and a colleague's new steps follow at the end. */
function mergeSteps(base: readonly FlowNode[], edited: readonly FlowNode[], newest: readonly FlowNode[]): FlowNode[] {
  const [before, theirs] = [base, newest].map((steps) => new Map(steps.map((step) => [step.id, step])))
  const kept = edited.flatMap((step) => {
    const [old, newer] = [before?.get(step.id), theirs?.get(step.id)]
    if (old && newer) return mergeChange(old, step, newer)
    return old && sameValue(old.data, step.data) ? [] : step
  })
  const known = new Set([...base, ...edited].map(({ id }) => id))
  return [...kept, ...newest.filter(({ id }) => !known.has(id))]
}
