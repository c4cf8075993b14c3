/*
 * Draws the head of the open conversation, with its name, a subtitle and a few faces. Lines and
 * channels also get a popover that lists their people, opened from the faces or from the count in
 * the subtitle through one shared `open` state. A direct conversation shows the other person's
 * role instead and has nothing to open.
 */
import './conversationHeader.css'
import { Popover } from 'antd'
import { useEffect, useRef, useState } from 'react'

import { staffLabel } from '#shared/team/roles.ts'
import type { TeamChatPerson, TeamChatThreadSummary } from '#shared/team/teamChat.ts'
import { peopleCount } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { ChatHeader } from '#ui/chat/ChatPane.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { ThreadIcon } from './ConversationRow.tsx'

/**
 * Limits the faces in the header only; the popover lists everybody in `people`.
 */
const MOST_FACES = 4

interface ConversationHeaderProps {
  thread: TeamChatThreadSummary
  /** The practice, as it is named in a sentence. */
  place: string
  me: string | null
  /** Empty while the members aren't known. */
  people: readonly TeamChatPerson[]
  /**
   * Shown instead of the length of `people`, which would be 0 while the members aren't known. A
   * count of 0 is left out.
   */
  memberCount: number
  onMessage: (userId: string) => void
}

function subtitleOf({ thread, place, people, me }: ConversationHeaderProps): string {
  if (thread.kind === 'line') return 'Everyone on this line'
  if (thread.kind === 'channel') return thread.private ? 'Private' : `Everyone at ${place}`
  // Only direct conversations get this far. The first person other than `me` is the peer; without
  // one, or without a role, the general words stand. While `me` is null nobody is passed over, so
  // the first person counts.
  const peer = people.find(({ id }) => id !== me)
  return peer?.role ? staffLabel(peer.role) : 'Direct message'
}

/**
 * Has no words for a direct conversation, because the popover is offered for groups alone.
 */
function whoSees({ thread: { kind, name, private: isPrivate }, place }: ConversationHeaderProps): string {
  if (kind === 'line') return 'Everyone on this line.'
  return isPrivate
    ? `Only these people see #${name}.`
    : `Everyone at ${place} sees this channel, including anyone who joins later.`
}

function People({ onClose, ...props }: ConversationHeaderProps & { onClose: () => void }) {
  const { thread, me, people, onMessage } = props
  useFocusBack()
  const dialog = useRef<HTMLDivElement>(null)
  // The popover destroys its content when hidden, so each opening mounts this anew and moves the
  // focus again. The dialog's Escape handler hears the key only while the focus is inside it.
  useEffect(() => dialog.current?.focus(), [])
  return (
    <div
      ref={dialog}
      role="dialog"
      tabIndex={-1}
      aria-label={`People in ${thread.name}`}
      className="kivo-conversation-header__people"
      onKeyDown={({ key }) => {
        if (key === 'Escape') onClose()
      }}
    >
      <h3>People in {thread.kind === 'channel' ? `#${thread.name}` : thread.name}</h3>
      <p>{whoSees(props)}</p>
      <ul>
        {people.map(({ id, name, role }) => (
          <li key={id}>
            <Avatar name={name} size={28} tone="soft" />
            <span className="kivo-conversation-header__person">
              {name}
              {id === me && ' (you)'}
              <span className="kivo-text-caption kivo-conversation-header__role">{staffLabel(role)}</span>
            </span>
            {id !== me && (
              <LinkButton
                label={`Message ${name}`}
                onClick={() => {
                  // Closes first, so that the list doesn't stay open over whatever `onMessage`
                  // brings up.
                  onClose()
                  onMessage(id)
                }}
              >
                Message
              </LinkButton>
            )}
          </li>
        ))}
      </ul>
    </div>
  )
}

export function ConversationHeader(props: ConversationHeaderProps) {
  const { thread, me, people, memberCount } = props
  // Kept here and not left to the Popover, because the count in the subtitle lies outside it and
  // opens it too.
  const [open, setOpen] = useState(false)
  // Lines and channels. It decides on the icon, the count and the popover together.
  const isGroup = thread.kind !== 'dm'
  // One's own face is left out of a direct conversation but may take a place in a group. Filtering
  // comes before the cut, so a group of seven shows its first four and a conversation between two
  // shows one.
  const faces = people
    .filter(({ id }) => isGroup || id !== me)
    .slice(0, MOST_FACES)
    .map(({ id, name }) => <Avatar key={id} name={name} size={26} tone="soft" />)
  return (
    <ChatHeader
      icon={isGroup && <ThreadIcon thread={thread} />}
      title={thread.name}
      subtitle={
        <>
          {subtitleOf(props)}
          {isGroup && memberCount > 0 && (
            <>
              {' · '}
              <LinkButton onClick={() => setOpen(true)}>{peopleCount(memberCount)}</LinkButton>
            </>
          )}
        </>
      }
    >
      {isGroup && people.length > 0 ? (
        <Popover
          open={open}
          onOpenChange={setOpen}
          trigger="click"
          placement="bottomRight"
          arrow={false}
          destroyOnHidden
          content={<People {...props} onClose={() => setOpen(false)} />}
        >
          <button type="button" className="kivo-conversation-header__faces" aria-haspopup="dialog" aria-expanded={open}>
            <span className="kivo-spoken">People in {thread.name}</span>
            <span className="kivo-conversation-header__row" aria-hidden>
              {faces}
            </span>
          </button>
        </Popover>
      ) : (
        <span className="kivo-conversation-header__row" aria-hidden>
          {faces}
        </span>
      )}
    </ChatHeader>
  )
}
