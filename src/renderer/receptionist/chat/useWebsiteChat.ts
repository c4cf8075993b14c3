/*
 * Loads the settings of the website chat, saves edits to them, and starts the chat or turns it on.
 * Edits go through store to patch, and a failed one comes back through onFailed as the error
 * state, which the next store, chooseType or apply clears. The instructions are kept apart from
 * the config, so start and turnOn read them first, ask where something written would be replaced,
 * and write them through saveInstructions.
 */
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { failureOf, beforeSending } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { savePracticeKnowledge, saveLists } from '#renderer/receptionist/saveLists.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'

import type { AgentType } from './chatPresets.ts'
import type { SaveError } from './chatSetup.ts'
import { isWrittenElsewhere, missingInstructions, replacedByStart, startChat } from './startChat.ts'

/**
 * A missing config becomes an error, so the load rejects instead of handing on null as if it were
 * settings.
 */
async function readConfig(): Promise<ChatWidgetConfig> {
  const config = await window.kivo.chatbot.getConfig()
  if (!config) throw new Error('CHAT_CONFIG_MISSING')
  return config
}

const readInstructions = async () => (await beforeSending(window.kivo.aiPanel.knowledge())).data.system_prompt ?? ''

/**
 * Rethrows a failure with a sentence about the chat staying off and keeps the first error as the
 * cause. turnOn relies on the throw, which skips its save of enabled.
 */
async function saveInstructions(system_prompt: string) {
  try {
    await savePracticeKnowledge({ system_prompt })
  } catch (error) {
    const { text } = failureOf(error, { codes: { UNKNOWN: 'The chat’s instructions may not have been saved.' } })
    throw new Error(`${text} The chat stays off until its instructions are saved.`, { cause: error })
  }
}

const CHANGE_TYPE = {
  title: 'Change practice type?',
  text: 'This replaces the chat’s name, role, personality, first message and instructions.',
  confirmLabel: 'Change',
}
const REPLACE_INSTRUCTIONS = {
  title: 'Replace your AI’s instructions?',
  text: 'Somebody has written instructions for your practice’s AI. Setting up the chat replaces them.',
  confirmLabel: 'Replace',
}

/** The settings of the practice's website chat, and how it starts. */
export function useWebsiteChat() {
  const saved = useSaved()
  const confirm = useConfirm()
  const load = useLoad({ key: ['receptionist', 'chat'], load: readConfig })
  const [error, setError] = useState<SaveError | null>(null)
  const { value: config, patch } = usePatched<ChatWidgetConfig>(
    load,
    (changes, before) =>
      saveLists(changes, before, {
        save: (sent) => window.kivo.chatbot.updateConfig(sent),
        read: () => window.kivo.chatbot.getConfig(),
      }),
    {
      onFailed: (text, changes, kind) => setError({ keys: Object.keys(changes), text, isRefused: kind === 'refused' }),
    },
  )
  /** The choice of a practice type over a chat that has one. It stays until a start has gone through. */
  const [isChoosing, setChoosing] = useState(false)

  // Saves without calling saved. start hands this to startChat and calls saved itself at the end,
  // so a start is confirmed once, however many saves it makes.
  function store(changes: ChatWidgetConfig): Promise<boolean> {
    setError(null)
    return patch(changes)
  }
  async function save(changes: ChatWidgetConfig): Promise<boolean> {
    const isSaved = await store(changes)
    if (isSaved) saved()
    return isSaved
  }

  const start = useAction(
    async (type: AgentType) => {
      if (!config) return
      // A falsy result needs no question, 'persona' asks about the practice type, and another
      // value asks about the instructions.
      const replaced = replacedByStart(type, config, await readInstructions())
      if (replaced && !(await confirm(replaced === 'persona' ? CHANGE_TYPE : REPLACE_INSTRUCTIONS))) return
      // Set before the start, so the choice of type is still open if a step fails.
      setChoosing(true)
      if (!(await startChat(type, config, { saveChat: store, saveInstructions }))) return
      setChoosing(false)
      saved()
    },
    { check: ['receptionist', 'chat'], inline: true },
  )

  const turnOn = useAction(
    async () => {
      if (!config) return
      const instructions = await readInstructions()
      const missing = missingInstructions(config, instructions)
      // Null means that there is nothing to write. Otherwise the instructions go first and enabled
      // last, so a failed write doesn't turn the chat on.
      if (missing !== null) {
        if (isWrittenElsewhere(instructions) && !(await confirm(REPLACE_INSTRUCTIONS))) return
        await saveInstructions(missing)
      }
      await save({ enabled: true })
    },
    { check: ['receptionist', 'chat'], inline: true },
  )

  return {
    load,
    config,
    save,
    error,
    start,
    turnOn,
    isChoosing,
    chooseType: (isOpen: boolean) => {
      setError(null)
      start.clear()
      setChoosing(isOpen)
    },
    /** Applies what the service has already stored. */
    apply: (changes: ChatWidgetConfig) => {
      setError(null)
      load.set((current) => ({ ...current, ...changes }))
    },
  }
}

export type WebsiteChat = ReturnType<typeof useWebsiteChat>
