import { samePhone } from '#shared/clients/phone.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'

/** Texts are scheduled for a week ahead at most, so the newest ones of a conversation include them. */
const NEWEST = 100

/** What will still be texted to these numbers. */
export async function scheduledTo(phones: readonly string[]): Promise<DecryptedMessage[]> {
  const { conversations, messages } = window.kivo
  const theirs = (await conversations.listAll()).filter(({ contact_phone }) =>
    phones.some((phone) => samePhone(contact_phone, phone)),
  )
  const texts = await Promise.all(
    theirs.map(({ id }) => messages.listDecrypted(id, { limit: NEWEST, withoutFiles: true })),
  )
  return texts.flat().filter(({ status }) => status === 'scheduled')
}
