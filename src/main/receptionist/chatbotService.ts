import { standings } from '#main/calls/feed/callFeedService.ts'
import { newPayload } from '#main/contacts/contactPayload.ts'
import { contactLookups } from '#main/contacts/contactsService.ts'
import { people } from '#main/contacts/peopleService.ts'
import { putToStorage } from '#main/core/api/fileStorage.ts'
import { getDb } from '#main/core/database/db.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { currentPracticeId } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { forgetSettled, keepSettled, settledAmong } from '#main/lines/feed/settledStore.ts'
import type { ContactPayload } from '#shared/clients/contacts.ts'
import { toE164Number } from '#shared/clients/phone.ts'
import { cleanEmail, type WebChatContact } from '#shared/messages/webChat.ts'

import { createChatbotCore } from './chatbotCore.ts'
import { createChatImages } from './chatImagesCore.ts'

/** The line-only build knows whose a phone is from its contact cards. */
async function cardHolder(phone: string): Promise<ContactPayload[]> {
  const practiceId = await currentPracticeId()
  const card = practiceId && (await contactLookups.getByPhone(practiceId, toE164Number(phone) ?? phone))
  return card ? [newPayload({ first_name: card.display_name, phones: [phone] })] : []
}

async function clientsOf({ phone, email }: Pick<WebChatContact, 'phone' | 'email'>): Promise<ContactPayload[]> {
  if (!kivoConfig.practiceScope) return phone ? cardHolder(phone) : []
  return [...(await people.findAllByPhone(phone ?? '')), ...(await people.findAllByEmail(cleanEmail(email) ?? ''))]
}

export const chatbotService = createChatbotCore({
  request: signedInRequest,
  settledAmong: (ids, mark) => settledAmong(getDb(), ids, mark),
  settle: (id, mark) => void keepSettled(getDb(), id, runtime().now(), mark),
  unsettle: (id) => forgetSettled(getDb(), id),
  standings,
  clientsOf: (visitor) => clientsOf(visitor).catch(() => []),
})
export const chatImages = createChatImages({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
