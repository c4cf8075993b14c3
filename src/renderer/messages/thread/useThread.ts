import { useRef, useState } from 'react'

import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { useSeen } from '#renderer/data/kept/useSeen.ts'
import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { reloadConversations } from '#renderer/messages/useConversations.ts'
import type { ConversationRecord, DecryptedMessage } from '#shared/messages/messages.ts'
import { useCovered } from '#ui/theme/covered.ts'

import { prepareWall } from './prepareWall.ts'

const NEWEST = 200

const threadKey = (conversationId: string) => ['messages', 'thread', conversationId] as const

export const shownTexts = (conversationId: string): DecryptedMessage[] =>
  queryClient.getQueryData<DecryptedMessage[]>(threadKey(conversationId)) ?? []

const readThread = (id: string, limit = NEWEST) => window.kivo.messages.listDecrypted(id, { limit, withoutFiles: true })

/** For a row that has just got the focus: its texts are there by the time the click ends. */
export function prefetchThread(id: string): void {
  prepareWall()
  void queryClient.prefetchQuery({ queryKey: threadKey(id), queryFn: () => readThread(id), retry: false })
}

/** After a change made from here: the thread and its row in the list. */
export async function reloadThread(conversationId: string): Promise<void> {
  await Promise.all([reloadQueries(threadKey(conversationId)), reloadConversations()])
}

/** A conversation's newest texts, without their files, and older ones on request. What the person has in front of them is marked as seen. */
export function useThread({ id, line_id }: ConversationRecord) {
  const limit = useRef(NEWEST)
  const [most, setMost] = useState(NEWEST)
  const thread = useLoad({
    key: threadKey(id),
    load: () => readThread(id, limit.current),
    live: { signals: (event) => event.type === 'sms' && (event.lineId ?? line_id) === line_id },
  })
  const covered = useCovered()
  const shown = covered || thread.stale ? undefined : thread.data
  const newest = shown?.findLast(({ direction }) => direction === 'inbound')
  const onAtEnd = useSeen(id, shown && (newest?.id ?? null), async () => newest && markSeen(newest))

  useLiveRefresh(() => window.kivo.messages.retryFailed({ unasked: true }).catch(() => {}), { pollMs: false })
  async function showOlder(): Promise<void> {
    limit.current *= 2
    await thread.reload()
    setMost(limit.current)
  }
  return { ...thread, onAtEnd, showOlder: (thread.data?.length ?? 0) >= most ? showOlder : null }
}

async function markSeen(newest: DecryptedMessage): Promise<void> {
  if ((await window.kivo.conversations.markRead(newest.conversation_id, newest.created_at)) === 0) return
  markNeedYouStale()
  void reloadConversations()
}
