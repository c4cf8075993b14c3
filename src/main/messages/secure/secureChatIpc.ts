/*
 * Maps the secure chat channels to handlers that check their arguments and pass them on to the
 * chat service. The service is imported inside the call, so registering the handlers doesn't load
 * it by itself. Results and errors of the service go back through the handler unchanged, apart
 * from the photo bytes, which are unpacked here first.
 */
import { z } from 'zod'

import { checked, optionalNumber, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { secureChat } from '#shared/ipcChannels/messages.ts'
import type { PreparedImage } from '#shared/messages/secureChat.ts'

/**
 * Node keeps a module after its first import, so later calls resolve to the same service, with the
 * same caches. The first import also runs the module's top-level code, which builds the service.
 */
export const loadSecureChat = async () => (await import('./secureChatService.ts')).secureChatService

const session = strings('sessionId')
const message = strings('sessionId', 'messageId')

export const secureChatHandlers: HandlersOf<typeof secureChat> = {
  SECURE_CHAT_CREATE_SESSION: checked(
    strings('lineId', 'patientPhone').extend({ patientEmail: z.string().optional() }),
    async ({ lineId, patientPhone, patientEmail = '' }) =>
      (await loadSecureChat()).createSession(lineId, patientPhone, patientEmail),
  ),
  SECURE_CHAT_SEND_INVITE_SMS: checked(strings('inviteUrl'), async ({ inviteUrl }) =>
    (await loadSecureChat()).sendInviteSms(inviteUrl),
  ),
  SECURE_CHAT_LIST_SESSIONS: checked(strings('lineId'), async ({ lineId }) =>
    (await loadSecureChat()).listSessions(lineId),
  ),
  SECURE_CHAT_CLOSE_SESSION: checked(session, async ({ sessionId }) =>
    (await loadSecureChat()).closeSession(sessionId),
  ),
  SECURE_CHAT_SEND_MESSAGE: checked(session.extend({ body: z.string() }), async ({ sessionId, body }) =>
    (await loadSecureChat()).sendMessage(sessionId, body),
  ),
  SECURE_CHAT_LIST_MESSAGES: checked(session.extend({ cursor: z.string().optional() }), async ({ sessionId, cursor }) =>
    (await loadSecureChat()).listMessages(sessionId, cursor),
  ),
  SECURE_CHAT_MARK_READ: checked(session.extend({ until: optionalNumber }), async ({ sessionId, until }) =>
    (await loadSecureChat()).markRead(sessionId, until),
  ),
  SECURE_CHAT_GET_IMAGE: checked(message, async ({ sessionId, messageId }) =>
    (await loadSecureChat()).getImage(sessionId, messageId),
  ),
  SECURE_CHAT_SAVE_IMAGE: checked(
    message.extend({ password: z.string() }),
    async ({ sessionId, messageId, password }) => (await loadSecureChat()).saveImage(sessionId, messageId, password),
  ),
  SECURE_CHAT_QUEUE_IMAGE: checked(
    session.extend({ image: recordOfType<PreparedImage>(), caption: z.string().optional() }),
    async ({ sessionId, image: { file, ...image }, caption = '' }) => {
      // The service works on a Buffer, so the bytes are copied out of the Blob. A file that is no
      // Blob becomes an empty Buffer instead of an error here, which leaves the zero-length photo
      // to queueImage.
      const bytes = file instanceof Blob ? Buffer.from(await file.arrayBuffer()) : Buffer.alloc(0)
      return (await loadSecureChat()).queueImage(sessionId, { ...image, bytes }, caption)
    },
  ),
  // The two counts take no arguments, so there is nothing to check.
  SECURE_CHAT_COUNT_UNSENT: async () => (await loadSecureChat()).countUnsent(),
  SECURE_CHAT_COUNT_PHOTOS: async () => (await loadSecureChat()).countPhotos(),
  SECURE_CHAT_SEND_QUEUED_IMAGE: checked(message, async ({ sessionId, messageId }) =>
    (await loadSecureChat()).sendQueuedImage(sessionId, messageId),
  ),
}
