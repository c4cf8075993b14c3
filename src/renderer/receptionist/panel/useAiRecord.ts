import { useEffect, useId, useMemo } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { mergeFields } from '#shared/values/mergeChange.ts'

import { tellStoredAssistant } from './useStoredAssistant.ts'

const SAVE_DELAY_MS = 600

/** A read that overtakes a save would bring back the record from before it. */
const inTurn = createInTurn()

/** The provider's assistant is made from these, and made anew once its id is cleared. */
const IN_ASSISTANT: readonly string[] = ['system_prompt', 'actions', 'links_enabled']

export type ChangeRecord = (fields: AiAssistantConfig) => void

interface Edits {
  fields: AiAssistantConfig
  /** The record that they were made over. */
  before?: AiAssistantConfig
}

const readRecord = async (lineId: string): Promise<AiAssistantConfig> => ({
  enabled: true,
  ...(await window.kivo.aiPanel.config(lineId)),
})

/** A line's record, which saves itself. It is stored whole, so each save lays the changed fields over the newest copy. */
export function useAiRecord(lineId: string) {
  const load = useLoad<AiAssistantConfig>({
    key: ['receptionist', 'record', lineId, useId()],
    load: () => inTurn(lineId, () => readRecord(lineId)),
  })
  const { data: record } = load
  const nothing = useMemo<Edits>(() => (record ? { fields: {} } : { fields: {} }), [record])

  const saver = useSaver<Edits>({
    name: 'AI receptionist',
    key: `receptionist ${lineId}`,
    saved: nothing,
    delayMs: SAVE_DELAY_MS,
    failure: 'Couldn’t save. Try again.',
    problem: () => (record ? null : 'unread'),
    save: ({ fields, before = {} }) =>
      inTurn(lineId, async () => {
        const sent = await changeNewest(
          () => readRecord(lineId),
          (newest): AiAssistantConfig => ({ ...newest, ...mergeFields(before, fields, newest) }),
        )
        const stored = { ...sent, ...(await window.kivo.aiPanel.save(lineId, sent)) }
        load.set(stored)
        tellStoredAssistant(lineId, stored)
      }),
  })

  // Changes that couldn't be sent when the panel was last open.
  const { flush } = saver
  const isRead = !!record
  useEffect(() => {
    if (isRead) void flush()
  }, [isRead, flush])

  const { fields: edited, before = record ?? {} } = saver.value
  const change: ChangeRecord = (fields) => {
    const isNewAssistant = Object.keys(fields).some((field) => IN_ASSISTANT.includes(field))
    saver.change({ fields: { ...edited, ...fields, ...(isNewAssistant && { telnyx_assistant_id: null }) }, before })
  }
  const { status, failure } = saver
  return { load, record: record && { ...record, ...edited }, change, flush, status, error: failure?.text ?? null }
}
