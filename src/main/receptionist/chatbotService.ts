/*
 * Wires the chat core and the picture uploads to the signed-in request, the local store of marks,
 * the call standings, file storage and the session guard.
 */
import { standings } from '#main/calls/feed/callFeedService.ts'
import { putToStorage } from '#main/core/api/fileStorage.ts'
import { getDb } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { forgetSettled, keepSettled, settledAmong } from '#main/lines/feed/settledStore.ts'

import { createChatbotCore } from './chatbotCore.ts'
import { createChatImages } from './chatImagesCore.ts'

export const chatbotService = createChatbotCore({
  request: signedInRequest,
  // The database is fetched at each call, not while the module loads.
  settledAmong: (ids, mark) => settledAmong(getDb(), ids, mark),
  // The mark is stored with the current time; void drops the result, as settle promises none.
  settle: (id, mark) => void keepSettled(getDb(), id, runtime().now(), mark),
  unsettle: (id) => forgetSettled(getDb(), id),
  standings,
})
export const chatImages = createChatImages({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
