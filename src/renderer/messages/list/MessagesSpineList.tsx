/*
 * Draws the Messages column: line filter, new-text button, search field, tabs and the list below
 * them. The search text is held in MessagesSpineList, while tab, line and selection belong to the
 * parent and change through its callbacks. Conversations narrows allItems first by tab and then by
 * search, and draws what is left as a windowed list. The Group tab bypasses that path and shows
 * the ready-made groupList.
 */
import './messagesList.css'
import { Input, Select } from 'antd'
import { memo, useMemo, useState, type ReactNode } from 'react'

import { tellApart } from '#renderer/data/clients/tellApart.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { placeOf } from '#renderer/data/kept/keptPlaces.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { lineName } from '#renderer/messages/texting/lineName.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { MessageGlobeIcon, MessageIcon, MessageLockIcon, SearchIcon } from '#ui/icons/icons.ts'
import { WindowedList } from '#ui/list/WindowedList.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { shutCopy } from '#ui/states/stateCopy.ts'
import { useNow } from '#ui/useNow.ts'

import { ConversationRow } from './ConversationRow.tsx'
import {
  earlierOwner,
  itemsOfTab,
  searchItems,
  shownName,
  type MessageListItem,
  type MessagesTab,
} from './listItems.ts'
import { MESSAGE_ROW_HEIGHT } from './MessageRow.tsx'
import { MessagesTabs } from './MessagesTabs.tsx'
import { NewTextButton, type NewTextButtonProps } from './NewTextButton.tsx'

/**
 * Stands for a null lineId inside the Select; LineFilter translates between the two in both
 * directions.
 */
const ALL_LINES = ''

/**
 * onNew and onGroup come from NewTextButtonProps. Here onGroup also decides whether the Group tab
 * is offered.
 */
export interface MessagesSpineListProps extends NewTextButtonProps {
  /** Everything on the chosen line, whatever the tab. */
  allItems: MessageListItem[]
  /**
   * Ids of lines whose unread conversations are left out of the tab counts. Their rows are still
   * listed.
   */
  linesOfOthers: ReadonlySet<string>
  /** The read behind the tab. */
  load: Pick<Load<unknown>, 'loading' | 'failed' | 'shut' | 'stale' | 'filling' | 'reload'>
  tab: MessagesTab
  onTab: (tab: MessagesTab) => void
  lines: KnownLine[]
  /**
   * Null means every line.
   */
  lineId: string | null
  onLine: (lineId: string | null) => void
  /** Contact names by phone. */
  names: Record<string, string>
  /**
   * The key of an item, such as "t:c1", not its bare id: the prefix keeps a text and a session
   * with equal ids apart.
   */
  selectedKey: string | null
  onSelect: (item: MessageListItem) => void
  /** The body of the Group tab. */
  groupList: ReactNode
}

// The framework's controls take longer to draw than the rows, and each text that arrives draws the list again.
const LineFilter = memo(function LineFilter({
  lines,
  lineId,
  onLine,
}: Pick<MessagesSpineListProps, 'lines' | 'lineId' | 'onLine'>) {
  return (
    <Select
      className="kivo-messages-list__line"
      aria-label="Line"
      size="small"
      variant="borderless"
      popupMatchSelectWidth={false}
      options={[
        { value: ALL_LINES, label: 'All lines' },
        ...lines.map((line) => ({ value: line.id, label: lineName(line) })),
      ]}
      value={lineId ?? ALL_LINES}
      onChange={(id) => onLine(id || null)}
    />
  )
})

/**
 * onQuery has to keep its identity for the memo to help. It gets the state setter, which React
 * keeps stable, so the field draws again only when its label or text changes.
 */
const Search = memo(function Search(props: { label: string; query: string; onQuery: (query: string) => void }) {
  const { label, query, onQuery } = props
  return (
    <Input
      type="search"
      variant="filled"
      prefix={<SearchIcon size={15} />}
      aria-label={label}
      placeholder={label}
      value={query}
      onChange={(event) => onQuery(event.target.value)}
    />
  )
})

export function MessagesSpineList(props: MessagesSpineListProps) {
  const { allItems, load, tab, onTab, lines, lineId, onLine, onNew, onGroup } = props
  // Held above the tab switch, so the typed words survive a visit to the Group tab, where
  // Conversations is unmounted.
  const [query, setQuery] = useState('')
  const searchLabel = tab === 'secure' ? 'Search secure chats' : 'Search messages'
  // The empty list then offers the same action.
  const hidesNew = tab === 'all' && allItems.length === 0 && !load.loading && !load.failed && !load.shut

  return (
    <div className="kivo-messages-list">
      <div className="kivo-messages-list__head">
        <h1 className="kivo-messages-list__title">Messages</h1>
        {lines.length > 1 && <LineFilter lines={lines} lineId={lineId} onLine={onLine} />}
        {!hidesNew && <NewTextButton onNew={onNew} onGroup={onGroup} />}
      </div>
      {/* Without it, the tabs would move from under the pointer. */}
      <div className="kivo-messages-list__search" data-off={tab === 'group'}>
        <Search label={searchLabel} query={query} onQuery={setQuery} />
      </div>
      <MessagesTabs
        tab={tab}
        onTab={onTab}
        groupAvailable={!!onGroup || tab === 'group'}
        allItems={allItems}
        linesOfOthers={props.linesOfOthers}
      />
      {tab === 'group' ? (
        props.groupList
      ) : (
        <Conversations {...props} query={query} onClearSearch={() => setQuery('')} />
      )}
    </div>
  )
}

