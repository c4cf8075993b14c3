/*
 * Draws one conversation as a MessageRow: a title, a time and a second line made of icon, earlier
 * owner, mark and preview. The same facts are also joined into one spoken label, since MessageRow
 * hides the drawn content from screen readers. Anything added to the drawn line therefore has to
 * go into the label as well.
 */
import { memo } from 'react'

import { prefetchThread } from '#renderer/messages/thread/useThread.ts'
import { MessageGlobeIcon, MessageLockIcon } from '#ui/icons/icons.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { listTime, type MessageListItem } from './listItems.ts'
import { MessageRow } from './MessageRow.tsx'

const KIND_ICON = { text: null, secure: <MessageLockIcon size={14} />, website: <MessageGlobeIcon size={14} /> }
const SPOKEN_KIND = { text: null, secure: 'secure chat', website: 'website chat' }
const PREFIX = {
  draft: <em data-mark="draft">Draft: </em>,
  failed: <em>Not sent yet: </em>,
  rejected: <em>Not sent: </em>,
  scheduled: 'Scheduled: ',
  kivo: 'Kivo: ',
  you: 'You: ',
}
const SPOKEN_PREFIX = {
  draft: 'Draft: ',
  failed: 'Not sent yet: ',
  rejected: 'Not sent: ',
  scheduled: 'Scheduled: ',
  kivo: 'Kivo answered: ',
  you: 'You: ',
}

export interface ConversationRowProps {
  item: MessageListItem
  name: string
  /** Who had the number when the last text was sent, if somebody else has it now. */
  earlier: string | undefined
  /** Named only when the practice has several lines. */
  lineName: string | undefined
  today: number
  current: boolean
  onSelect: (item: MessageListItem) => void
}

/**
 * The memo holds while item, name and onSelect stay the same. An unchanged text without a draft
 * keeps its item object, and onSelect takes the item as an argument so that the parent needs no
 * new function per row.
 */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { item, name, earlier, lineName, today, current, onSelect } = props
  const { kind, mark, preview } = item
  const unread = item.unread > 0
  // With earlier "Theo", a marked text begins "To Theo: " and the client's own words begin "Theo:
  // ".
  const whose = earlier && (mark ? `To ${earlier}: ` : `${earlier}: `)
  // Missing parts are false, null or undefined and get filtered out, so no stray commas are
  // spoken.
  const who = [name, kind === 'website' ? 'Website' : lineName, unread && 'unread', SPOKEN_KIND[kind]]
  return (
    <MessageRow
      label={`${who.filter(Boolean).join(', ')}. ${whose ?? ''}${mark ? SPOKEN_PREFIX[mark] : ''}${preview}`}
      title={name}
      dot={mark === 'kivo' && <StatusDot tone="ai" label="Kivo sent the last text" />}
      time={listTime(item.at, today)}
      unread={unread}
      current={current}
      onClick={() => onSelect(item)}
      onFocus={() => kind === 'text' && prefetchThread(item.id)}
    >
      {KIND_ICON[kind]}
      {whose}
      {mark && PREFIX[mark]}
      <bdi>{preview}</bdi>
    </MessageRow>
  )
})
