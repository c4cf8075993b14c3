/*
 * Merges phone conversations, secure chats and website chats into one list and gives its unread
 * count to the navigation as `messages`.
 */
import { useMemo } from 'react'

import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'

import { listItems, unreadCount } from './list/listItems.ts'
import { useSecureChats } from './secure/useSecureChats.ts'
import { NO_CONVERSATIONS, useConversations } from './useConversations.ts'
import { useWebChats } from './website/useWebChats.ts'

/** As many as the page itself counts. */
export function useNavSigns({ admin, knownLines }: ShellProps): NavSigns {
  // One shared empty value until there is data: a new one on each render would make the memo below
  // run each time.
  const conversations = useConversations().data ?? NO_CONVERSATIONS
  const secure = useSecureChats(knownLines).sessions
  const { sessions: website, details: webDetails } = useWebChats()
  const messages = useMemo(() => {
    // `values()` can be walked only once, so it is called inside the memo, anew for each count.
    const all = { lineId: null, conversations: conversations.values(), drafts: {}, secure, website, webDetails }
    return unreadCount(listItems(all), linesOfOthers(knownLines, admin))
  }, [admin, knownLines, conversations, secure, website, webDetails])
  return { counts: { messages } }
}
