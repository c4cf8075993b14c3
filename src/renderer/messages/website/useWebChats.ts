import { useMemo } from 'react'

import { useLoad } from '#renderer/data/useLoad.ts'
import type { WebChatSession } from '#shared/webChat.ts'

import { detailsBySession } from './webChatWords.ts'

const LIVE = { signals: ['website-chat'] } as const
const NONE: WebChatSession[] = []

export const useWebSessions = () =>
  useLoad({ key: ['messages', 'webChats'], load: () => window.kivo.chatbot.getSessions(), live: LIVE })

/** What visitors left so that the practice can reach them. */
export const useWebContacts = () =>
  useLoad({ key: ['messages', 'webContacts'], load: () => window.kivo.chatbot.getContacts(), live: LIVE })

export const useWebChatMessages = (sessionId: string) =>
  useLoad({
    key: ['messages', 'webChat', sessionId],
    load: () => window.kivo.chatbot.getSessionMessages(sessionId),
    live: LIVE,
  })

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
