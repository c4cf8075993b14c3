import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'

import { AGENT_TYPE_PRESETS, PRESET_TEXTS, type AgentType } from './chatPresets.ts'

const PRESETS = Object.values(AGENT_TYPE_PRESETS)
const PERSONA = ['bot_name', 'bot_role', 'bot_personality'] as const

export const isStarted = ({ created_at, enabled }: ChatWidgetConfig): boolean => !!created_at || enabled === true

/** What a start would overwrite that someone has written. A repeated start overwrites only its own texts. */
export function replacedByStart(
  type: AgentType,
  config: ChatWidgetConfig,
  instructions: string,
): 'persona' | 'instructions' | null {
  const { defaults } = AGENT_TYPE_PRESETS[type]
  const isRepeated = PRESET_TEXTS.every((key) => (config[key] ?? '') === (defaults[key] ?? ''))
  if (!isRepeated && isStarted(config) && PERSONA.some((key) => config[key]?.trim())) return 'persona'
  return isWrittenElsewhere(instructions) ? 'instructions' : null
}

export const isWrittenElsewhere = (instructions: string): boolean =>
  instructions.trim() !== '' && !PRESETS.some((preset) => preset.instructions === instructions)

/**
 * The instructions that the chat needs before it may answer: those of its practice type, if a start stopped before it
 * stored them. They name the number to call in an emergency.
 */
export function missingInstructions(config: ChatWidgetConfig, instructions: string): string | null {
  const preset = PRESETS.find(
    ({ defaults }) => defaults.greeting === config.greeting || defaults.teaser_text === config.teaser_text,
  )
  const number = /988|911/.exec(preset?.instructions ?? '')?.[0]
  return preset && number && !instructions.includes(number) ? preset.instructions : null
}

interface StartSteps {
  saveChat: (changes: ChatWidgetConfig) => Promise<boolean>
  /** Rejects when they weren't stored. */
  saveInstructions: (text: string) => Promise<unknown>
}

/**
 * Stores the instructions first, and the chat's texts only with the switch: no chat ever has the texts of a practice type
 * without its instructions. Resolves whether it is on.
 */
export async function startChat(
  type: AgentType,
  config: ChatWidgetConfig,
  { saveChat, saveInstructions }: StartSteps,
): Promise<boolean> {
  const { instructions, defaults } = AGENT_TYPE_PRESETS[type]
  // Visitors would get the new instructions under the old name.
  if (config.enabled && !(await saveChat({ enabled: false }))) return false
  await saveInstructions(instructions)
  // After hours it says that the team follows up, so a new chat lets visitors leave a number.
  const first = isStarted(config) ? {} : { contact_form_enabled: true }
  return saveChat({ ...defaults, ...first, enabled: true })
}
