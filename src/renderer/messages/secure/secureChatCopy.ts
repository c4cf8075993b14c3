/*
 * Holds the wording of the secure chat screens, apart from the phrases that are computed. The
 * tables are keyed by shared status types, so a new status without its words fails type checking,
 * except in SECURE_TICKS, which is partial on purpose.
 */
import type { FinalImageState, HistoryGap, SecureMessageStatus } from '#shared/messages/secureChat.ts'

export const SECURE_STATUS_WORD: Record<SecureMessageStatus, string> = {
  sending: 'Sending',
  sent: 'Sent',
  delivered: 'Delivered',
  read: 'Read',
  failed: 'Not sent',
  unconfirmed: 'Not confirmed',
}

/**
 * Read shares the delivered ticks, and only the word beside them differs. Sending, failed and
 * unconfirmed have no entry, so looking them up gives undefined and no ticks are drawn.
 */
export const SECURE_TICKS: Partial<Record<SecureMessageStatus, 'sent' | 'delivered'>> = {
  sent: 'sent',
  delivered: 'delivered',
  read: 'delivered',
}

export const SECURE_WAITING_COPY = {
  title: 'Invite sent',
  body: 'We sent them a private link. When they open it, this chat says Joined.',
  write: 'You can write now. They’ll see it when they join.',
  stuck: 'If it didn’t reach them, end this chat and send a new invite from their texts or contact.',
}

/**
 * Blocked is left out of the type because it has its own text and a hint below.
 */
export const GONE_TEXT: Record<Exclude<FinalImageState, 'blocked'>, string> = {
  expired: 'This photo is no longer available.',
  missing: 'This photo is no longer available.',
  invalid: 'This photo couldn’t be opened.',
}
export const BLOCKED_TEXT = 'This photo couldn’t be opened safely.'
export const BLOCKED_HINT = 'Ask the client to send it again.'

/**
 * The thread shows these in a banner with "Try again", above whatever messages it has.
 */
export const GAP_TEXT: Record<HistoryGap, string> = {
  unreachable: 'Couldn’t check for new messages.',
  no_key: 'This computer can’t open this chat’s key, so its messages can’t be shown.',
}

/**
 * Some entries are joined when shown: ended is followed by ifUnanswered when the client wrote
 * last, while endedUnread replaces both. Each must therefore read as whole sentences on its own.
 */
export const SECURE_COPY = {
  joined: 'They joined. Say hello.',
  empty: 'No messages in this chat.',
  ended: 'This chat has ended. The messages stay here.',
  endedUnread: 'This chat ended before they read your last message. Invite them again from their texts or contact.',
  ifUnanswered: 'If their last one needs an answer, call them, or invite them again from their texts or contact.',
  textFailed: 'The message wasn’t sent. Try again.',
  photoFailed: 'The photo couldn’t be sent. Try again.',
  unconfirmed: 'Kivo can’t tell whether this arrived. If you send it again, they still get it only once.',
  endTitle: 'End this secure chat?',
  endText: 'They won’t be able to send or read messages in this chat any more. This can’t be undone.',
  endDone: 'Secure chat ended',
  endFailed: 'Couldn’t end the chat. Try again.',
  endUnknown: 'Kivo can’t tell whether the chat has ended. Try again.',
  saveTitle: 'Enter your password to save',
  saveText:
    'Photos from secure chats contain protected health information. Enter your password to confirm the download.',
  saveDone: 'Photo saved',
  saveFailed: 'The photo couldn’t be saved',
}
