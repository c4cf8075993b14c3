import { useId } from 'react'

import { inFlow } from '#renderer/automations/flowRequests.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { AutomationDetail } from '#shared/automations/automation.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { orderedSteps } from '#shared/automations/flowSteps.ts'
import { textOf } from '#shared/values/read.ts'

export interface AutomationDraft {
  name: string
  formId: string | null
  steps: FlowNode[]
}

export interface StoredFlow {
  draft: AutomationDraft
  enabled: boolean
  createdAt: number | undefined
  /** Stored with branches, which can't be edited as a list. */
  branched: boolean
  onServer: boolean
  /** By step id, a status that is no longer offered. The step marks submissions done instead. */
  formerStatuses: Readonly<Record<string, string>>
}

const NEW_FLOW: StoredFlow = {
  draft: { name: 'New automation', formId: null, steps: [] },
  enabled: false,
  createdAt: undefined,
  branched: false,
  onServer: false,
  formerStatuses: {},
}

/** Those that this page created, whose editors still count as new. */
export const createdFlows = new Set<string>()
onReset(() => createdFlows.clear())

function coerceLegacyStatuses(steps: readonly FlowNode[]) {
  const formerStatuses: Record<string, string> = {}
  const coerced = steps.map((step) => {
    const status = textOf(step.data.status)
    if (step.type !== 'action.update_status' || status === 'closed' || status === 'spam') return step
    formerStatuses[step.id] = status
    return { ...step, data: { ...step.data, status: 'closed' } }
  })
  return { steps: coerced, formerStatuses }
}

async function readFlow(flowId: string): Promise<StoredFlow | null> {
  const detail = await inFlow(flowId, () => window.kivo.formsAutomations.get(flowId))
  return detail && storedFrom(detail)
}

export function storedFrom(detail: AutomationDetail): StoredFlow {
  const { name, trigger_form_id: formId, enabled, branched, spec } = detail
  const { steps, formerStatuses } = coerceLegacyStatuses(orderedSteps(spec))
  return {
    draft: { name, formId, steps },
    enabled,
    createdAt: spec.created_at,
    branched,
    onServer: true,
    formerStatuses,
  }
}

/**
 * Null once the automation was deleted. Each editor reads for itself, and there is nothing to edit until that read has
 * succeeded: saving over an automation that didn't load would erase it.
 */
export const useStoredFlow = (flowId: string, isNew: boolean) =>
  useLoad({
    key: ['automations', 'flow', flowId, useId()],
    load: async () => (isNew && !createdFlows.has(flowId) ? NEW_FLOW : readFlow(flowId)),
  })
