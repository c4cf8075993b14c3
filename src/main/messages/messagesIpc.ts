/*
 * Answers the screens' requests about conversations, messages and links. Where a request carries
 * input, a zod schema describes it and the handler passes the values on to messagesService or
 * linkPreviewService; requests without input go straight through. No state is kept here. The one
 * conversion is for attachments, which are Blobs towards the screens but base64 in the service.
 */
import { z } from 'zod'

import { checked, optionalNumber, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { conversations, links, messages } from '#shared/ipcChannels/messages.ts'

import { linkPreviewService } from './links/linkPreviewService.ts'
import { messagesService } from './messagesService.ts'

/**
 * These shared pieces are built once and widened with extend, which returns a new schema and
 * leaves the shared one as it is.
 */
const ofLine = strings('lineId')
const conversation = strings('conversationId')
/**
 * A plain object of fields rather than a schema, so that it can be spread into extend for both
 * kinds of message list.
 */
const page = { limit: optionalNumber, offset: optionalNumber }
/**
 * A file to keep comes as base64 already, unlike the Blob in the next schema, so it is passed on
 * unchanged.
 */
const kept = strings('data_b64', 'mime', 'filename')
const attached = strings('mime', 'filename').extend({ file: z.instanceof(Blob) })
const several = z.array(z.string())

/**
 * Holds the whole file in memory, and base64 makes it about a third longer: 3 bytes become 4
 * characters. The Blob's own type is lost here, which is why mime travels beside the file.
 */
const base64Of = async (file: Blob) => Buffer.from(await file.arrayBuffer()).toString('base64')

/**
 * Some service methods take their values by position, as send does with seven. Its mediaUrls and
 * fileIds are both optional lists of strings, so the type check may not notice if the two are
 * swapped.
 */
export const messageHandlers: HandlersOf<{
  conversations: typeof conversations
  messages: typeof messages
  links: typeof links
}> = {
  CONVERSATIONS_LIST: checked(ofLine, ({ lineId }) => messagesService.listConversations(lineId)),
  CONVERSATIONS_LIST_ALL: () => messagesService.listAllConversations(),
  CONVERSATIONS_GET: checked(conversation, ({ conversationId }) => messagesService.getConversation(conversationId)),
  CONVERSATIONS_MARK_READ: checked(
    conversation.extend({ until: optionalNumber, done: z.boolean().optional() }),
    ({ conversationId, until, done }) => messagesService.markConversationRead(conversationId, until, done),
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
  MESSAGES_ATTACHMENTS: checked(strings('messageId'), async ({ messageId }) => {
    const files = await messagesService.attachmentsOf(messageId)
    // Takes the base64 out of the answer and puts a Blob in its place; the other fields stay. The
    // Blob is given the mime, since its type would otherwise be empty.
    return files.map(({ data_b64, ...about }) => ({
      ...about,
      file: new Blob([Buffer.from(data_b64, 'base64')], { type: about.mime }),
    }))
  }),
  MESSAGES_SEND: checked(
    strings('lineId', 'toPhone', 'body').extend({
      mediaUrls: several.optional(),
      sendAt: z.string().optional(),
      fileIds: several.optional(),
      isReply: z.boolean().optional(),
    }),
    ({ lineId, toPhone, body, mediaUrls, sendAt, fileIds, isReply }) =>
      messagesService.send(lineId, toPhone, body, mediaUrls, sendAt, fileIds, isReply),
  ),
  MESSAGES_KEEP_FILE: checked(kept, (given) => messagesService.keepFile(given)),
  MESSAGES_LAST_CONTACT_AT: checked(z.strictObject({ phones: several, since: z.number() }), ({ phones, since }) =>
    messagesService.lastContactAt(phones, since),
  ),
  MESSAGES_STILL_OPEN: () => messagesService.stillOpenTexts(),
  MESSAGES_UNREACHED: () => messagesService.unreachedByTexts(),
  MESSAGES_TEXTS_DONE: checked(several, (ids) => messagesService.markTextsDone(ids)),
  // Gives one number without asking for a line, while the count of scheduled texts below is asked
  // for by line and can be null.
  MESSAGES_COUNT_UNSENT: () => messagesService.countUnsent(),
  MESSAGES_COUNT_SCHEDULED: checked(ofLine, ({ lineId }) => messagesService.countScheduled(lineId)),
  MESSAGES_LIST_SCHEDULED: () => messagesService.listScheduled(),
  MESSAGES_CANCEL_SCHEDULED: checked(z.string(), (messageId) => messagesService.cancelScheduled(messageId)),
  MESSAGES_CANCEL_SCHEDULED_MANY: checked(ofLine.extend({ telnyxIds: several }), ({ lineId, telnyxIds }) =>
    messagesService.cancelScheduledMany(lineId, telnyxIds),
  ),
  MESSAGES_RETRY_FAILED: checked(
    z.object({ messageId: z.string().optional(), unasked: z.boolean().optional() }).optional(),
    (options) => messagesService.retryFailed(options),
  ),
  MESSAGES_OPT_OUT_HINTS: () => messagesService.optOutHints(),
  MESSAGES_OPT_OUT_HANDLED: checked(
    z.object({ messageIds: several, handled: z.boolean() }),
    ({ messageIds, handled }) => messagesService.markOptOutHandled(messageIds, handled),
  ),
  MESSAGES_SAVE_ATTACHMENT: checked(attached, async ({ file, mime, filename }) =>
    messagesService.saveAttachment(await base64Of(file), mime, filename),
  ),
  MESSAGES_OPEN_ATTACHMENT: checked(attached, async ({ file, mime, filename }) =>
    messagesService.openAttachment(await base64Of(file), mime, filename),
  ),

  LINKS_PREVIEW: checked(strings('url'), ({ url }) => linkPreviewService.preview(url)),
  LINKS_OPEN: checked(strings('url'), ({ url }) => linkPreviewService.open(url)),
}
