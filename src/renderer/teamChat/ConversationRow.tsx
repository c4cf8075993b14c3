import './conversationList.css'
import type { TeamChatThreadSummary } from '#shared/teamChat.ts'
import { plural } from '#shared/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { cx } from '#ui/cx.ts'
import { HashIcon, LockIcon, PencilIcon, PhoneLineIcon } from '#ui/icons/icons.ts'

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
  const { name, unread, mentions } = thread
  const showsDraft = hasDraft && !chosen
  const label = [
    name,
    thread.private && 'private',
    showsDraft && 'draft',
    unread > 0 && `${unread} unread`,
    mentions > 0 && plural(mentions, 'mention'),
  ]
  return (
    <button
      type="button"
      className={cx(
        'kivo-conversation-list__row',
        chosen && 'kivo-conversation-list__row--chosen',
        unread > 0 && 'kivo-conversation-list__row--unread',
      )}
      aria-current={chosen || undefined}
      onFocus={() => prefetchTeamThread(thread.thread)}
      onClick={() => onChoose(thread.thread)}
    >
      <span className="kivo-spoken">{label.filter(Boolean).join(', ')}</span>
      <span className="kivo-conversation-list__icon" aria-hidden>
        <ThreadIcon thread={thread} />
      </span>
      <span className="kivo-conversation-list__name" aria-hidden>
        {name}
      </span>
      {showsDraft && (
        <span title="Draft" className="kivo-conversation-list__draft" aria-hidden>
          <PencilIcon size={13} />
        </span>
      )}
      {(mentions > 0 || unread > 0) && (
        <span className="kivo-conversation-list__count" aria-hidden>
          {mentions > 0 ? `@${mentions}` : unread}
        </span>
      )}
    </button>
  )
}
