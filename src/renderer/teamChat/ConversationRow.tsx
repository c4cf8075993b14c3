/*
 * Draws one conversation in the list, with its icon, name, draft mark and count, inside the shared
 * ConversationItem. The marks are hidden from screen readers, and one spoken text says the same in
 * words. Focus on the row already fetches the messages, so they may be there by the time it is
 * chosen.
 */
import './conversationColumn.css'
import type { TeamChatThreadSummary } from '#shared/team/teamChat.ts'
import { plural } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { HashIcon, LockIcon, PencilIcon, PhoneLineIcon } from '#ui/icons/icons.ts'

import { ConversationItem } from './ConversationColumn.tsx'
import { prefetchTeamThread } from './useTeamThread.ts'

export function ThreadIcon({ thread: { kind, name, private: isPrivate } }: { thread: TeamChatThreadSummary }) {
  if (kind === 'dm') return <Avatar name={name} size={22} tone="soft" />
  if (kind === 'line') return <PhoneLineIcon size={16} />
  return isPrivate ? <LockIcon size={16} /> : <HashIcon size={16} />
}

interface ConversationRowProps {
  thread: TeamChatThreadSummary
  chosen: boolean
  hasDraft: boolean
  onChoose: (thread: string) => void
}

export function ConversationRow({ thread, chosen, hasDraft, onChoose }: ConversationRowProps) {
  const { kind, name, unread, mentions } = thread
  // In the chosen conversation the composer shows the draft itself.
  const showsDraft = hasDraft && !chosen
  // Parts that don't apply are falsy and get filtered out, so a private channel with 3 unread
  // messages reads "front-desk, private, 3 unread".
  const spoken = [
    name,
    thread.private && 'private',
    showsDraft && 'draft',
    unread > 0 && `${unread} unread`,
    mentions > 0 && plural(mentions, 'mention'),
  ]
  return (
    <ConversationItem
      icon={<ThreadIcon thread={thread} />}
      name={name}
      spoken={spoken.filter(Boolean).join(', ')}
      chosen={chosen}
      unread={unread > 0}
      onFocus={() => prefetchTeamThread(thread.thread)}
      onClick={() => onChoose(thread.thread)}
    >
      {showsDraft && (
        <span title="Draft" className="kivo-conversation-column__draft" aria-hidden>
          <PencilIcon size={13} />
        </span>
      )}
      {(mentions > 0 || unread > 0) && (
        // Only what is meant for this person counts in the sidebar.
        <span className="kivo-conversation-column__count" data-quiet={kind !== 'dm' && mentions === 0} aria-hidden>
          {mentions > 0 ? `@${mentions}` : unread}
        </span>
      )}
    </ConversationItem>
  )
}
