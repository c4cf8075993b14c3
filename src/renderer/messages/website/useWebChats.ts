import { useMemo } from 'react'

import { useSeen } from '#renderer/data/kept/useSeen.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { WebChatContact, WebChatSession } from '#shared/messages/webChat.ts'
import { useCovered } from '#ui/theme/covered.ts'

import { detailsBySession } from './webChatWords.ts'

/** A call with a visitor settles what they left, unless several clients in Contacts share the phone. */
const READS = { live: { signals: ['website-chat', 'calls', 'people'] }, ofFeeds: false } as const
const NONE: WebChatSession[] = []
const CONTACTS_KEY = ['messages', 'webContacts'] as const

export const useWebSessions = () =>
  useLoad({ key: ['messages', 'webChats'], load: () => window.kivo.chatbot.getSessions(), ...READS })

/** What visitors left so that the practice can reach them. */
export const useWebContacts = () =>
  useLoad({ key: CONTACTS_KEY, load: () => window.kivo.chatbot.getContacts(), ...READS })

/** To have read what a visitor left isn't an answer: the chat takes none. */
export function useWaitingVisitors() {
  const { data, loading } = useWebContacts()
  const visitors = useMemo(() => (data ?? []).filter(({ is_open }) => is_open), [data])
  return { visitors, loading }
}

export async function markVisitorDone(id: string, done: boolean): Promise<void> {
  await window.kivo.chatbot.markContactDone(id, done)
  await reloadQueries(CONTACTS_KEY)
}

export const useWebChatMessages = (sessionId: string) =>
  useLoad({
    key: ['messages', 'webChat', sessionId],
    load: () => window.kivo.chatbot.getSessionMessages(sessionId),
    ...READS,
  })

/** Marks what visitors left as seen once somebody has it before them. */
export function useContactsSeen(
  opened: string,
  shown: readonly Pick<WebChatContact, 'id' | 'is_new'>[] | undefined,
): void {
  const ids = shown?.flatMap(({ id, is_new }) => (is_new ? id : [])) ?? []
  const covered = useCovered()
  useSeen(opened, covered || !shown ? undefined : ids.join() || null, async () => {
    await window.kivo.chatbot.markContactsSeen(ids)
    void reloadQueries(CONTACTS_KEY)
  })
}

/** The website chats, and by session id the details that their visitors left. */
export function useWebChats() {
  const chats = useWebSessions()
  const contacts = useWebContacts()
  const sessions = chats.data ?? NONE
  const details = useMemo(() => detailsBySession(sessions, contacts.data ?? []), [sessions, contacts.data])
  return {
    sessions,
    details,
    loading: chats.loading,
    failed: chats.failed,
    stale: chats.stale || contacts.stale || contacts.failed,
    reload: async () => void (await Promise.all([chats.reload(), contacts.reload()])),
  }
}
