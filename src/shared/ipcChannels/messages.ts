/*
 * Declares the channels for conversations, texts, secure chats, bulk texts and links. Most
 * optional arguments go into the payload under their key even when undefined, while `bulkTexts`
 * leaves the key out. Files and photos take two steps: one call stores the item and returns an id,
 * and a later call sends by that id. Where an answer can be null, as for a conversation that is
 * looked up or a count that can't be made, null has a meaning apart from an empty list or 0. The
 * area `lines` is continued here with two methods, so importing it together with its namesake from
 * `lines.ts` needs an alias.
 */
import type {
  BroadcastResult,
  BulkCreateAnswer,
  BulkPreviewAnswer,
  BulkTextAnswer,
  BulkTextAudience,
  BulkTextList,
  BulkTextOptions,
  RecipientCheck,
} from '#shared/messages/bulkTexts.ts'
import type {
  AttachedFile,
  CancelAnswer,
  CancelledTexts,
  ConversationChanges,
  ConversationCursor,
  ConversationRecord,
  DecryptedMessage,
  FilesLeftOut,
  OpenedText,
  OpenOptOut,
  SavedAttachment,
  SentMessage,
  UnreachedByText,
} from '#shared/messages/messages.ts'
import type {
  PhotoSendAnswer,
  PreparedImage,
  SecureChatAnswer,
  SecureChatPage,
  SecureChatSession,
  SecureImageAnswer,
  SecureTextSent,
} from '#shared/messages/secureChat.ts'
import type { LinkPreviewCard } from '#shared/values/links.ts'

import { asGiven, call, payloadOnly, push } from './define.ts'

/**
 * `changes` requires its cursor argument, so a caller that has none yet passes null. In
 * `markRead`, `done` is the third argument and can't be given without a placeholder:
 * `markRead('c1', undefined, true)` marks texts as done with no `until`. Leaving `done` out keeps
 * them among the opened ones.
 */
export const conversations = {
  listAll: call('CONVERSATIONS_LIST_ALL').gives<ConversationRecord[]>(),
  get: call('CONVERSATIONS_GET', (conversationId: string) => ({ conversationId })).gives<ConversationRecord | null>(),
  /** Texts that were only opened, rather than `done`, are "Still open". */
  markRead: call('CONVERSATIONS_MARK_READ', (conversationId: string, until?: number, done?: boolean) => ({
    conversationId,
    until,
    done,
  })).gives<number>(),
  /** The list with its previews, as far as it changed after the cursor. */
  changes: call('CONVERSATIONS_CHANGES', (cursor: ConversationCursor | null) => ({
    cursor,
  })).gives<ConversationChanges>(),
  unbridged: {
    list: call('CONVERSATIONS_LIST', (lineId: string) => ({ lineId })).gives<ConversationRecord[]>(),
    unreadTotal: call('CONVERSATIONS_UNREAD_TOTAL').gives<number>(),
    unreadOfLine: call('CONVERSATIONS_UNREAD_LINE', (lineId: string) => ({ lineId })).gives<number>(),
  },
}

/**
 * To send a file, await `keepFile` first and put its id in `fileIds`. The arguments of `send` are
 * positional, so a text with a file that is no reply reads `send(line, phone, body, undefined,
 * undefined, [id], false)`. `markOptOutHandled` compares with false, so leaving `handled` out
 * marks the texts as handled and only an explicit false takes that back. `retryFailed()` without a
 * `messageId` means all that failed, so pass the id when one text is meant. In `countScheduled`,
 * null is not 0: texts may be waiting that can't be counted here. When `openAttachment` didn't
 * open the file, its answer has the fields of `SavedAttachment` instead.
 */
