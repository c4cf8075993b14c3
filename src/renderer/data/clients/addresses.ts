import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { phonesEverOf } from '#shared/clients/phoneOwners.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'

/** A number or an email address, as people read it. */
export const addressText = (address: string): string => (address.includes('@') ? address : formatPhone(address))

/** The numbers and email addresses that the contact has or had. */
export const addressesEverOf = (contact: PersonRecord): string[] => [
  ...phonesEverOf(contact),
  ...contact.emails,
  ...(contact.former_emails ?? []).map(({ email }) => email),
]

/** Whether one of the two is among the addresses. */
export const isAmong = (addresses: readonly string[], phone: string | null, email: string | null): boolean =>
  addresses.some((one) => samePhone(one, phone) || sameEmail(one, email))
