import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { secureChat } from '#shared/ipcChannels/messages.ts'
import { numberOrNull, textOf } from '#shared/read.ts'

export const loadSecureChat = async () => (await import('./secureChatService.ts')).secureChatService

export const secureChatHandlers: HandlersOf<typeof secureChat> = {
  SECURE_CHAT_CREATE_SESSION: async ({ lineId, patientPhone, patientEmail }) =>
    (await loadSecureChat()).createSession(textOf(lineId), textOf(patientPhone), textOf(patientEmail)),
  SECURE_CHAT_SEND_INVITE_SMS: async ({ inviteUrl }) => (await loadSecureChat()).sendInviteSms(textOf(inviteUrl)),
  SECURE_CHAT_LIST_SESSIONS: async ({ lineId }) => (await loadSecureChat()).listSessions(textOf(lineId)),
  SECURE_CHAT_CLOSE_SESSION: async ({ sessionId }) => (await loadSecureChat()).closeSession(textOf(sessionId)),
  SECURE_CHAT_SEND_MESSAGE: async ({ sessionId, body }) =>
    (await loadSecureChat()).sendMessage(textOf(sessionId), textOf(body)),
  SECURE_CHAT_LIST_MESSAGES: async ({ sessionId, cursor }) =>
    (await loadSecureChat()).listMessages(textOf(sessionId), textOf(cursor)),
  SECURE_CHAT_MARK_READ: async ({ sessionId, until }) =>
    typeof sessionId === 'string' ? (await loadSecureChat()).markRead(sessionId, numberOrNull(until) ?? undefined) : 0,
  SECURE_CHAT_GET_IMAGE: async ({ sessionId, messageId }) =>
    (await loadSecureChat()).getImage(textOf(sessionId), textOf(messageId)),
  SECURE_CHAT_SAVE_IMAGE: async ({ sessionId, messageId, password }) =>
    (await loadSecureChat()).saveImage(textOf(sessionId), textOf(messageId), textOf(password)),
  SECURE_CHAT_QUEUE_IMAGE: async ({ sessionId, image, caption }) =>
    (await loadSecureChat()).queueImage(textOf(sessionId), image, textOf(caption)),
  SECURE_CHAT_SEND_QUEUED_IMAGE: async ({ sessionId, messageId }) =>
    (await loadSecureChat()).sendQueuedImage(textOf(sessionId), textOf(messageId)),
}
