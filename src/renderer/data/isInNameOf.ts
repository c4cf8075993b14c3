import type { PersonRecord } from '#shared/contacts.ts'
import { mayBeNamed } from '#shared/nameSearch.ts'
import { samePhone } from '#shared/phone.ts'
import { sameEmail } from '#shared/sameEmail.ts'

/**
 * For what went to a contact's phone or address: whether it may be theirs. Families share both, so it isn't if the name
 * fits only another of them. A name that nobody has may be a nickname.
 */
export async function readIsInNameOf(person: PersonRecord): Promise<(name: string | null) => boolean> {
  const sharers = (await window.kivo.people.list()).filter(
    ({ person_id, phones, emails }) =>
      person_id !== person.person_id &&
      (phones.some((phone) => person.phones.some((own) => samePhone(own, phone))) ||
        emails.some((email) => person.emails.some((own) => sameEmail(own, email)))),
  )
  return (name) => mayBeNamed(person, name) || !sharers.some((sharer) => mayBeNamed(sharer, name))
}
