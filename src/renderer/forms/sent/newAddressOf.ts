import { fullName } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'

const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * The address that the client has in Contacts, where these forms went to one that nobody there has, such as a mistyped one. Its
 * owner would learn from a reminder who is a client.
 */
export async function newAddressOf(
  sent: Pick<SentDetail, 'recipient_name' | 'recipient_email' | 'recipient_phone'>,
): Promise<string | null> {
  const contacts = await window.kivo.people.list()
  if (contacts.some(({ emails }) => emails.some((email) => sameEmail(email, sent.recipient_email)))) return null
  const named = contacts.filter((contact) => tidy(fullName(contact)) === tidy(sent.recipient_name))
  const client = named.find(({ phones }) => phones.some((phone) => samePhone(phone, sent.recipient_phone))) ?? named[0]
  return client?.emails[0] ?? null
}
