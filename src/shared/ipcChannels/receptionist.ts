import type { PictureFile } from '#shared/pictureFile.ts'
import type { WebChatContact, WebChatMessage, WebChatSession } from '#shared/webChat.ts'

import { asGiven, call } from './define.ts'

export const aiPanel = {
  config: call('AIPANEL_CONFIG', (lineId: string) => ({ lineId })),
  save: call('AIPANEL_SAVE', (lineId: string, config: unknown) => ({ lineId, config })),
  knowledge: call('AIPANEL_KNOWLEDGE'),
  saveKnowledge: call('AIPANEL_SAVE_KNOWLEDGE', (patch: unknown) => ({ patch })),
  faqs: call('AIPANEL_FAQS', (lineId: string) => ({ lineId })),
  addFaq: call('AIPANEL_ADD_FAQ', (lineId: string, question: string, answer: string) => ({ lineId, question, answer })),
  updateFaq: call('AIPANEL_UPDATE_FAQ', (lineId: string, faqId: string, question: string, answer: string) => ({
    lineId,
    faqId,
    question,
    answer,
  })),
  removeFaq: call('AIPANEL_REMOVE_FAQ', (lineId: string, faqId: string) => ({ lineId, faqId })),
  transferOptions: call('AIPANEL_TRANSFER_OPTIONS', (lineId: string) => ({ lineId })),
}

export const callScreening = {
  get: call('CALL_SCREENING_GET', (lineId: string) => ({ lineId })),
  save: call('CALL_SCREENING_SAVE', (lineId: string, config: unknown) => ({ lineId, config })),
}

export const chatbot = {
  getConfig: call('CHATBOT_GET_CONFIG'),
  updateConfig: call('CHATBOT_UPDATE_CONFIG', (config: unknown) => ({ config })),
  getSessions: call('CHATBOT_GET_SESSIONS').gives<WebChatSession[]>(),
  getSessionMessages: call('CHATBOT_GET_SESSION_MESSAGES', (sessionId: string) => ({ sessionId })).gives<
    WebChatMessage[]
  >(),
  getContacts: call('CHATBOT_GET_CONTACTS').gives<WebChatContact[]>(),
  uploadAvatar: call('CHATBOT_UPLOAD_AVATAR', asGiven<PictureFile>),
  removeAvatar: call('CHATBOT_REMOVE_AVATAR'),
  removeLogo: call('CHATBOT_REMOVE_LOGO'),
  uploadLogo: call('CHATBOT_UPLOAD_LOGO', asGiven<PictureFile>),
}

export const aiKnowledge = {
  get: call('AI_KNOWLEDGE_GET'),
  update: call('AI_KNOWLEDGE_UPDATE', (data: unknown) => ({ data })),
}
