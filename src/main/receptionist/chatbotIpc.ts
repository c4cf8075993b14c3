/*
 * Connects the chat channels to the chat service and the picture uploads. Input is checked before
 * the service is even loaded: unknown keys are refused, and so are empty ids for sessions and
 * contacts.
 */
import { z } from 'zod'

import { filledRecord } from '#main/ipc/filledRecord.ts'
import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import type { chatbot } from '#shared/ipcChannels/receptionist.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'

/**
 * The import waits for the first call, so registering the handlers doesn't load the service with
 * its database and session modules. Later calls get the same module instance.
 */
const service = async () => (await import('./chatbotService.ts')).chatbotService
const images = async () => (await import('./chatbotService.ts')).chatImages

/**
 * Checks the form only, that dataB64 is Base64. Type and size are checked by the upload, once the
 * bytes are decoded.
 */
const picture = z.strictObject({ mime: z.string(), dataB64: z.base64() })

export const chatbotHandlers: HandlersOf<typeof chatbot> = {
  CHATBOT_GET_CONFIG: async () => (await service()).getConfig(),
  CHATBOT_UPDATE_CONFIG: checked(z.strictObject({ config: filledRecord<ChatWidgetConfig>() }), async ({ config }) =>
    (await service()).updateConfig(config),
  ),
  CHATBOT_GET_SESSIONS: async () => (await service()).getSessions(),
  CHATBOT_GET_SESSION_MESSAGES: checked(z.strictObject({ sessionId: z.string().min(1) }), async ({ sessionId }) =>
    (await service()).getSessionMessages(sessionId),
  ),
  CHATBOT_GET_CONTACTS: async () => (await service()).getContacts(),
  CHATBOT_MARK_CONTACTS_SEEN: checked(z.strictObject({ ids: z.array(z.string().min(1)) }), async ({ ids }) =>
    (await service()).markContactsSeen(ids),
  ),
  CHATBOT_MARK_CONTACT_DONE: checked(
    z.strictObject({ id: z.string().min(1), done: z.boolean() }),
    async ({ id, done }) => (await service()).markContactDone(id, done),
  ),
  CHATBOT_UPLOAD_AVATAR: checked(picture, async (file) => (await images()).uploadAvatar(file)),
  CHATBOT_REMOVE_AVATAR: async () => (await images()).removeAvatar(),
  CHATBOT_UPLOAD_LOGO: checked(picture, async (file) => (await images()).uploadLogo(file)),
  CHATBOT_REMOVE_LOGO: async () => (await images()).removeLogo(),
}
