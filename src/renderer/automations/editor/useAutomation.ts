import { useLayoutEffect, useRef, useState } from 'react'

import { AUTOMATION_FAILURE, automationErrText, repeatable } from '#renderer/automations/automationFailure.ts'
import { inFlow, LIST_KEY } from '#renderer/automations/flowRequests.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { saveBlocker } from '#shared/automations/flowProblems.ts'
import { buildSpec, cleanSpec } from '#shared/automations/flowSteps.ts'
import type { StepField } from '#shared/automations/stepTypes.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useToast } from '#ui/useToast.ts'

import { mergeDrafts } from './mergeDrafts.ts'
import { createdFlows, storedFrom, type AutomationDraft, type StoredFlow } from './useStoredFlow.ts'

const SAVE_DELAY_MS = 1200
const NOT_SAVED = repeatable('Couldn’t save. Try again.')

/** What the service refused, and where. */
export interface StepError {
  nodeId: string
  field: StepField | null
  text: string
}

const FIELDS = new Map<string, StepField>([
  ['body_template', 'body'],
  ['subject', 'subject'],
  ['url', 'url'],
  ['reply_to', 'reply_to'],
  ['tag', 'tag'],
  ['to', 'to'],
  ['from_name', 'from'],
])

/** The step and field that a refused save names. */
export function saveErrorTarget(tag: string | undefined): Pick<StepError, 'nodeId' | 'field'> | null {
  const [, nodeId, field = ''] = /^automation_save_failed:([^:]+):([^:]*)$/.exec(tag ?? '') ?? []
  return nodeId ? { nodeId, field: FIELDS.get(field) ?? null } : null
}

/** For each unsaved draft, the stored one that its edits began from. Edits in a row share the record. */
const origins = new WeakMap<AutomationDraft, { stored: AutomationDraft }>()
const originOf = (draft: AutomationDraft) => origins.get(draft) ?? { stored: draft }

interface AutomationOptions {
  flowId: string
  practiceId: string
  stored: StoredFlow
  set: Load<StoredFlow | null>['set']
  reload: () => Promise<void>
  onCreated: () => void
}

/** The draft, which saves itself, and the switch. */
export function useAutomation({ flowId, practiceId, stored, set, reload, onCreated }: AutomationOptions) {
  const toast = useToast()
  const isMounted = useMounted()
  const [stepError, setStepError] = useState<StepError | null>(null)
  const [triedToSwitchOn, setTriedToSwitchOn] = useState(false)
  // Read when a request starts, which may be before a change of `stored` has been drawn.
  const enabled = useRef(stored.enabled)
  useLayoutEffect(() => void (enabled.current = stored.enabled), [stored.enabled])

  const update = (change: Partial<StoredFlow>) => set((current) => current && { ...current, ...change })
  const specOf = (draft: AutomationDraft) =>
    cleanSpec(
      buildSpec({
        ...draft,
        flowId,
        practiceId: practiceId || 'practice',
        enabled: stored.enabled,
        createdAt: stored.createdAt,
      }),
    )
  const blockerOf = (draft: AutomationDraft) => saveBlocker(specOf(draft))

  /**
   * A save replaces the whole automation. It must not undo a colleague's changes, nor turn on again what they have
   * turned off, or deleted.
   */
  async function followColleagues(draft: AutomationDraft): Promise<AutomationDraft> {
    const found = await beforeSending(window.kivo.formsAutomations.get(flowId))
    if (!found) throw new Error('NOT_FOUND')
    if (found.enabled !== enabled.current) {
      enabled.current = found.enabled
      update({ enabled: found.enabled })
    }
    return mergeDrafts(originOf(draft).stored, draft, storedFrom(found).draft)
  }

  async function save(draft: AutomationDraft) {
    const isCurrent = sameSession()
    let merged = draft
    try {
      await inFlow(flowId, async () => {
        if (stored.onServer) merged = await followColleagues(draft)
        const input = { name: merged.name, enabled: enabled.current, spec: specOf(merged) }
        await window.kivo.formsAutomations.save(flowId, input)
      })
    } catch (error) {
      const target = saveErrorTarget(parseApiError(error)?.tag)
      setStepError(target && { ...target, text: automationErrText(error, NOT_SAVED) })
      if (!isMounted() && isCurrent())
        toast.error(`Your last changes to “${draft.name}” weren’t saved.`, {
          seconds: 10,
          action: { label: 'Try again', onClick: () => void saver.flush() },
        })
      throw error
    }
    setStepError(null)
    // What was typed meanwhile goes on from here.
    originOf(draft).stored = draft
    update({ draft: merged, onServer: true })
    // The list opened before this was stored.
    if (!isMounted()) void reloadQueries(LIST_KEY)
    if (createdFlows.has(flowId) || stored.onServer) return
    createdFlows.add(flowId)
    if (isMounted()) onCreated()
  }

  const saver = useSaver({
    name: 'Automation',
    key: `automation:${flowId}`,
    saved: stored.draft,
    save,
    problem: blockerOf,
    delayMs: SAVE_DELAY_MS,
    ...NOT_SAVED,
  })

  async function switchTo(on: boolean) {
    // Only a saved automation can be on. Off needs no check: clients would go on getting its emails.
    if (on && !(await saver.flush())) return false
    await inFlow(flowId, async () => {
      await window.kivo.formsAutomations.setEnabled(flowId, on)
      enabled.current = on
    })
    update({ enabled: on })
    return true
  }
  const switching = useAction(switchTo, { ...AUTOMATION_FAILURE, check: reload })
  const blocker = blockerOf(saver.value)

  function change(changes: Partial<AutomationDraft>) {
    const next = { ...saver.value, ...changes }
    origins.set(next, originOf(saver.value))
    saver.change(next)
  }

  return {
    draft: saver.value,
    change,
    clearStepError: (id: string) => setStepError((error) => (error?.nodeId === id ? null : error)),
    discard: saver.discard,
    retry: saver.flush,
    status: saver.status,
    failure: saver.failure,
    blocker,
    /** The service has everything. */
    isSaved: stored.onServer && (saver.status === 'idle' || saver.status === 'saved'),
    stepError,
    triedToSwitchOn,
    switching: switching.busy,
    setEnabled: (on: boolean) => {
      // One that can't be edited here is the service's to judge.
      if (on && blocker && !stored.branched) {
        setTriedToSwitchOn(true)
        toast.info(blocker)
      } else switching.run(on)
    },
  }
}

export type Automation = ReturnType<typeof useAutomation>
