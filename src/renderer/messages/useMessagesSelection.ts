import { useCallback, useEffect, useEffectEvent, useState } from 'react'

import { usePageEvent } from '#renderer/data/pageEvents.ts'
import type { PageAddress } from '#renderer/frame/shell/feature.ts'

import { GROUP_TEXT_EVENT, takeGroupText, type GroupTextPrefill } from './group/openGroupText.ts'
import type { MessagesTab } from './list/listItems.ts'
import { conversationWith, reloadConversations, type Conversations } from './useConversations.ts'

/** What the conversation pane shows. */
export type MessagesSelection =
  | { kind: 'text' | 'secure' | 'website' | 'group'; id: string }
  | { kind: 'new'; phone: string | null }
  /** Each launch has its own `instance`, and so a fresh composer. */
  | { kind: 'group-new'; prefill: GroupTextPrefill | null; instance: string }

export const newGroupText = (prefill: GroupTextPrefill | null = null): MessagesSelection => ({
  kind: 'group-new',
  prefill,
  instance: crypto.randomUUID(),
})

/** The conversation with that number, or else a new text to it. */
export function textTo(conversations: Conversations, phone: string): MessagesSelection {
  const found = conversationWith(conversations, phone)
  return found ? { kind: 'text', id: found.id } : { kind: 'new', phone }
}

/** The page's tab and selection, and what other screens ask to be opened. */
export function useMessagesSelection(address: PageAddress['MessagesPage']) {
  const { initialPhone, initialSecureChatId } = address
  const [{ tab, selection }, setView] = useState({
    tab: 'all' as MessagesTab,
    selection: null as MessagesSelection | null,
  })
  const setTab = useCallback((next: MessagesTab) => setView((view) => ({ ...view, tab: next })), [])
  const select = useCallback(
    (next: MessagesSelection | null, nextTab?: MessagesTab) =>
      setView((view) => ({ tab: nextTab ?? view.tab, selection: next })),
    [],
  )

  /**
   * For what a pane reports after a wait. If the person has opened something else meanwhile, it stays open: they may
   * be writing there already.
   */
  const selectUnlessMoved = (next: MessagesSelection | null, nextTab?: MessagesTab) =>
    setView((view) => (view.selection === selection ? { tab: nextTab ?? view.tab, selection: next } : view))

  function launchGroupText() {
    const prefill = takeGroupText()
    if (prefill) select(newGroupText(prefill), 'group')
  }
  usePageEvent(GROUP_TEXT_EVENT, launchGroupText)
  const takeWaitingLaunch = useEffectEvent(launchGroupText)
  useEffect(() => takeWaitingLaunch(), [])

  const openSecureChat = useEffectEvent((id: string) => {
    select({ kind: 'secure', id }, 'secure')
    address.onSecureChatConsumed()
  })
  useEffect(() => {
    if (initialSecureChatId) openSecureChat(initialSecureChatId)
  }, [initialSecureChatId])

  const openPhone = useEffectEvent(async (phone: string, isWanted: () => boolean) => {
    // A notice may name a conversation that the list shown so far doesn't have.
    const conversations = await reloadConversations()
    if (!isWanted()) return
    selectUnlessMoved(textTo(conversations, phone))
    address.onPhoneConsumed()
  })
  useEffect(() => {
    let wanted = true
    if (initialPhone) void openPhone(initialPhone, () => wanted)
    return () => {
      wanted = false
    }
  }, [initialPhone])

  return { tab, setTab, selection, select, selectUnlessMoved }
}

export type MessagesView = ReturnType<typeof useMessagesSelection>
