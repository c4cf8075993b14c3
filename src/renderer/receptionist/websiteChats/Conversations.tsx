import './chatbotPage.css'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useWebChatMessages, useWebSessions } from '#renderer/messages/website/useWebChats.ts'
import { suggestedVideo } from '#renderer/messages/website/webChatWords.ts'
import type { WebChatMessage, WebChatSession } from '#shared/messages/webChat.ts'
import { formatDate, shortWhen, timeLabel } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'
import { ChatLog, ChatRow } from '#ui/chat/ChatLog.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { MessageLink } from '#ui/chat/LinkText.tsx'
import { MessageGlobeIcon } from '#ui/icons/icons.ts'
import { ListRows } from '#ui/list/ListRows.tsx'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { useNow } from '#ui/useNow.ts'

import { ChatText } from './ChatText.tsx'

const nameOf = ({ visitor_name }: WebChatSession) => visitor_name?.trim() || 'Visitor'

interface ConversationsProps {
  selected: string | null
  onSelect: (sessionId: string | null) => void
}

export function Conversations({ selected, onSelect }: ConversationsProps) {
  const sessions = useWebSessions()
  const now = useNow().getTime()
  const session = sessions.data?.find(({ session_id }) => session_id === selected)
  return (
    <ListDetailLayout
      listWidth={320}
      listLabel="Conversations"
      detailLabel="Conversation"
      openedId={session?.session_id}
      onBack={() => onSelect(null)}
      list={
        <Loaded from={sessions} what="conversations">
          {(all) => {
            const listed = all.filter(({ message_count }) => message_count > 0)
            if (listed.length === 0)
              return <EmptyState icon={<MessageGlobeIcon size={22} />} title="No conversations yet" />
            return (
              <ListRows>
                {listed.map((one) => (
                  <ListRow
                    key={one.session_id}
                    title={nameOf(one)}
                    subtitle={plural(one.message_count, 'message')}
                    meta={shortWhen(Date.parse(one.last_activity_at), now)}
                    selected={one.session_id === selected}
                    onClick={() => onSelect(one.session_id)}
                  />
                ))}
              </ListRows>
            )
          }}
        </Loaded>
      }
      detail={
        session ? (
          <Conversation key={session.session_id} session={session} />
        ) : (
          <NothingChosen icon={<MessageGlobeIcon size={22} />} title="Select a conversation" />
        )
      }
    />
  )
}

function Conversation({ session }: { session: WebChatSession }) {
  const messages = useWebChatMessages(session.session_id)
  const start = Date.parse(session.created_at)
  const name = nameOf(session)
  return (
    <ChatPane>
      <ChatHeader title={name} subtitle={`${formatDate(start, 'date')} at ${timeLabel(start)}`} />
      <ChatLog label={`Website chat with ${name}`} newestKey={messages.data?.at(-1)?.id}>
        <Loaded from={messages} what="messages">
          {(all) =>
            all.length === 0 ? (
              <EmptyState icon={<MessageGlobeIcon size={22} />} title="No messages" />
            ) : (
              all.map((message) => <Message key={message.id} message={message} />)
            )
          }
        </Loaded>
      </ChatLog>
    </ChatPane>
  )
}

function Message({ message }: { message: WebChatMessage }) {
  const isVisitor = message.role === 'visitor'
  const video = suggestedVideo(message)
  return (
    <ChatRow side={isVisitor ? 'right' : 'left'} below={timeLabel(Date.parse(message.created_at))}>
      <div className="kivo-chatbot-page__bubble" data-visitor={isVisitor}>
        <ChatText text={message.body} />
        {video && (
          <p className="kivo-chatbot-page__video">
            Suggested video: <MessageLink href={video.url}>{video.title}</MessageLink>
          </p>
        )}
      </div>
    </ChatRow>
  )
}
