import { useId } from 'react'

import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AutoReplyRules, MissedCallText } from '#shared/lines/lineSettings.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { recordOf } from '#shared/values/read.ts'

/** A line's record as the service gives it; what is null there was never set. */
export const storedRecord = <Stored extends object>(answer: unknown): Stored =>
  Object.fromEntries(Object.entries(recordOf(answer)).filter(([, value]) => value !== null)) as Stored

export interface LineRecordLoad<Data> extends Load<Data> {
  read: () => Promise<Data>
}

/** Reads anew each time the cards are opened, since a cached copy may be out of date. */
function useRecord<Stored extends object>(name: string, ask: () => Promise<unknown>): LineRecordLoad<Stored> {
  const opening = useId()
  const read = async () => storedRecord<Stored>(await ask())
  return { ...useLoad({ key: ['onboarding', name, opening], load: read }), read }
}

export type LineSettings = Pick<ServerLine, 'voicemail_enabled' | 'voicemail_greeting' | 'voicemail_voice'> & {
  voicemail_ring_seconds?: number
  hold_music?: unknown
}

/** What a line has stored. An empty record is a line without it; a missing one couldn't be read. */
export interface StoredRecords {
  settings: LineSettings | undefined
  rule: ForwardingRule | undefined
  replies: Partial<AutoReplyRules> | undefined
  missedCall: Partial<MissedCallText> | undefined
  assistant: AiAssistantConfig | undefined
}

export function useLineRecords(lineId: string) {
  const { lines } = window.kivo
  return {
    settings: useRecord<LineSettings>('settings', () => lines.getSettings(lineId)),
    rule: useRecord<ForwardingRule>('forwarding', () => lines.getForwarding(lineId)),
    replies: useRecord<Partial<AutoReplyRules>>('autoReply', () => lines.getAutoReply(lineId)),
    missedCall: useRecord<Partial<MissedCallText>>('missedCallText', () => lines.getMissedCallText(lineId)),
    assistant: useRecord<AiAssistantConfig>('aiAssistant', () => lines.getAiAssistant(lineId)),
  }
}
