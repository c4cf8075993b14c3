import './messagesPage.css'
import { useCallback, useMemo, useState } from 'react'

import { loadDrafts } from '#renderer/data/drafts.ts'
import { useContactNames } from '#renderer/data/useContactNames.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'

import { ConversationPane } from './ConversationPane.tsx'
import { buildListItems, itemKey, type MessageListItem } from './list/listItems.ts'
import { MessagesSpineList } from './list/MessagesSpineList.tsx'
import { NO_CONVERSATIONS, useConversations } from './useConversations.ts'
import { useMessagesSelection } from './useMessagesSelection.ts'

export function MessagesPage(props: PageProps<'MessagesPage'>) {
  const { lines, onOpenContact } = props
  // First, so that the list is being read by the time that the address asks for a conversation.
  const texts = useConversations()
  const view = useMessagesSelection(props)
  const { selection, select } = view
  const [chosenLineId, setLineId] = useState<string | null>(null)
  const lineId = lines.length > 1 && lines.some(({ id }) => id === chosenLineId) ? chosenLineId : null

  const conversations = texts.data ?? NO_CONVERSATIONS
  const { tab } = view
  const names = useContactNames(useMemo(() => [...conversations.values()].map((c) => c.contact_phone), [conversations]))

  // A draft shows in its row once the person has moved on. Typing doesn't render this page.
  const openId = selection?.kind === 'text' ? selection.id : ''
  const draftsAsJson = JSON.stringify({ ...loadDrafts('conversation'), [openId]: undefined })
  const allItems = useMemo(
    () =>
      buildListItems({
        lineId,
        conversations: conversations.values(),
        drafts: JSON.parse(draftsAsJson),
        secure: [],
        website: [],
        webDetails: {},
      }),
    [lineId, conversations, draftsAsJson],
  )

  const selectItem = useCallback(({ kind, id }: MessageListItem) => select({ kind, id }), [select])

  return (
    <div className="kivo-messages-page">
      <MessagesSpineList
        allItems={allItems}
        load={texts}
        tab={tab}
        onTab={view.setTab}
        lines={lines}
        lineId={lineId}
        onLine={setLineId}
        names={names}
        selectedKey={selection && 'id' in selection ? itemKey(selection.kind, selection.id) : null}
        onSelect={selectItem}
        onNew={() => select({ kind: 'new', phone: null })}
        onGroup={undefined}
        groupList={null}
      />
      <ConversationPane
        view={{ ...view, tab }}
        sources={{ conversations, names }}
        lines={lines}
        isEmpty={allItems.length === 0 && lineId === null}
        onOpenContact={onOpenContact}
      />
    </div>
  )
}
