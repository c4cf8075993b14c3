/*
 * Gives the search its conversations, newest first, each with a phone, a line and a name if one is
 * found. The line stays empty when there is only one, as it would tell nothing apart.
 */
import type { SearchData, ShellProps } from '#renderer/frame/shell/feature.ts'
import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'

import { lineName } from './texting/lineName.ts'
import { fetchConversations } from './useConversations.ts'

export async function searchedConversations({
  lines,
  knownLines,
}: ShellProps): Promise<Pick<SearchData, 'conversations'>> {
  // A conversation without a last message counts as time 0 and sorts last.
  const rows = [...(await fetchConversations()).values()].toSorted(
    (one, other) => (other.last_message_at ?? 0) - (one.last_message_at ?? 0),
  )
  // One number may have conversations on several lines, so it is looked up once.
  const phones = [...new Set(rows.map((row) => row.contact_phone))]
  // Without names, the conversations are still found by their numbers.
  const names = await window.kivo.contacts.batchLookupNames(phones).catch((): Record<string, ClientName> => ({}))
  const lineNames = new Map(knownLines.map((line) => [line.id, lineName(line)]))
  return {
    conversations: rows.map(({ id, contact_phone: phone, line_id }) => ({
      id,
      phone,
      line: lines.length > 1 ? (lineNames.get(line_id) ?? '') : '',
      name: eitherName(names[phone]) || null,
    })),
  }
}
