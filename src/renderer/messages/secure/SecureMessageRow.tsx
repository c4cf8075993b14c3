/*
 * Shows one message as a chat bubble, ours on the right and the client's on the left, with its
 * photo, text and link card. The stored status and the running photo send are merged first into
 * one state, sending or settled, and time, ticks and wording follow from it. A settled failure or
 * doubt adds SendProblem below the bubble, with a retry while the chat is open.
 */
import './secureThread.css'
import { memo } from 'react'

import { LinkCard } from '#renderer/messages/links/LinkCard.tsx'
import type { SecureChatMessage } from '#shared/messages/secureChat.ts'
import { timeLabel } from '#shared/time/day.ts'
import { ChatBubble } from '#ui/chat/ChatBubble.tsx'
import { ChatRow } from '#ui/chat/ChatLog.tsx'
import { LinkText } from '#ui/chat/LinkText.tsx'
import { RetryIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { SECURE_COPY, SECURE_STATUS_WORD, SECURE_TICKS } from './secureChatCopy.ts'
import { SecureChatImage, type OpenedPhoto } from './SecureChatImage.tsx'
import type { PhotoSend } from './useSecureThread.ts'

interface SecureMessageRowProps {
  message: SecureChatMessage
  first: boolean
  last: boolean
  unread: boolean
  photoSend: PhotoSend | undefined
  /** Absent once the chat has ended. */
  onRetry: ((message: SecureChatMessage) => void) | undefined
  onOpenPhoto: (photo: OpenedPhoto) => void
}

function SendProblem({
  message,
  photoSend,
  onRetry,
}: Pick<SecureMessageRowProps, 'message' | 'photoSend' | 'onRetry'>) {
  const unconfirmed = message.status === 'unconfirmed'
  // A finished photo send may carry its own reason. While it is running, without a reason, or for
  // a plain text with no photo send, the general words are used.
  const failure = (photoSend?.running === false && photoSend.failure) || 'Not sent.'
  return (
    <>
      <span className="kivo-secure-thread__problem" role={message.image && 'alert'}>
        {unconfirmed ? SECURE_COPY.unconfirmed : failure}
      </span>
      {onRetry && (
        <LinkButton
          icon={<RetryIcon size={13} />}
          className="kivo-secure-thread__retry"
          onClick={() => onRetry(message)}
        >
          Retry
        </LinkButton>
      )}
    </>
  )
}

/**
 * A memoised row is skipped while its props stay identical, so callers should pass stable
 * callbacks and message objects.
 */
export const SecureMessageRow = memo(function SecureMessageRow(props: SecureMessageRowProps) {
  const { message, first, last, unread, photoSend, onOpenPhoto } = props
  const { body, image, timestamp } = message
  const own = message.direction === 'provider'
  const side = own ? 'right' : 'left'
  // During a retry the stored status can still be failed while the photo send is running. Counting
  // that as sending makes status null, which hides the old problem and its Retry link.
  const sending = own && (message.status === 'sending' || photoSend?.running === true)
  const status = own && !sending ? message.status : null

  return (
    <ChatRow
      side={side}
      continues={!first}
      unread={unread}
      below={(status === 'failed' || status === 'unconfirmed') && <SendProblem {...props} />}
    >
      <ChatBubble
        side={side}
        tail={last}
        who={own ? 'You' : 'Client'}
        time={sending ? SECURE_STATUS_WORD.sending : timeLabel(timestamp)}
        ticks={status && SECURE_TICKS[status]}
        status={status ? SECURE_STATUS_WORD[status] : undefined}
        variant={sending && image ? 'faded' : undefined}
        className={image && 'kivo-secure-thread__photo-bubble'}
        text={body && <LinkText text={body} />}
      >
        {image && <SecureChatImage message={message} image={image} onOpen={onOpenPhoto} />}
        {body && <LinkCard text={body} place={{ where: 'secure', outbound: own, known: true }} />}
      </ChatBubble>
    </ChatRow>
  )
})