export const messages = {
  listDecrypted: call(
    'MESSAGES_LIST_DECRYPTED',
    (conversationId: string, options?: { limit?: number; offset?: number; withoutFiles?: boolean }) => ({
      conversationId,
      ...options,
    }),
  ).gives<DecryptedMessage[]>(),
  attachments: call('MESSAGES_ATTACHMENTS', (messageId: string) => ({ messageId })).gives<AttachedFile[]>(),
  send: call(
    'MESSAGES_SEND',
    (
      lineId: string,
      toPhone: string,
      body: string,
      mediaUrls?: string[],
      sendAt?: string,
      /** From `keepFile`, for files that haven't been uploaded. */
      fileIds?: string[],
      /** False for a text from outside the conversation, such as "Your visit is cancelled": it answers nothing in there. */
      isReply?: boolean,
    ) => ({ lineId, toPhone, body, mediaUrls, sendAt, fileIds, isReply }),
  ).gives<SentMessage>(),
  /** Stores a file for the text that is sent next, and returns its id. */
  keepFile: call('MESSAGES_KEEP_FILE', (data_b64: string, mime: string, filename: string) => ({
    data_b64,
    mime,
    filename,
  })).gives<string>(),
  /** By number: when somebody at the practice last wrote to it alone, or talked with it; 0 for not since then. */
  lastContactAt: call('MESSAGES_LAST_CONTACT_AT', (phones: string[], since: number = 0) => ({ phones, since })).gives<
    Record<string, number>
  >(),
  /** What somebody has read here, and nobody answered. Oldest first. */
  stillOpen: call('MESSAGES_STILL_OPEN').gives<OpenedText[]>(),
  /** Oldest first. */
  unreachedByTexts: call('MESSAGES_UNREACHED').gives<UnreachedByText[]>(),
  markTextsDone: call('MESSAGES_TEXTS_DONE', asGiven<string[]>).gives<void>(),
  /** How many texts still wait to go out. A sign-out deletes them. */
  countUnsent: call('MESSAGES_COUNT_UNSENT').gives<number>('It returns a number and no content.'),
  /** Texts that are still to go out from that line. Null where this computer can't open its texts. */
  countScheduled: call('MESSAGES_COUNT_SCHEDULED', (lineId: string) => ({ lineId })).gives<number | null>(),
  /** What people wrote to go out later, on all lines. */
  listScheduled: call('MESSAGES_LIST_SCHEDULED').gives<DecryptedMessage[]>(),
  cancelScheduled: call('MESSAGES_CANCEL_SCHEDULED', asGiven<string>).gives<CancelAnswer>(),
  saveAttachment: call('MESSAGES_SAVE_ATTACHMENT', (file: Blob, mime: string, filename: string) => ({
    file,
    mime,
    filename,
  })).gives<SavedAttachment>(),
  openAttachment: call('MESSAGES_OPEN_ATTACHMENT', (file: Blob, mime: string, filename: string) => ({
    file,
    mime,
    filename,
  })).gives<{ opened: true } | ({ opened: false } & SavedAttachment)>(),
  /** All that failed, or one text; "unasked" when no one pressed anything. */
  retryFailed: call(
    'MESSAGES_RETRY_FAILED',
    (options?: { messageId?: string; unasked?: boolean }) => options,
  ).gives<number>(),
  onFilesLeftOut: push('MESSAGES_FILES_LEFT_OUT', payloadOnly<FilesLeftOut>),
  optOutHints: call('MESSAGES_OPT_OUT_HINTS').gives<OpenOptOut[]>(),
  markOptOutHandled: call('MESSAGES_OPT_OUT_HANDLED', (messageIds: string[], handled?: boolean) => ({
    messageIds,
    handled: handled !== false,
  })).gives<number>(),
  cancelScheduledMany: call('MESSAGES_CANCEL_SCHEDULED_MANY', (lineId: string, telnyxIds: string[]) => ({
    lineId,
    telnyxIds,
  })).gives<CancelledTexts>(),
  unbridged: {
    list: call('MESSAGES_LIST', (conversationId: string, options?: { limit?: number; offset?: number }) => ({
      conversationId,
      ...options,
    })),
  },
}

/**
 * `createSession` returns both handles for what follows: `session_id` for the calls on the chat
 * and `invite_url` for `sendInviteSms`, which gets the link alone, without line or phone number. A
 * photo goes through `queueImage` first; its `message_id` and the session's id are then what
 * `sendQueuedImage` needs. In `saveImage`, `path` exists only once `saved` is checked to be true.
 */
