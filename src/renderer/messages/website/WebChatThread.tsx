/*
 * Draws one website chat: the header with its buttons, the messages, what the visitor left, and a
 * note on how to answer. The session and the details come in as props, while the messages are
 * loaded here by session id. Showing the chat also passes the records left to `useContactsSeen`,
 * which reports the new ones. Calls are placed from here, but a text is handed to the parent
 * through `onText`.
 */
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'

import './webChat.css'
import { LinkCard } from '#renderer/messages/links/LinkCard.tsx'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { WebChatMessage, WebChatSession } from '#shared/messages/webChat.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { AiMark } from '#ui/ai/AiMark.tsx'
import { AiSurface } from '#ui/ai/AiSurface.tsx'
import { ChatLog, ChatRow } from '#ui/chat/ChatLog.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { LinkText, MessageLink } from '#ui/chat/LinkText.tsx'
import { InfoIcon, MessageGlobeIcon, MessageIcon, PersonIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import { useCallVisitor, useSavedContact } from './useVisitor.ts'
import { useContactsSeen, useWebChatMessages } from './useWebChats.ts'
import {
  aiWorkingOn,
  footerNote,
  leftSummary,
  reachLine,
  shortName,
  suggestedVideo,
  UNKNOWN_VISITOR,
  visitorName,
  type VisitorDetails,
} from './webChatWords.ts'

/**
 * Puts the assistant's messages on the right and those of any other role on the left, under the
 * visitor's name. `working` matters only for the assistant's bubble.
 */
function Message({ message, visitor, working }: { message: WebChatMessage; visitor: string; working: boolean }) {
  const fromAi = message.role === 'assistant'
  // Null for a visitor's message, and for a suggestion that lacks a title or an https address; the
  // line about the video is then left out.
  const video = suggestedVideo(message)
  const content = (
    <>
      <p className="kivo-web-chat__text" dir="auto">
        <LinkText text={message.body} />
      </p>
      <LinkCard text={message.body} place={{ where: 'webchat', outbound: fromAi, known: false }} />
      {video && (
        <p className="kivo-text-quiet">
          Suggested video: <MessageLink href={video.url}>{video.title}</MessageLink>
        </p>
      )}
    </>
  )
  return (
    <ChatRow
      side={fromAi ? 'right' : 'left'}
      below={dots(fromAi ? 'AI' : visitor, timeLabel(Date.parse(message.created_at)))}
    >
      {fromAi ? (
        <AiSurface className="kivo-web-chat__bubble" active={working}>
          <AiMark size={13}>AI</AiMark>
          {content}
        </AiSurface>
      ) : (
        <div className="kivo-web-chat__bubble kivo-web-chat__bubble--visitor">{content}</div>
      )}
    </ChatRow>
  )
}

/**
 * One card for one contact record. `name`, the name of the whole chat, fills in only where the
 * record has none of its own.
 */
function DetailsLeft({ details, name }: { details: VisitorDetails; name: string }) {
  // Looked up for each card, since two records of one chat may hold different names or numbers and
  // so belong to different contacts.
  const saved = useSavedContact(details)
  return (
    <section className="kivo-web-chat__details" aria-label="Details they left">
      <h3>
        <PersonIcon size={15} />
        Left a message
      </h3>
      <p>{dots(details.name || name, reachLine(details))}</p>
      {details.message && <p>“{details.message}”</p>}
      {saved && <p className="kivo-text-quiet">Saved to Contacts as {saved.name}</p>}
    </section>
  )
}

export interface WebChatThreadProps {
  session: WebChatSession
  details?: VisitorDetails | undefined
  lines: readonly LineRecord[]
  /**
   * Gets the number from `usePhoneNow`, so it is never called without one.
   */
  onText: (phone: string) => void
}

/** Read-only: the practice answers a visitor by phone, text or e-mail. */
export function WebChatThread({ session, details, lines, onText }: WebChatThreadProps) {
  // `messages` is undefined until a load brings some. The note about an empty chat asks for a
  // length of exactly 0, so it doesn't show during the first load.
  const { data: messages, failed, reload } = useWebChatMessages(session.session_id)
  const call = useCallVisitor(lines)
  // The first record carries the others in `more`: A with `more` [B, C] becomes three cards. The
  // same array tells `useContactsSeen` which records are on screen, so a record left out here
  // would not be marked as seen either.
  const left = details ? [details, ...details.more] : []
  useContactsSeen(
    session.session_id,
    left.map(({ contactId, isNew }) => ({ id: contactId, is_new: isNew })),
  )
  const now = useNow().getTime()
  // An unreadable date parses to NaN, which `||` replaces with the present time, so the labels in
  // the header get a real number.
  const start = Date.parse(session.created_at) || now
  // Taken from the session and the details only. A name from Contacts shows just on the cards
  // below, whereas `WebChatPanel` puts it first.
  const name = visitorName(session, details)
  const phone = usePhoneNow(details?.phone, details?.at ?? null, details?.name)
  // The id of one message at most, so no more than one bubble is active. If the assistant's m2 is
  // followed by the visitor's m3, this is still m2 while the session is active.
  const working = aiWorkingOn(session, messages ?? [])

  // The cards come after the last message, whatever their own time, and wait until `messages` is
  // there.
  return (
    <ChatPane>
      <ChatHeader
        icon={<MessageGlobeIcon size={22} />}
        title={`${name} · website chat`}
        subtitle={dots(`${dayLabel(start, now)} ${timeLabel(start)}`, leftSummary(session, details))}
      >
        {phone && (
          <>
            <ActionButton look="filled" aria-label={`Call ${shortName(name)}`} onClick={() => call(phone)}>
              <PhoneIcon size={15} />
              Call
            </ActionButton>
            <ActionButton aria-label={`Text ${shortName(name)}`} onClick={() => onText(phone)}>
              <MessageIcon size={15} />
              Text
            </ActionButton>
          </>
        )}
      </ChatHeader>
      <div className="kivo-web-chat">
        <ChatLog label={`Website chat with ${name}`}>
          {failed && (
            <p className="kivo-text-quiet kivo-web-chat__blank">
              Couldn’t load this chat. Check your connection and open it again.{' '}
              <LinkButton onClick={() => void reload()}>Try again</LinkButton>
            </p>
          )}
          {messages?.length === 0 && !details && (
            <p className="kivo-text-quiet kivo-web-chat__blank">No messages in this chat.</p>
          )}
          {messages?.map((message) => (
            <Message
              key={message.id}
              message={message}
              visitor={name === UNKNOWN_VISITOR ? 'Visitor' : name}
              working={message.id === working}
            />
          ))}
          {messages && left.map((one) => <DetailsLeft key={one.contactId} details={one} name={name} />)}
        </ChatLog>
      </div>
      <p className="kivo-text-quiet kivo-web-chat__footer">
        <InfoIcon size={15} />
        {footerNote(name, details)}
      </p>
    </ChatPane>
  )
}
