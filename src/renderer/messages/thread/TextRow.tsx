/*
 * Draws one text as a chat row: a day chip where a new day begins, the bubble with its state, and
 * files and link card inside it. Small functions derive look and time from the status, and what is
 * common to all rows comes in through `thread`.
 */
import { memo } from 'react'

import { LinkCard } from '#renderer/messages/links/LinkCard.tsx'
import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { ChatBubble, type ChatBubbleProps } from '#ui/chat/ChatBubble.tsx'
import { ChatChip } from '#ui/chat/ChatChip.tsx'
import { ChatRow } from '#ui/chat/ChatLog.tsx'
import type { RunEntry } from '#ui/chat/chatRuns.ts'
import { LinkText } from '#ui/chat/LinkText.tsx'

import { Attachments, PendingAttachments } from './Attachments.tsx'
import { captionOf, type ThreadContext } from './captionOf.tsx'
import { placeholderWords, STATUS_WORD, TICKS } from './threadWords.ts'

type TextRowProps = RunEntry<DecryptedMessage> & { thread: ThreadContext }

/**
 * The order decides. A scheduled automatic text looks scheduled, and an automatic one with
 * placeholder words looks muted.
 */
function variantOf({ status, automatic }: DecryptedMessage, isPlaceholder: boolean): ChatBubbleProps['variant'] {
  if (status === 'scheduled') return 'scheduled'
  if (status === 'pending') return 'faded'
  if (isPlaceholder) return 'muted'
  return automatic ? 'automatic' : undefined
}

/**
 * A scheduled text hasn't gone out, so the time it was created would mislead.
 */
function timeOf({ status, created_at }: DecryptedMessage): string | undefined {
  if (status === 'scheduled') return undefined
  return status === 'pending' ? 'Sending' : timeLabel(created_at)
}

/**
 * `memo` helps only while `thread` stays the same object, which `ThreadLog` sees to.
 */
export const TextRow = memo(function TextRow({ item: message, newDay, first, last, thread }: TextRowProps) {
  const { id, body, status, attachments_count } = message
  const outbound = message.direction === 'outbound'
  const side = outbound ? 'right' : 'left'
  // Null for ordinary words. Otherwise these words replace the body, and no link card is made from
  // it.
  const placeholder = placeholderWords(body)
  const ownName = message.automatic ? 'Sent automatically' : 'You'
  // Ticks and status are for outbound texts. A pending one has no status, as "Sending" already
  // stands where the time would be.
  return (
    <>
      {newDay && <ChatChip>{dayLabel(message.created_at, thread.today)}</ChatChip>}
      <ChatRow side={side} continues={!first} unread={status === 'new'} below={captionOf(message, thread)}>
        <ChatBubble
          side={side}
          tail={last}
          who={outbound ? ownName : thread.name}
          time={timeOf(message)}
          ticks={outbound ? TICKS[status] : null}
          status={outbound && status !== 'pending' ? STATUS_WORD[status] : undefined}
          variant={variantOf(message, placeholder !== null)}
          text={placeholder ?? (body && <LinkText text={body} />)}
        >
          {attachments_count > 0 && <Attachments messageId={id} count={attachments_count} />}
          {message.files_pending && <PendingAttachments />}
          {placeholder === null && <LinkCard text={body} place={{ where: 'text', outbound, known: thread.known }} />}
        </ChatBubble>
      </ChatRow>
    </>
  )
})
