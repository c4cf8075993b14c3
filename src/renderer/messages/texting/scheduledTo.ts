import { samePhone } from '#shared/clients/phone.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'

/** Texts are scheduled for a week ahead at most, so the newest ones of a conversation include them. */
const NEWEST = 100

/** What will still be texted to these numbers, each text with its number. */
export async function scheduledTo(phones: readonly string[]): Promise<(DecryptedMessage & { phone: string })[]> {
  const { conversations, lines, messages } = window.kivo
  const [all, known] = await Promise.all([conversations.listAll(), lines.listKnown().catch(() => [])])
  // Nothing goes out from a line that the practice has given up.
  const released = new Set(known.flatMap((line) => (line.gone && line.released ? [line.id] : [])))
  const theirs = all.filter(
    ({ line_id, contact_phone }) => !released.has(line_id) && phones.some((phone) => samePhone(contact_phone, phone)),
  )
  const texts = await Promise.all(
    theirs.map(async ({ id, contact_phone: phone }) =>
      (await messages.listDecrypted(id, { limit: NEWEST, withoutFiles: true })).map((text) => ({ ...text, phone })),
    ),
  )
  return texts.flat().filter(({ status }) => status === 'scheduled')
}
