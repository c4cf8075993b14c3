import { z } from 'zod'

import { checked, optionalNumber, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { conversations, links, messages } from '#shared/ipcChannels/messages.ts'

import { linkPreviewService } from './links/linkPreviewService.ts'
import { messagesService } from './messagesService.ts'

const ofLine = strings('lineId')
const conversation = strings('conversationId')
const page = { limit: optionalNumber, offset: optionalNumber }
const file = strings('data_b64', 'mime', 'filename')
const several = z.array(z.string())

export const messageHandlers: HandlersOf<{
  conversations: typeof conversations
  messages: typeof messages
  links: typeof links
}> = {
  CONVERSATIONS_LIST: checked(ofLine, ({ lineId }) => messagesService.listConversations(lineId)),
  CONVERSATIONS_LIST_ALL: () => messagesService.listAllConversations(),
  CONVERSATIONS_GET: checked(conversation, ({ conversationId }) => messagesService.getConversation(conversationId)),
  CONVERSATIONS_MARK_READ: checked(conversation.extend({ until: optionalNumber }), ({ conversationId, until }) =>
    messagesService.markConversationRead(conversationId, until),
  ),
  CONVERSATIONS_UNREAD_TOTAL: () => messagesService.getTotalUnread(),
  CONVERSATIONS_UNREAD_LINE: checked(ofLine, ({ lineId }) => messagesService.getLineUnread(lineId)),
  CONVERSATIONS_CHANGES: checked(
    z.object({ cursor: z.object({ scope: z.string(), revision: z.number() }).nullable() }),
    ({ cursor }) => messagesService.conversationChanges(cursor),
  ),

  MESSAGES_LIST: checked(conversation.extend(page), ({ conversationId, ...asked }) =>
    messagesService.listMessages(conversationId, asked),
  ),
  MESSAGES_LIST_DECRYPTED: checked(
    conversation.extend({ ...page, withoutFiles: z.boolean().optional() }),
    ({ conversationId, ...asked }) => messagesService.listDecryptedMessages(conversationId, asked),
  ),
  MESSAGES_ATTACHMENTS: checked(strings('messageId'), ({ messageId }) => messagesService.attachmentsOf(messageId)),
  MESSAGES_SEND: checked(
    strings('lineId', 'toPhone', 'body').extend({
      mediaUrls: several.optional(),
      sendAt: z.string().optional(),
      fileIds: several.optional(),
    }),
    ({ lineId, toPhone, body, mediaUrls, sendAt, fileIds }) =>
      messagesService.send(lineId, toPhone, body, mediaUrls, sendAt, fileIds),
  ),
  MESSAGES_KEEP_FILE: checked(file, (given) => messagesService.keepFile(given)),
  MESSAGES_COUNT_UNSENT: () => messagesService.countUnsent(),
  MESSAGES_COUNT_SCHEDULED: checked(ofLine, ({ lineId }) => messagesService.countScheduled(lineId)),
  MESSAGES_CANCEL_SCHEDULED: checked(z.string(), (messageId) => messagesService.cancelScheduled(messageId)),
  MESSAGES_CANCEL_SCHEDULED_MANY: checked(ofLine.extend({ telnyxIds: several }), ({ lineId, telnyxIds }) =>
    messagesService.cancelScheduledMany(lineId, telnyxIds),
  ),
  MESSAGES_RETRY_FAILED: checked(
    z.object({ messageId: z.string().optional(), unasked: z.boolean().optional() }).optional(),
    (options) => messagesService.retryFailed(options),
  ),
  MESSAGES_OPT_OUT_HINTS: () => messagesService.optOutHints(),
  MESSAGES_OPT_OUT_HANDLED: checked(conversation.extend({ handled: z.boolean() }), ({ conversationId, handled }) =>
    messagesService.markOptOutHandled(conversationId, handled),
  ),
  MESSAGES_SAVE_ATTACHMENT: checked(file, ({ data_b64, mime, filename }) =>
    messagesService.saveAttachment(data_b64, mime, filename),
  ),
  MESSAGES_OPEN_ATTACHMENT: checked(file, ({ data_b64, mime, filename }) =>
    messagesService.openAttachment(data_b64, mime, filename),
  ),

  LINKS_PREVIEW: checked(strings('url'), ({ url }) => linkPreviewService.preview(url)),
  LINKS_OPEN: checked(strings('url'), ({ url }) => linkPreviewService.open(url)),
}
