import { setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'

const keyOf = (lineId: string) => ['receptionist', 'assistant', lineId] as const

/** The record of a line's AI receptionist, for screens that only tell it. Null for a line without one. */
export const useStoredAssistant = (lineId: string) =>
  useLoad({ key: keyOf(lineId), load: () => window.kivo.aiPanel.config(lineId) })

/** A save may end after the panel was closed, and those screens have read the record before. */
export const tellStoredAssistant = (lineId: string, stored: AiAssistantConfig): void => setQuery(keyOf(lineId), stored)
