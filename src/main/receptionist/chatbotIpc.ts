import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { chatbot } from '#shared/ipcChannels/receptionist.ts'
import { textOf } from '#shared/read.ts'

const service = async () => (await import('./chatbotService.ts')).chatbotService

export const chatbotHandlers: HandlersOf<Pick<typeof chatbot, 'getSessions' | 'getSessionMessages' | 'getContacts'>> = {
  CHATBOT_GET_SESSIONS: async () => (await service()).getSessions(),
  CHATBOT_GET_SESSION_MESSAGES: async ({ sessionId }) => (await service()).getSessionMessages(textOf(sessionId)),
  CHATBOT_GET_CONTACTS: async () => (await service()).getContacts(),
}
