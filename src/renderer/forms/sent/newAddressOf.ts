import { tidyPayer } from '#shared/clients/contactPayments.ts'
import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'

const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * The address that the client has in Contacts, where these forms went to one that nobody there has, such as a mistyped one, or
 * that the client has left. Its owner would learn from a reminder who is a client. Parents who pay get a child's forms.
 */
export async function newAddressOf(
  sent: Pick<SentDetail, 'recipient_name' | 'recipient_email' | 'recipient_phone'>,
): Promise<string | null> {
  const contacts = await window.kivo.people.list()
  const named = contacts.filter((contact) => tidy(fullName(contact)) === tidy(sent.recipient_name))
  const reached = named.filter(({ phones }) => phones.some((phone) => samePhone(phone, sent.recipient_phone)))
  const [client, ...others] = reached.length > 0 ? reached : named
  // The private link would go to somebody else of that name.
  if (!client || others.length > 0) return null
  const isWhereSent = (email: string | null | undefined) => sameEmail(email, sent.recipient_email)
  const waysOf = ({ emails, usually_paid_by }: PersonRecord) => [...emails, tidyPayer(usually_paid_by)?.email]
  // Whoever has left the family's address doesn't read it, though a parent does.
  const hasLeft = client.former_emails?.some(({ email }) => isWhereSent(email))
  const known = (hasLeft ? [client] : contacts).flatMap(waysOf)
  return known.some(isWhereSent) ? null : (client.emails[0] ?? null)
}
