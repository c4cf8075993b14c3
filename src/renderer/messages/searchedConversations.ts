import type { SearchData } from '#renderer/frame/shell/feature.ts'

import { fetchConversations } from './useConversations.ts'

export async function searchedConversations(): Promise<Pick<SearchData, 'conversations'>> {
  const rows = [...(await fetchConversations()).values()].toSorted(
    (one, other) => (other.last_message_at ?? 0) - (one.last_message_at ?? 0),
  )
  const phones = [...new Set(rows.map((row) => row.contact_phone))]
  // Without names, the conversations are still found by their numbers.
  const names = await window.kivo.contacts.batchLookupNames(phones).catch((): Record<string, string> => ({}))
  return {
    conversations: rows.map(({ contact_phone: phone, line_id }) => ({
      phone,
      lineId: line_id,
      name: names[phone] ?? null,
    })),
  }
}
