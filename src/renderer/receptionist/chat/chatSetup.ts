// What every part of the setup reads and saves through.
import { createContext, use } from 'react'

import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'

type FieldKey = keyof ChatWidgetConfig

/** The last failed save. It shows at the first of its fields. */
export interface SaveError {
  keys: readonly string[]
  text: string
  /** Otherwise the changes may never have reached the service. */
  isRefused: boolean
}

export interface ChatSetup {
  config: ChatWidgetConfig
  /** Resolves whether the service took the changes. */
  save: (changes: ChatWidgetConfig) => Promise<boolean>
  error: SaveError | null
  /** For everybody but owners and admins. */
  readOnly: boolean
}

export const ChatSetupContext = createContext<ChatSetup | null>(null)

export function useChatSetup(): ChatSetup {
  const setup = use(ChatSetupContext)
  if (!setup) throw new Error('useChatSetup needs a ChatSetupContext above it')
  return setup
}

export const errorAt = (error: SaveError | null, ...keys: FieldKey[]): string | null =>
  error && keys.some((key) => key === error.keys[0]) ? error.text : null
