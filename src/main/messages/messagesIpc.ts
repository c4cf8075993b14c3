import { textOr, textsIn, type HandlersOf } from '#main/ipc/handlers.ts'
import type { conversations, messages } from '#shared/ipcChannels/messages.ts'

import { messagesService } from './messagesService.ts'

export const messageHandlers: HandlersOf<{ conversations: typeof conversations; messages: typeof messages }> = {
  CONVERSATIONS_LIST: ({ lineId }) => messagesService.listConversations(textOr(lineId, '')),
  CONVERSATIONS_LIST_ALL: () => messagesService.listAllConversations(),
  CONVERSATIONS_GET: ({ conversationId }) => messagesService.getConversation(textOr(conversationId, '')),
  CONVERSATIONS_MARK_READ: ({ conversationId }) => messagesService.markConversationRead(textOr(conversationId, '')),
  CONVERSATIONS_UNREAD_TOTAL: () => messagesService.getTotalUnread(),
  CONVERSATIONS_UNREAD_LINE: ({ lineId }) => messagesService.getLineUnread(textOr(lineId, '')),
  CONVERSATIONS_PREVIEWS: () => messagesService.conversationPreviews(),

  MESSAGES_LIST: ({ conversationId, ...page }) => messagesService.listMessages(textOr(conversationId, ''), page),
  MESSAGES_LIST_DECRYPTED: ({ conversationId, ...page }) =>
    messagesService.listDecryptedMessages(textOr(conversationId, ''), page),
  MESSAGES_SEND: ({ lineId, toPhone, body, mediaUrls, sendAt }) =>
    messagesService.send(
      textOr(lineId, ''),
      textOr(toPhone, ''),
      textOr(body, ''),
      textsIn(mediaUrls),
      textOr(sendAt, null),
    ),
  MESSAGES_CANCEL_SCHEDULED: (messageId) => messagesService.cancelScheduled(textOr(messageId, '')),
  MESSAGES_CANCEL_SCHEDULED_MANY: ({ lineId, telnyxIds }) =>
    messagesService.cancelScheduledMany(textOr(lineId, ''), textsIn(telnyxIds)),
  MESSAGES_UPLOAD_MEDIA: ({ lineId, data_b64, mime, filename }) =>
    messagesService.uploadMedia(textOr(lineId, ''), data_b64, mime, filename),
  MESSAGES_RETRY_FAILED: (options) =>
    messagesService.retryFailed({ messageId: textOr(options?.messageId, ''), unasked: options?.unasked === true }),
  MESSAGES_OPT_OUT_HINTS: () => messagesService.optOutHints(),
  MESSAGES_OPT_OUT_HANDLED: ({ conversationId, handled }) =>
    messagesService.markOptOutHandled(textOr(conversationId, ''), handled !== false),
  MESSAGES_SAVE_ATTACHMENT: ({ data_b64, mime, filename }) =>
    messagesService.saveAttachment(data_b64, textOr(mime, ''), textOr(filename, '')),
  MESSAGES_OPEN_ATTACHMENT: ({ data_b64, mime, filename }) =>
    messagesService.openAttachment(data_b64, textOr(mime, ''), textOr(filename, '')),
}
