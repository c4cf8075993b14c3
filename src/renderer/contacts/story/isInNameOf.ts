import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { mayBeNamed } from '#shared/clients/nameSearch.ts'

type Names = Pick<PersonRecord, 'first_name' | 'last_name' | 'former_names'>

/**
 * For what went to a contact's phone or address: whether it may be theirs. Families share both, so it isn't if the name
 * fits only another of them. A name that nobody has may be a nickname.
 */
export const isInNameOf = (person: Names, sharers: readonly Names[], name: string | null): boolean =>
  mayBeNamed(person, name) || !sharers.some((sharer) => fullName(sharer) !== '' && mayBeNamed(sharer, name))
