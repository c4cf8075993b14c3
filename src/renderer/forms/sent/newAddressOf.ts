import { tidyPayer } from '#shared/clients/contactPayments.ts'
import { fullName } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'

const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * The address that the client has in Contacts, where these forms went to one that nobody there has, such as a mistyped one. Its
 * owner would learn from a reminder who is a client. Parents who pay get a child's forms.
 */
export async function newAddressOf(
  sent: Pick<SentDetail, 'recipient_name' | 'recipient_email' | 'recipient_phone'>,
): Promise<string | null> {
  const contacts = await window.kivo.people.list()
  const known = contacts.flatMap(({ emails, usually_paid_by }) => [...emails, tidyPayer(usually_paid_by)?.email])
  if (known.some((email) => sameEmail(email, sent.recipient_email))) return null
  const named = contacts.filter((contact) => tidy(fullName(contact)) === tidy(sent.recipient_name))
  const reached = named.filter(({ phones }) => phones.some((phone) => samePhone(phone, sent.recipient_phone)))
  const [client, ...others] = reached.length > 0 ? reached : named
  // The private link would go to somebody else of that name.
  return others.length > 0 ? null : (client?.emails[0] ?? null)
}
