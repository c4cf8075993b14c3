import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

import { tellPages, usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import type { PageAddress, ShellProps } from '#renderer/frame/shell/feature.ts'
import { lineToTextFrom, type LineRecord } from '#shared/lines/lines.ts'
import { conversationId } from '#shared/messages/messages.ts'

import { GROUP_TEXT_EVENT, takeGroupText, type GroupTextPrefill } from './group/openGroupText.ts'
import type { MessagesTab } from './list/listItems.ts'
import { messagesAddress, type MessagesAddress } from './messagesAddress.ts'
import { conversationWith, knownConversations, reloadConversations, type Conversations } from './useConversations.ts'

/** What the conversation pane shows. */
export type MessagesSelection =
  | { kind: 'text' | 'secure' | 'website' | 'group'; id: string }
  | { kind: 'new'; phone: string | null; lineId?: string }
  /** Something was asked for that has to be looked up first. */
  | { kind: 'opening' }
  /** Each launch has its own `instance`, and so a fresh composer. */
  | { kind: 'group-new'; prefill: GroupTextPrefill | null; instance: string }

export const newGroupText = (prefill: GroupTextPrefill | null = null): MessagesSelection => ({
  kind: 'group-new',
  prefill,
  instance: crypto.randomUUID(),
})

/**
 * The conversation with that number, or else a new text to it: on the line that was asked for, if that can text. Where only
 * colleagues would get the answers, one on any of the person's own lines goes on.
 */
export function textTo(
  conversations: Conversations,
  phone: string,
  lines: readonly LineRecord[],
  lineId?: string,
): MessagesSelection {
  const asked = lines.some(({ id, sms_enabled }) => id === lineId && sms_enabled)
  const line = asked && lineToTextFrom(lines, lineId)
  if (line && line.id === lineId) {
    const id = conversationId(line.id, phone)
    return conversations.has(id) ? { kind: 'text', id } : { kind: 'new', phone, lineId: line.id }
  }
  const answered = line ? lines.filter(({ mine, sms_enabled }) => mine !== false && sms_enabled) : lines
  const found = conversationWith(conversations, phone, answered)
  if (found) return { kind: 'text', id: found.id }
  return { kind: 'new', phone, ...(line && { lineId: line.id }) }
}

/** Null when the wanted conversation isn't among them. */
function selectionFor(
  conversations: Conversations,
  { initialConversationId: id, initialPhone: phone, initialLineId }: MessagesAddress,
  lines: readonly LineRecord[],
): MessagesSelection | null {
  if (id) return conversations.has(id) ? { kind: 'text', id } : null
  return phone ? textTo(conversations, phone, lines, initialLineId) : null
}

/** The page's tab and selection, and what other screens ask to be opened. */
export function useMessagesSelection({
  path,
  onPathConsumed,
  lines,
}: PageAddress['MessagesPage'] & Pick<ShellProps, 'lines'>) {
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

  /** Until it is known what to show, the pane is empty: what is typed must not reach whoever was open before. */
  function open(wanted: MessagesAddress, listIsLive: boolean): void {
    const { initialConversationId, initialSecureChatId, initialGroupTextId } = wanted
    if (initialSecureChatId) return select({ kind: 'secure', id: initialSecureChatId }, 'secure')
    if (initialGroupTextId) return select({ kind: 'group', id: initialGroupTextId }, 'group')
    const known = listIsLive || initialConversationId ? knownConversations() : undefined
    const found = known && selectionFor(known, wanted, lines)
    if (found) return select(found)
    const opening: MessagesSelection = { kind: 'opening' }
    select(opening)
    // A notice may name a conversation that the list shown so far doesn't have.
    void reloadConversations().then((conversations) => {
      const next = selectionFor(conversations, wanted, lines)
      setView((view) => (view.selection === opening ? { ...view, selection: next } : view))
    })
  }

  // The address changes a little later than something was asked for, and someone may be typing already.
  const opened = useRef<string>(undefined)
  usePageEvent('kivo:messages-asked', (path) => {
    opened.current = path
    flushSync(() => open(messagesAddress(path), true))
  })
  const openPath = useEffectEvent(() => {
    const wanted = messagesAddress(path)
    if (Object.keys(wanted).length === 0) return
    if (opened.current !== path) open(wanted, false)
    opened.current = undefined
    onPathConsumed()
  })
  useEffect(() => openPath(), [path])

  return { tab, setTab, selection, select, selectUnlessMoved }
}

export type MessagesView = ReturnType<typeof useMessagesSelection>
