import { createStore } from '#renderer/data/kept/createStore.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import type { AudienceKind, BulkTextAudience, GroupMoment } from '#shared/messages/bulkTexts.ts'

export const GROUP_TEXT_EVENT = 'kivo:group-text'

/** How another screen wants the composer to open. */
export interface GroupTextPrefill {
  lineId?: string
  moment?: GroupMoment
  /** Null when the caller found nobody. */
  audience?: BulkTextAudience | null
  row?: AudienceKind
  body?: string
  /** Shown in place of the row's hint. */
  audienceLabel?: string
  people?: { name: string; detail?: string }[]
}

const waiting = createStore<GroupTextPrefill | null>(null)

export function openGroupText(prefill: GroupTextPrefill): void {
  waiting.set(prefill)
  tellPages(GROUP_TEXT_EVENT, null)
  tellPages('kivo-navigate', '/messages')
}

/** Each prefill opens one composer only. */
export function takeGroupText(): GroupTextPrefill | null {
  const prefill = waiting.get()
  waiting.reset()
  return prefill
}
