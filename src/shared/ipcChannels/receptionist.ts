/*
 * Declares the calls for the AI receptionist, call screening, the website chat and the crisis
 * settings of a line. Settings that belong to one line carry its `lineId` in the payload, while
 * the chat and the practice's knowledge are addressed without one. Reads and saves often answer
 * with different types, so the result of a save can't simply take the place of what was read.
 * `lines` is also the name of an export in `practice.ts`, so a module that imports both has to
 * rename one.
 */
import type { ScreeningConfig, ScreeningState } from '#shared/calls/callScreening.ts'
import type { CrisisConfig, CrisisTestStatus } from '#shared/calls/crisis.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import type { ChatImageRemoval } from '#shared/messages/chatPictures.ts'
import type { ChatWidgetConfig, WebChatContact, WebChatMessage, WebChatSession } from '#shared/messages/webChat.ts'
import type {
  AiAssistantConfig,
  AiTransferOptions,
  KnowledgeAnswer,
  LineFaq,
  PracticeKnowledge,
} from '#shared/practice/receptionist.ts'
import type { Newest } from '#shared/values/newest.ts'

import { asGiven, call } from './define.ts'

/**
 * `config` may be null, but `save` gives a full configuration back. `knowledge` and
 * `saveKnowledge` answer with different types, so the two results aren't interchangeable. `addFaq`
 * resolves with nothing, not even an id, though `updateFaq` and `removeFaq` need a `faqId`. For
 * `faqs`, null and an empty list mean different things, so test for null before looking at the
 * length.
 */
export const aiPanel = {
  config: call('AIPANEL_CONFIG', (lineId: string) => ({ lineId })).gives<AiAssistantConfig | null>(),
  save: call('AIPANEL_SAVE', (lineId: string, config: Newest<AiAssistantConfig>) => ({
    lineId,
    config,
  })).gives<AiAssistantConfig>(),
  knowledge: call('AIPANEL_KNOWLEDGE').gives<KnowledgeAnswer>(),
  saveKnowledge: call('AIPANEL_SAVE_KNOWLEDGE', (patch: PracticeKnowledge) => ({ patch })).gives<PracticeKnowledge>(),
  /** Null for someone who may not see them. */
  faqs: call('AIPANEL_FAQS', (lineId: string) => ({ lineId })).gives<LineFaq[] | null>(),
  addFaq: call('AIPANEL_ADD_FAQ', (lineId: string, question: string, answer: string) => ({
    lineId,
    question,
    answer,
  })).gives<void>(),
  updateFaq: call('AIPANEL_UPDATE_FAQ', (lineId: string, faqId: string, question: string, answer: string) => ({
    lineId,
    faqId,
    question,
    answer,
  })).gives<void>(),
  removeFaq: call('AIPANEL_REMOVE_FAQ', (lineId: string, faqId: string) => ({ lineId, faqId })).gives<void>(),
  /** Null where the service has no transfers. */
  transferOptions: call('AIPANEL_TRANSFER_OPTIONS', (lineId: string) => ({ lineId })).gives<AiTransferOptions | null>(),
}

/**
 * `get` answers with a `ScreeningState` and `save` with the bare `ScreeningConfig`, so after
 * saving, a page that holds the state can't replace it with the answer.
 */
export const callScreening = {
  /** Null for a line without call screening. */
  get: call('CALL_SCREENING_GET', (lineId: string) => ({ lineId })).gives<ScreeningState | null>(),
  save: call('CALL_SCREENING_SAVE', (lineId: string, config: Newest<ScreeningConfig>) => ({
    lineId,
    config,
  })).gives<ScreeningConfig>(),
}

/**
 * None of these calls names a line. `updateConfig` takes a whole configuration rather than a
 * partial one, so start from the one that was read and change it. `markContactDone` works both
 * ways: `done: false` asks for the mark to be taken back. An uploaded avatar comes back with the
 * fixed id `custom` beside its address, an uploaded logo with the address alone.
 */
