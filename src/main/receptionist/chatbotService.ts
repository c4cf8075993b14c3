import { putToStorage } from '#main/core/api/fileStorage.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createChatbotCore } from './chatbotCore.ts'
import { createChatImages } from './chatImagesCore.ts'

export const chatbotService = createChatbotCore({ request: signedInRequest })
export const chatImages = createChatImages({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
