import { standings } from '#main/calls/feed/callFeedService.ts'
import { people } from '#main/contacts/peopleService.ts'
import { putToStorage } from '#main/core/api/fileStorage.ts'
import { getDb } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { forgetSettled, keepSettled, settledAmong } from '#main/lines/feed/settledStore.ts'
import { cleanEmail, type WebChatContact } from '#shared/messages/webChat.ts'

import { createChatbotCore } from './chatbotCore.ts'
import { createChatImages } from './chatImagesCore.ts'

/** Kivo sees no emails, and no calls from other phones, but whoever made them can change the client's status. */
async function contactedAt({ phone, email }: Pick<WebChatContact, 'phone' | 'email'>): Promise<number> {
  const found = [
    ...(await people.findAllByPhone(phone ?? '')),
    ...(await people.findAllByEmail(cleanEmail(email) ?? '')),
  ]
  return Math.max(
    0,
    ...found
      .filter(({ status, status_source }) => status !== 'new' && status_source === 'person')
      .map(({ status_changed_at }) => Date.parse(status_changed_at)),
  )
}

export const chatbotService = createChatbotCore({
  request: signedInRequest,
  settledAmong: (ids, mark) => settledAmong(getDb(), ids, mark),
  settle: (id, mark) => void keepSettled(getDb(), id, runtime().now(), mark),
  unsettle: (id) => forgetSettled(getDb(), id),
  standings,
  contactedAt: (visitor) => contactedAt(visitor).catch(() => 0),
})
export const chatImages = createChatImages({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
