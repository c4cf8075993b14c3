import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { conversations, links, messages } from '#shared/ipcChannels/messages.ts'
import { numberOrNull, textOf, textOr, textsIn } from '#shared/read.ts'

import { linkPreviewService } from './links/linkPreviewService.ts'
import { messagesService } from './messagesService.ts'

export const messageHandlers: HandlersOf<{
  conversations: typeof conversations
  messages: typeof messages
  links: typeof links
}> = {
  CONVERSATIONS_LIST: ({ lineId }) => messagesService.listConversations(textOf(lineId)),
  CONVERSATIONS_LIST_ALL: () => messagesService.listAllConversations(),
  CONVERSATIONS_GET: ({ conversationId }) => messagesService.getConversation(textOf(conversationId)),
  CONVERSATIONS_MARK_READ: ({ conversationId, until }) =>
    messagesService.markConversationRead(textOf(conversationId), numberOrNull(until) ?? undefined),
  CONVERSATIONS_UNREAD_TOTAL: () => messagesService.getTotalUnread(),
  CONVERSATIONS_UNREAD_LINE: ({ lineId }) => messagesService.getLineUnread(textOf(lineId)),
  CONVERSATIONS_PREVIEWS: () => messagesService.conversationPreviews(),
  CONVERSATIONS_CHANGES: ({ cursor }) => messagesService.conversationChanges(cursor),

  MESSAGES_LIST: ({ conversationId, ...page }) => messagesService.listMessages(textOf(conversationId), page),
  MESSAGES_LIST_DECRYPTED: ({ conversationId, ...page }) =>
    messagesService.listDecryptedMessages(textOf(conversationId), page),
  MESSAGES_ATTACHMENTS: ({ messageId }) => messagesService.attachmentsOf(textOf(messageId)),
  MESSAGES_SEND: ({ lineId, toPhone, body, mediaUrls, sendAt, fileIds }) =>
    messagesService.send(
      textOf(lineId),
      textOf(toPhone),
      textOf(body),
      textsIn(mediaUrls),
      textOr(sendAt, null),
      textsIn(fileIds),
    ),
  MESSAGES_KEEP_FILE: ({ data_b64, mime, filename }) =>
    messagesService.keepFile({ data_b64: textOf(data_b64), mime: textOf(mime), filename: textOf(filename) }),
  MESSAGES_COUNT_UNSENT: () => messagesService.countUnsent(),
  MESSAGES_COUNT_SCHEDULED: ({ lineId }) => messagesService.countScheduled(textOf(lineId)),
  MESSAGES_CANCEL_SCHEDULED: (messageId) => messagesService.cancelScheduled(textOf(messageId)),
  MESSAGES_CANCEL_SCHEDULED_MANY: ({ lineId, telnyxIds }) =>
    messagesService.cancelScheduledMany(textOf(lineId), textsIn(telnyxIds)),
  MESSAGES_UPLOAD_MEDIA: ({ lineId, data_b64, mime, filename }) =>
    messagesService.uploadMedia(textOf(lineId), data_b64, mime, filename),
  MESSAGES_RETRY_FAILED: (options) =>
    messagesService.retryFailed({ messageId: textOf(options?.messageId), unasked: options?.unasked === true }),
  MESSAGES_OPT_OUT_HINTS: () => messagesService.optOutHints(),
  MESSAGES_OPT_OUT_HANDLED: ({ conversationId, handled }) =>
    messagesService.markOptOutHandled(textOf(conversationId), handled !== false),
  MESSAGES_SAVE_ATTACHMENT: ({ data_b64, mime, filename }) =>
    messagesService.saveAttachment(data_b64, textOf(mime), textOf(filename)),
  MESSAGES_OPEN_ATTACHMENT: ({ data_b64, mime, filename }) =>
    messagesService.openAttachment(data_b64, textOf(mime), textOf(filename)),

  LINKS_PREVIEW: ({ url }) => linkPreviewService.preview(url),
  LINKS_OPEN: ({ url }) => linkPreviewService.open(url),
}
