import { useEffect, useId, useMemo } from 'react'

import { useLoad } from '#renderer/data/useLoad.ts'
import { useSaver } from '#renderer/data/useSaver.ts'
import { createInTurn } from '#shared/inTurn.ts'
import type { AiAssistantConfig } from '#shared/receptionist.ts'
import { useToast } from '#ui/useToast.ts'

import { tellStoredAssistant } from './useStoredAssistant.ts'

const SAVE_DELAY_MS = 600

/** A read that overtakes a save would bring back the record from before it. */
const inTurn = createInTurn()

/** The provider's assistant is made from these, and made anew once its id is cleared. */
const IN_ASSISTANT: readonly string[] = ['system_prompt', 'actions', 'links_enabled']

export type ChangeRecord = (fields: AiAssistantConfig) => void

/**
 * A line's record, which saves itself. Only the changed fields are kept, and they are laid over the newest copy that was
 * read: a save carries the whole record, with whatever others changed in it meanwhile.
 */
export function useAiRecord(lineId: string) {
  const toast = useToast()
  const load = useLoad<AiAssistantConfig>({
    key: ['receptionist', 'record', lineId, useId()],
    load: () => inTurn(lineId, async () => ({ enabled: true, ...(await window.kivo.aiPanel.config(lineId)) })),
  })
  const { data: record } = load
  const nothing = useMemo<AiAssistantConfig>(() => (record ? {} : {}), [record])

  const saver = useSaver<AiAssistantConfig>({
    key: `receptionist ${lineId}`,
    saved: nothing,
    delayMs: SAVE_DELAY_MS,
    failure: 'Couldn’t save. Try again.',
    problem: () => (record ? null : 'unread'),
    async save(fields) {
      const sent = { ...record, ...fields }
      const stored = { ...sent, ...(await inTurn(lineId, () => window.kivo.aiPanel.save(lineId, sent))) }
      load.set(stored)
      tellStoredAssistant(lineId, stored)
    },
    onLeftUnsaved: ({ text }) => toast.error(text),
  })

  // Changes that couldn't be sent when the panel was last open.
  const { flush } = saver
  const isRead = !!record
  useEffect(() => {
    if (isRead) void flush()
  }, [isRead, flush])

  const change: ChangeRecord = (fields) => {
    const isNewAssistant = Object.keys(fields).some((field) => IN_ASSISTANT.includes(field))
    saver.change({ ...saver.value, ...fields, ...(isNewAssistant && { telnyx_assistant_id: null }) })
  }
  const { status, failure } = saver
  return { load, record: record && { ...record, ...saver.value }, change, flush, status, error: failure?.text ?? null }
}