export const chatbot = {
  /** Null from a service without a record. */
  getConfig: call('CHATBOT_GET_CONFIG').gives<ChatWidgetConfig | null>(),
  updateConfig: call('CHATBOT_UPDATE_CONFIG', (config: ChatWidgetConfig) => ({ config })).gives<ChatWidgetConfig>(),
  getSessions: call('CHATBOT_GET_SESSIONS').gives<WebChatSession[]>(),
  getSessionMessages: call('CHATBOT_GET_SESSION_MESSAGES', (sessionId: string) => ({ sessionId })).gives<
    WebChatMessage[]
  >(),
  getContacts: call('CHATBOT_GET_CONTACTS').gives<WebChatContact[]>(),
  markContactsSeen: call('CHATBOT_MARK_CONTACTS_SEEN', (ids: string[]) => ({ ids })).gives<void>(),
  markContactDone: call('CHATBOT_MARK_CONTACT_DONE', (id: string, done: boolean) => ({ id, done })).gives<void>(),
  uploadAvatar: call('CHATBOT_UPLOAD_AVATAR', asGiven<PictureFile>).gives<{ url: string; avatar_id: 'custom' }>(),
  removeAvatar: call('CHATBOT_REMOVE_AVATAR').gives<ChatImageRemoval>(),
  removeLogo: call('CHATBOT_REMOVE_LOGO').gives<ChatImageRemoval>(),
  uploadLogo: call('CHATBOT_UPLOAD_LOGO', asGiven<PictureFile>).gives<{ url: string }>(),
}

/**
 * `update` sends the same type as `aiPanel.saveKnowledge`, but on another channel and under the
 * key `data` instead of `patch`, so the two payloads can't be swapped.
 */
export const aiKnowledge = {
  get: call('AI_KNOWLEDGE_GET').gives<PracticeKnowledge>(),
  update: call('AI_KNOWLEDGE_UPDATE', (data: PracticeKnowledge) => ({ data })).gives<PracticeKnowledge>(),
}

/** Methods of the area `lines`. */
export const lines = {
  getAiAssistant: call('LINES_GET_AI_ASSISTANT', (lineId: string) => ({ lineId })),
  updateAiAssistant: call('LINES_UPDATE_AI_ASSISTANT', (lineId: string, config: Newest<object>) => ({
    lineId,
    config,
  })),
  getCrisis: call('LINES_GET_CRISIS', (lineId: string) => ({ lineId })).gives<{
    /**
     * Reading wraps the configuration together with the flag below, while `updateCrisis` answers
     * with the configuration alone. A page that shows the flag has to keep it from the read when
     * it takes over the saved result.
     */
    config: CrisisConfig
    /** A test number is rung in place of 988. */
    lifeline_stand_in: boolean
  }>(),
  updateCrisis: call('LINES_UPDATE_CRISIS', (lineId: string, config: Newest<CrisisConfig>) => ({
    lineId,
    config,
  })).gives<CrisisConfig>(),
  startCrisisTest: call('LINES_START_CRISIS_TEST', (lineId: string) => ({ lineId })).gives<{ test_id: string }>(),
  getCrisisTest: call('LINES_GET_CRISIS_TEST', (lineId: string, testId: string) => ({
    lineId,
    testId,
  })).gives<CrisisTestStatus>(),
  getAiLearning: call('LINES_GET_AI_LEARNING', (lineId: string) => ({ lineId })),
  submitAiFeedback: call('LINES_SUBMIT_AI_FEEDBACK', (lineId: string, feedback: object) => ({
    lineId,
    feedback,
  })).gives<void>(),
  addAiFaq: call('LINES_ADD_AI_FAQ', (lineId: string, question: string, answer: string, category?: string) => ({
    lineId,
    question,
    answer,
    category,
  })).gives<void>(),
  removeAiFaq: call('LINES_REMOVE_AI_FAQ', (lineId: string, faqId: string) => ({ lineId, faqId })).gives<void>(),
}