export const secureChat = {
  createSession: call('SECURE_CHAT_CREATE_SESSION', (lineId: string, patientPhone: string, patientEmail?: string) => ({
    lineId,
    patientPhone,
    patientEmail,
  })).gives<{ session_id: string; invite_url: string }>(),
  listSessions: call('SECURE_CHAT_LIST_SESSIONS', (lineId: string) => ({ lineId })).gives<SecureChatSession[]>(),
  closeSession: call('SECURE_CHAT_CLOSE_SESSION', (sessionId: string) => ({ sessionId })).gives<SecureChatAnswer>(),
  sendMessage: call('SECURE_CHAT_SEND_MESSAGE', (sessionId: string, body: string) => ({
    sessionId,
    body,
  })).gives<SecureTextSent>(),
  listMessages: call('SECURE_CHAT_LIST_MESSAGES', (sessionId: string, cursor?: string) => ({
    sessionId,
    cursor,
  })).gives<SecureChatPage>(),
  markRead: call('SECURE_CHAT_MARK_READ', (sessionId: string, until?: number) => ({
    sessionId,
    until,
  })).gives<number>(),
  sendInviteSms: call('SECURE_CHAT_SEND_INVITE_SMS', (inviteUrl: string) => ({ inviteUrl })).gives<SecureChatAnswer>(),
  getImage: call('SECURE_CHAT_GET_IMAGE', (sessionId: string, messageId: string) => ({
    sessionId,
    messageId,
  })).gives<SecureImageAnswer>(),
  saveImage: call('SECURE_CHAT_SAVE_IMAGE', (sessionId: string, messageId: string, password: string) => ({
    sessionId,
    messageId,
    password,
  })).gives<{ saved: false } | { saved: true; path: string }>(),
  queueImage: call('SECURE_CHAT_QUEUE_IMAGE', (sessionId: string, image: PreparedImage, caption?: string) => ({
    sessionId,
    image,
    caption,
  })).gives<{ message_id: string }>(),
  countUnsent: call('SECURE_CHAT_COUNT_UNSENT').gives<number>('It returns a number and no content.'),
  countPhotos: call('SECURE_CHAT_COUNT_PHOTOS').gives<number>('It returns a number and no content.'),
  sendQueuedImage: call('SECURE_CHAT_SEND_QUEUED_IMAGE', (sessionId: string, messageId: string) => ({
    sessionId,
    messageId,
  })).gives<PhotoSendAnswer>(),
}

/**
 * Spreading undefined, null or an empty string adds no key, which is how optional values are left
 * out. `preview('L1', audience, '')` sends only `lineId` and `audience`, and `create` treats a
 * `sendAt` of null, undefined or '' alike. The body of `create` is sent even when empty, as it is
 * required there. An empty `opts` object is truthy and does get sent. `get`, `cancel` and `resume`
 * share one answer type, so one handler can serve the three.
 */
export const bulkTexts = {
  list: call('BULK_TEXTS_LIST').gives<BulkTextList>(),
  preview: call(
    'BULK_TEXTS_PREVIEW',
    (lineId: string, audience: BulkTextAudience, body?: string, opts?: BulkTextOptions) => ({
      lineId,
      audience,
      ...(body && { body }),
      ...(opts && { opts }),
    }),
  ).gives<BulkPreviewAnswer>(),
  create: call(
    'BULK_TEXTS_CREATE',
    (lineId: string, audience: BulkTextAudience, body: string, sendAt?: string | null, opts?: BulkTextOptions) => ({
      lineId,
      audience,
      body,
      ...(sendAt && { sendAt }),
      ...(opts && { opts }),
    }),
  ).gives<BulkCreateAnswer>(),
  get: call('BULK_TEXTS_GET', (id: string) => ({ id })).gives<BulkTextAnswer>(),
  cancel: call('BULK_TEXTS_CANCEL', (id: string) => ({ id })).gives<BulkTextAnswer>(),
  resume: call('BULK_TEXTS_RESUME', (id: string) => ({ id })).gives<BulkTextAnswer>(),
}

/**
 * `preview` may answer null, so a link has to be shown without a card too. `open` returns nothing
 * to act on.
 */
export const links = {
  preview: call('LINKS_PREVIEW', (url: string) => ({ url })).gives<LinkPreviewCard | null>(),
  open: call('LINKS_OPEN', (url: string) => ({ url })).gives<void>(),
}

/** Methods of the area `lines`. */
export const lines = {
  sendBroadcast: call(
    'LINES_SEND_BROADCAST',
    (lineId: string, recipients: string[], body: string, sendAt?: string) => ({ lineId, recipients, body, sendAt }),
  ).gives<BroadcastResult>(),
  checkRecipients: call('LINES_CHECK_RECIPIENTS', (lineId: string, recipients: string[]) => ({
    lineId,
    recipients,
  })).gives<RecipientCheck>(),
}
