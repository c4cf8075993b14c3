import { useCallback, useEffect, useEffectEvent, useState } from 'react'

import { tellPages, usePageEvent } from '#renderer/data/pageEvents.ts'
import type { PageAddress, ShellProps } from '#renderer/frame/shell/feature.ts'
import type { LineRecord } from '#shared/lines.ts'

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
export function textTo(conversations: Conversations, phone: string, lines: readonly LineRecord[]): MessagesSelection {
  const found = conversationWith(conversations, phone, lines)
  return found ? { kind: 'text', id: found.id } : { kind: 'new', phone }
}

/** The page's tab and selection, and what other screens ask to be opened. */
export function useMessagesSelection(address: PageAddress['MessagesPage'] & Pick<ShellProps, 'lines'>) {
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

  usePageEvent(GROUP_TEXT_EVENT, () => {
    const prefill = takeGroupText()
    if (prefill) select(newGroupText(prefill), 'group')
  })
  // A launch from another screen was announced before this page was there to hear it.
  useEffect(() => tellPages(GROUP_TEXT_EVENT, null), [])

  const [openedSecureChatId, setOpenedSecureChatId] = useState<string>()
  if (openedSecureChatId !== initialSecureChatId) {
    setOpenedSecureChatId(initialSecureChatId)
    if (initialSecureChatId) select({ kind: 'secure', id: initialSecureChatId }, 'secure')
  }
  const secureChatConsumed = useEffectEvent(address.onSecureChatConsumed)
  useEffect(() => {
    if (initialSecureChatId) secureChatConsumed()
  }, [initialSecureChatId])

  const openPhone = useEffectEvent((phone: string) => {
    let wanted = true
    // A notice may name a conversation that the list shown so far doesn't have.
    void reloadConversations().then((conversations) => {
      if (!wanted) return
      selectUnlessMoved(textTo(conversations, phone, address.lines))
      address.onPhoneConsumed()
    })
    return () => {
      wanted = false
    }
  })
  useEffect(() => (initialPhone ? openPhone(initialPhone) : undefined), [initialPhone])

  return { tab, setTab, selection, select, selectUnlessMoved }
}

export type MessagesView = ReturnType<typeof useMessagesSelection>
