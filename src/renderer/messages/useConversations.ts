import { createStore } from '#renderer/data/createStore.ts'
import { reloadQueries } from '#renderer/data/queryClient.ts'
import { sameSession } from '#renderer/data/resets.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { ConversationCursor, ListedConversation } from '#shared/messages.ts'
import { samePhone } from '#shared/phone.ts'

const KEY = ['messages', 'conversations'] as const

/** By id. A conversation that didn't change keeps its identity, and so does the map when none did. */
export type Conversations = ReadonlyMap<string, ListedConversation>

export const NO_CONVERSATIONS: Conversations = new Map()

const held = createStore({ cursor: null as ConversationCursor | null, byId: NO_CONVERSATIONS })

async function readChanges(): Promise<Conversations> {
  const isCurrent = sameSession()
  let { cursor, byId } = held.get()
  let next: Map<string, ListedConversation> | undefined
  for (let more = true; more; ) {
    const changes = await window.kivo.conversations.changes(cursor)
    if (changes.reset) next = new Map()
    for (const conversation of changes.changed) (next ??= new Map(byId)).set(conversation.id, conversation)
    for (const id of changes.removed) (next ??= new Map(byId)).delete(id)
    cursor = changes.cursor
    more = changes.more
  }
  byId = next ?? byId
  if (isCurrent()) held.set({ cursor, byId })
  return byId
}

/** The practice's text conversations with their newest texts. A reload fetches only those that changed. */
export const useConversations = () => useLoad({ key: KEY, load: readChanges, live: { signals: ['sms'] } })

/** Resolves with the newest list that could be read. */
export async function reloadConversations(): Promise<Conversations> {
  await reloadQueries(KEY)
  return held.get().byId
}

/** A client may have texted several lines: the exact number comes first, then an unread thread, then the newest. */
export function conversationWith(conversations: Conversations, phone: string): ListedConversation | undefined {
  const isExact = (one: ListedConversation) => one.contact_phone === phone || one.contact_phone_norm === phone
  return [...conversations.values()]
    .filter((one) => isExact(one) || samePhone(one.contact_phone, phone))
    .toSorted(
      (one, other) =>
        Number(isExact(other)) - Number(isExact(one)) ||
        Math.sign(other.unread_count) - Math.sign(one.unread_count) ||
        (other.last_message_at ?? 0) - (one.last_message_at ?? 0),
    )[0]
}
