import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { ConversationCursor, ListedConversation } from '#shared/messages/messages.ts'

const KEY = ['messages', 'conversations'] as const
/** An open thread reads its new texts at the same time. It comes first, because somebody is looking at it. */
const AFTER_THREAD_MS = 30

/** By id. A conversation that didn't change keeps its identity, and so does the map when none did. */
export type Conversations = ReadonlyMap<string, ListedConversation>

export const NO_CONVERSATIONS: Conversations = new Map()

/** Where each list left off. The lists live in the request cache alone, so a lock or a sign-out drops both. */
const cursors = new WeakMap<Conversations, ConversationCursor>()

queryClient.setQueryDefaults(KEY, { gcTime: Infinity })
/** Undefined until they have been read. */
export const knownConversations = () => queryClient.getQueryData<Conversations>(KEY)
const cached = () => knownConversations() ?? NO_CONVERSATIONS

async function readChanges(): Promise<Conversations> {
  if (knownConversations()) await new Promise((later) => setTimeout(later, AFTER_THREAD_MS))
  const before = cached()
  let cursor = cursors.get(before) ?? null
  let after: Map<string, ListedConversation> | undefined
  for (let more = true; more;) {
    const changes = await window.kivo.conversations.changes(cursor)
    if (changes.reset) after = new Map()
    for (const conversation of changes.changed) (after ??= new Map(before)).set(conversation.id, conversation)
    for (const id of changes.removed) (after ??= new Map(before)).delete(id)
    cursor = changes.cursor
    more = changes.more
    if (after) cursors.set(after, cursor)
  }
  return after ?? before
}

/** The practice's text conversations with their newest texts. A reload fetches only those that changed. */
export const useConversations = () => useLoad({ key: KEY, load: readChanges, live: { signals: ['sms'] } })

/** Brings the shared list up to date without a component that shows it. */
export const fetchConversations = (): Promise<Conversations> =>
  queryClient.fetchQuery({ queryKey: KEY, queryFn: readChanges, retry: false })

/** Resolves with the newest list that could be read. */
export async function reloadConversations(): Promise<Conversations> {
  await reloadQueries(KEY)
  return cached()
}

/**
 * A client may have texted several lines: the exact number comes first, then an unread thread, then the newest. Nobody
 * can write on a line that the practice no longer has, so its thread is left out.
 */
export function conversationWith(
  conversations: Conversations,
  phone: string,
  lines: readonly LineRecord[],
): ListedConversation | undefined {
  const isExact = (one: ListedConversation) => one.contact_phone === phone || one.contact_phone_norm === phone
  return [...conversations.values()]
    .filter((one) => isExact(one) || samePhone(one.contact_phone, phone))
    .filter(({ line_id }) => lines.some(({ id }) => id === line_id))
    .toSorted(
      (one, other) =>
        Number(isExact(other)) - Number(isExact(one)) ||
        Math.sign(other.unread_count) - Math.sign(one.unread_count) ||
        (other.last_message_at ?? 0) - (one.last_message_at ?? 0),
    )[0]
}