/**
 * Keeps two lists apart: items is the whole tab, found is what the search leaves of it. Loading
 * and error states depend on items, so a search without matches is never mistaken for a failed
 * read.
 */
function Conversations(props: MessagesSpineListProps & { query: string; onClearSearch: () => void }) {
  const { allItems, load, tab, lines, lineId, names, selectedKey, onSelect, query } = props
  const today = useNow('day').getTime()
  const owners = usePastOwners()
  // The All tab returns allItems itself and a blank query returns items itself, so without a
  // filter no array is copied. The memos rely on the parent keeping allItems and names identical
  // while nothing changes.
  const items = useMemo(() => itemsOfTab(allItems, tab), [allItems, tab])
  const found = useMemo(() => searchItems(items, query, names), [items, query, names])
  // Prepared once per set of names, then called for each row with the shown name and its phone.
  const named = useMemo(() => tellApart(names), [names])
  // Takes the first unread item, which is the newest because buildListItems sorts newest first. It
  // looks at the whole tab, not the search result, and is undefined when everything is read.
  const newestUnread = items.find(({ unread }) => unread > 0)?.at

  // A state fills the column only when the tab has no rows to show. The order counts: loading wins
  // over shut, and shut over failed. With rows present, this block is skipped and they stay
  // visible.
  if (items.length === 0) {
    if (load.loading) return <SkeletonList label="Loading messages" />
    if (load.shut) return <LoadError {...shutCopy('messages', load.shut)} what="messages" onRetry={load.reload} />
    if (load.failed) return <LoadError what="messages" onRetry={load.reload} />
  }
  // A failed read gets this far only when older rows are on screen, so it is passed on as stale
  // rather than replacing them with an error.
  const note = <StaleNote from={{ ...load, stale: load.stale || load.failed }} what="messages" />
  // Nothing found has two causes. An empty tab gets NoItems even if a query is typed, because
  // clearing the search would bring nothing back; otherwise the search ruled out every row.
  if (found.length === 0) {
    return (
      <>
        {note}
        {items.length === 0 ? (
          <NoItems tab={tab} onNew={props.onNew} />
        ) : (
          <EmptyState
            icon={<SearchIcon size={22} />}
            title="Nothing matches"
            text="Kivo looks through names, numbers and the newest message of each conversation."
            action={<SpineAction onClick={props.onClearSearch}>Clear search</SpineAction>}
          />
        )}
      </>
    )
  }
  // Tab, line and query make up the key, so a change to one of them mounts a new list. The kept
  // place is filed under tab and line alone and handed over only without a query, so searching
  // leaves it alone. A line name is worked out only when there are several lines to tell apart.
  return (
    <>
      {note}
      <WindowedList
        key={`${tab} ${lineId} ${query}`}
        label="Conversations, newest first"
        items={found}
        rowHeight={MESSAGE_ROW_HEIGHT}
        keptPlace={query ? undefined : () => placeOf(`messages ${tab} ${lineId}`, newestUnread)}
      >
        {(item) => (
          <ConversationRow
            item={item}
            name={named(shownName(item, names), item.phone)}
            earlier={earlierOwner(item, owners)}
            lineName={lines.length > 1 ? lineName(lines.find(({ id }) => id === item.lineId)) : undefined}
            today={today}
            current={item.key === selectedKey}
            onSelect={onSelect}
          />
        )}
      </WindowedList>
    </>
  )
}

/**
 * Chooses the words for a tab without items. Secure and website chats get no button, since onNew
 * starts a text.
 */
function NoItems({ tab, onNew }: Pick<MessagesSpineListProps, 'tab' | 'onNew'>) {
  if (tab === 'secure') {
    const text = 'Start one from a conversation when something is private.'
    return <EmptyState icon={<MessageLockIcon size={22} />} title="No secure chats" text={text} />
  }
  if (tab === 'website') {
    const text = 'Chats from your website show up here.'
    return <EmptyState icon={<MessageGlobeIcon size={22} />} title="No website chats" text={text} />
  }
  // Serves both All and Texts. The Group tab never gets here, because its parent shows groupList
  // instead.
  return (
    <EmptyState
      icon={<MessageIcon size={22} />}
      title="No texts yet"
      text="Texts to and from your lines show up here."
      action={<SpineAction onClick={onNew}>New text</SpineAction>}
    />
  )
}
