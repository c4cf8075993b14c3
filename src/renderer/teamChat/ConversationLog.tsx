/*
 * Draws the messages of one conversation as runs by sender, with a day chip above the first
 * message of a new day. The messages come in through props, and a request to remove one goes back
 * out through onRemove. A first drawing may hold just the newest rows, with the older ones added
 * once usePainted says so.
 */
import { Fragment } from 'react'

import type { TeamChatMessage, TeamChatPerson, TeamChatThreadSummary } from '#shared/team/teamChat.ts'
import { dayLabel } from '#shared/time/day.ts'
import { ChatChip } from '#ui/chat/ChatChip.tsx'
import { ChatLog } from '#ui/chat/ChatLog.tsx'
import { chatRuns } from '#ui/chat/chatRuns.ts'
import { useNow } from '#ui/useNow.ts'
import { usePainted } from '#ui/usePainted.ts'

import { TeamMessageView, type TeamMessageViewProps } from './TeamMessageView.tsx'

/** Enough to fill most windows. They are drawn first, and the older ones right behind them. */
const FIRST_ROWS = 12

export interface ConversationLogProps extends Pick<TeamMessageViewProps, 'names' | 'onRemove'> {
  thread: TeamChatThreadSummary
  messages: readonly TeamChatMessage[]
  me: string | null
  people: ReadonlyMap<string, TeamChatPerson>
  admin: boolean
  /** The message that was last sent from this pane. */
  sentHere: string | null
  /** The message that a link leads to, which has to be there at once. */
  target: string | null
  /** The message to highlight. */
  flash: string | null
}

export function ConversationLog(props: ConversationLogProps) {
  const { thread, messages, me, people, names, admin, sentHere, target, flash, onRemove } = props
  const today = useNow('day').getTime()
  // A linked message asks for the whole log from the start, because the pane looks for its element
  // in the document to scroll there, and a row left out would not be found.
  const isWhole = usePainted(target !== null)
  // Runs are worked out over the full list before it is cut. With 30 messages the first drawing
  // has rows 19 to 30, and row 19 still knows whether row 18 had the same sender.
  const rows = chatRuns(
    messages,
    ({ sender_id }) => sender_id,
    ({ created_at }) => created_at,
  )
  const newest = messages.at(-1)?.id
  return (
    <ChatLog label={`Messages in ${thread.name}`} newestKey={newest} newestIsOwn={newest === sentHere}>
      {(isWhole ? rows : rows.slice(-FIRST_ROWS)).map(({ item, newDay, first, last }) => {
        // While me is null no message counts as one's own, so just an admin is offered removal.
        const mine = item.sender_id === me
        const name = item.sender_name ?? people.get(item.sender_id)?.name ?? 'Someone'
        return (
          <Fragment key={item.id}>
            {newDay && <ChatChip>{dayLabel(item.created_at, today)}</ChatChip>}
            <TeamMessageView
              message={item}
              mine={mine}
              name={name}
              showName={first && !mine && thread.kind !== 'dm'}
              first={first}
              last={last}
              names={names}
              flash={flash === item.id}
              remove={mine ? 'mine' : admin ? 'admin' : null}
              onRemove={onRemove}
            />
          </Fragment>
        )
      })}
    </ChatLog>
  )
}
