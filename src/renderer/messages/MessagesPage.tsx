/*
 * Sets the message list beside the pane of the selected conversation and gathers the data for
 * both. Texts, secure chats and website chats are merged into one array of rows, while group texts
 * have a list of their own. List and pane share one selection: a click on a row changes it, and
 * the pane looks it up in the same sources that the rows were built from. The tab is corrected
 * once, near the top, and handed to both sides so that they agree.
 */
import './messagesPage.css'
import { useCallback, useDeferredValue, useMemo, useState } from 'react'

import { shutLinesText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { loadDrafts } from '#renderer/data/saving/drafts.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'

import { ConversationPane } from './ConversationPane.tsx'
import { useBulkAvailable, useGroupTexts } from './group/useGroupTexts.ts'
import { GroupTextList } from './list/GroupTextList.tsx'
import { buildListItems, itemKey, type MessageListItem } from './list/listItems.ts'
import { MessagesSpineList } from './list/MessagesSpineList.tsx'
import { useSecureChats } from './secure/useSecureChats.ts'
import { useSecureTitles } from './secure/useSecureTitles.ts'
import { useConversationNames } from './useConversationNames.ts'
import { NO_CONVERSATIONS, useConversations } from './useConversations.ts'
import { newGroupText, useMessagesSelection } from './useMessagesSelection.ts'
import { useWebChats } from './website/useWebChats.ts'

export function MessagesPage(props: PageProps<'MessagesPage'>) {
  const { admin, knownLines: lines, onOpenContact } = props
  // First, so that the list is being read by the time that the address asks for a conversation.
  const texts = useConversations()
  const view = useMessagesSelection(props)
  const { selection, select } = view
  const [chosenLineId, setLineId] = useState<string | null>(null)
  // A chosen line counts only while it is one of several known lines. If it goes away, or a single
  // line is left, this is null, as if none had been chosen.
  const lineId = lines.length > 1 && lines.some(({ id }) => id === chosenLineId) ? chosenLineId : null

  const others = useMemo(() => linesOfOthers(lines, admin), [lines, admin])
  const conversations = texts.data ?? NO_CONVERSATIONS
  const secure = useSecureChats(lines)
  const secureTitles = useSecureTitles(secure.sessions)
  const website = useWebChats()
  const bulkAvailable = useBulkAvailable()
  // Only a clear false moves the person off the group tab. While the answer is unknown, the tab
  // stays as it is.
  const tab = view.tab === 'group' && bulkAvailable === false ? 'all' : view.tab
  const groups = useGroupTexts(tab === 'group')
  // The page's frame is drawn first; with thousands of rows, drawing both at once would hold up a call.
  const listed = useDeferredValue(true, false)
  // The names wait along with the rows: the first render looks up none.
  const names = useConversationNames(listed ? conversations : NO_CONVERSATIONS)

  // A draft shows in its row once the person has moved on. Typing doesn't render this page.
  const openId = selection?.kind === 'text' ? selection.id : ''
  // `loadDrafts` is read on each render, and a string compares by value in the dependencies below,
  // so equal drafts don't rebuild the rows. `JSON.stringify` leaves out undefined fields, which
  // takes the open conversation's draft away.
  const draftsAsJson = JSON.stringify({ ...loadDrafts('conversation'), [openId]: undefined })
  const allItems = useMemo(
    () =>
      !listed
        ? []
        : buildListItems({
            lineId,
            conversations: conversations.values(),
            drafts: JSON.parse(draftsAsJson),
            secure: secure.sessions,
            secureTitles,
            website: website.sessions,
            webDetails: website.details,
          }),
    [listed, lineId, conversations, draftsAsJson, secure.sessions, secureTitles, website.sessions, website.details],
  )

  // An unread secure message must not go missing from "All" without a word.
  const all = { ...texts, stale: texts.stale || secure.stale, reload: () => reloadQueries(['messages']) }
  // The load state that each tab shows. The group tab borrows that of the texts, as its own list
  // gets `groups` directly.
  const loads = { all, texts, secure, website, group: texts }
  const shutLines = useShutLines()
  // Shut lines concern texts, so the tabs without texts say nothing of them. If `texts.shut` is
  // set, it takes precedence below.
  const ofLines = tab === 'all' || tab === 'texts' ? shutLinesText(shutLines.lines, lineId) : null

  // A selection with an id gets the same kind of key as a row, so the list can mark it. One
  // without an id, such as 'new', goes by its kind, and null stays null.
  const openedId = selection && ('id' in selection ? itemKey(selection.kind, selection.id) : selection.kind)
  // These handlers stay the same function as long as `select` does, so a render of the page alone
  // doesn't give the list new ones.
  const selectItem = useCallback(({ kind, id }: MessageListItem) => select({ kind, id }), [select])
  const newText = useCallback(() => select({ kind: 'new', phone: null }), [select])
  const newGroup = useCallback(() => select(newGroupText()), [select])
  // Offered only after a yes, so the button doesn't appear while the answer is unknown.
  const onGroup = bulkAvailable ? newGroup : undefined

  return (
    <ListDetailLayout
      listLabel="Messages"
      listWidth="clamp(332px, 35%, 380px)"
      openedId={openedId}
      onBack={() => select(null)}
      list={
        <MessagesSpineList
          allItems={allItems}
          linesOfOthers={others}
          load={{ filling: false, ...loads[tab], loading: !listed || loads[tab].loading, shut: texts.shut ?? ofLines }}
          tab={tab}
          onTab={view.setTab}
          lines={lines}
          lineId={lineId}
          onLine={setLineId}
          names={names}
          selectedKey={openedId}
          onSelect={selectItem}
          onNew={newText}
          onGroup={onGroup}
          groupList={
            <GroupTextList
              groups={groups}
              lineId={lineId}
              selectedId={selection?.kind === 'group' ? selection.id : null}
              onSelect={(id) => select({ kind: 'group', id })}
              onGroup={onGroup}
            />
          }
        />
      }
      detail={
        <ConversationPane
          view={{ ...view, tab }}
          sources={{ conversations, names, secure, secureTitles, website, groups, bulkAvailable }}
          lines={lines}
          isEmpty={listed && allItems.length === 0 && lineId === null}
          onOpenContact={onOpenContact}
        />
      }
    />
  )
}
