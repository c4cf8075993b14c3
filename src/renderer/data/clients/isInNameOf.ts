import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { mayBeNamed } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { phonesEverOf } from '#shared/clients/phoneOwners.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'

type Names = Pick<PersonRecord, 'first_name' | 'last_name' | 'former_names'>

/**
 * For what went to a contact's phone or address: whether it may be theirs. Families share both, so it isn't if the name
 * fits only another of them. A name that nobody has may be a nickname.
 */
export const isInNameOf = (person: Names, sharers: readonly Names[], name: string | null): boolean =>
  mayBeNamed(person, name) || !sharers.some((sharer) => fullName(sharer) !== '' && mayBeNamed(sharer, name))

const emailsEverOf = ({ emails, former_emails = [] }: PersonRecord) => [
  ...emails,
  ...former_emails.map(({ email }) => email),
]

/** Whoever has left the family's phone or address may still have visits there, and so may the others. */
export async function readIsInNameOf(person: PersonRecord): Promise<(name: string | null) => boolean> {
  const [ownPhones, ownEmails] = [phonesEverOf(person), emailsEverOf(person)]
  const sharers = (await window.kivo.people.list()).filter(
    (other) =>
      other.person_id !== person.person_id &&
      (phonesEverOf(other).some((phone) => ownPhones.some((own) => samePhone(own, phone))) ||
        emailsEverOf(other).some((email) => ownEmails.some((own) => sameEmail(own, email)))),
  )
  return (name) => isInNameOf(person, sharers, name)
}
