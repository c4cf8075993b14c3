/*
 * Calls the handlers of three IPC areas with arguments they must refuse. The tables are merged
 * into one, so a row needs just a channel name and an argument. No service is faked, because a
 * refusal has to come before a service is loaded.
 */
import { expect, test } from 'vitest'

import { lineHandlers } from '#main/lines/linesIpc.ts'
import { defaultScreeningConfig } from '#shared/calls/callScreening.ts'

import { chatbotHandlers } from './chatbotIpc.ts'
import { receptionistHandlers } from './receptionistIpc.ts'

const lineId = 'line-1'
/**
 * Only `categories` is taken out, so this row shows that a partly filled config is refused too.
 */
const { categories: _categories, ...withoutCategories } = defaultScreeningConfig()

// Sent on, each of these would reach another record's path or erase what the service stores.
test.each([
  ['AIPANEL_SAVE', { lineId: '', config: { enabled: true } }],
  ['AIPANEL_SAVE', { lineId, config: [] }],
  ['AIPANEL_SAVE', { lineId, config: {} }],
  ['AIPANEL_SAVE_KNOWLEDGE', { patch: null }],
  ['AIPANEL_REMOVE_FAQ', { lineId, faqId: '' }],
  ['AIPANEL_REMOVE_FAQ', { lineId, faqId: '../faq' }],
  ['AIPANEL_ADD_FAQ', { lineId, question: 'Open?', answer: ' ' }],
  ['AI_KNOWLEDGE_UPDATE', { data: undefined }],
  ['LINES_UPDATE_AI_ASSISTANT', { lineId, config: {} }],
  ['LINES_UPDATE_FORWARDING', { lineId, rule: null }],
  ['LINES_UPDATE_CRISIS', { lineId, config: { mode: 'oncall_then_988' } }],
  ['CALL_SCREENING_SAVE', { lineId, config: withoutCategories }],
  ['CALL_SCREENING_GET', { lineId: 'a/b' }],
  ['CHATBOT_UPDATE_CONFIG', { config: 'off' }],
  ['CHATBOT_GET_SESSION_MESSAGES', { sessionId: '' }],
])('%s sends nothing for %j', (name, argument) => {
  const handlers: Record<string, unknown> = { ...lineHandlers, ...receptionistHandlers, ...chatbotHandlers }
  const handler = handlers[name] as (argument: unknown) => unknown
  // The call isn't awaited: the check must throw at once, and a promise that rejects later would
  // fail this test.
  expect(() => handler(argument)).toThrow(/invalid|too small/i)
})
