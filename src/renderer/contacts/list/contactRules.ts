/*
 * Holds the rules for filtering, counting, tagging and comparing contacts, as functions without
 * state of their own. contactFilter turns a filter into a test that is then run on each contact.
 * Duplicates need two things at once: first names that could belong to one person, and a shared
 * phone or email address.
 */
import { contactSearch } from '#renderer/data/clients/directory.ts'
import { tidyTags, type ContactStatus, type PersonRecord } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { fold } from '#shared/values/words.ts'

export interface ContactFilter {
  tab: 'all' | ContactStatus
  query: string
  tags: readonly string[]
}

/**
 * useContactList compares with this very object to skip filtering, so a reset has to set it and
 * not an equal copy.
 */
export const NO_FILTER: ContactFilter = { tab: 'all', query: '', tags: [] }

export const hasTag = ({ tags }: Pick<PersonRecord, 'tags'>, tag: string): boolean =>
  tags.some((own) => own.toLowerCase() === tag.toLowerCase())

export function contactFilter({ tab, query, tags }: ContactFilter): (contact: PersonRecord) => boolean {
  // The query is prepared once here, not again for each contact.
  const matches = contactSearch(query)
  return (contact) =>
    (tab === 'all' || tab === contact.status) && tags.every((tag) => hasTag(contact, tag)) && matches(contact)
}

export function statusCounts(contacts: readonly PersonRecord[]): Record<ContactStatus, number> {
  // Every status starts at 0, so one that no contact has still gets a number.
  const counts = { new: 0, contacted: 0, scheduled: 0, closed: 0 }
  for (const { status } of contacts) counts[status] += 1
  return counts
}

export function allTags(contacts: readonly PersonRecord[]): string[] {
  const tags = new Set<string>()
  for (const contact of contacts) for (const tag of contact.tags) tags.add(tag)
  return tidyTags([...tags]).sort((one, other) => one.localeCompare(other))
}

/** Stored numbers are E.164, so their last digits rule out nearly everyone before the slower comparison. */
export const hasPhone = ({ phones }: Pick<PersonRecord, 'phones'>, number: string): boolean =>
  phones.some((phone) => phone.endsWith(number.slice(-2)) && samePhone(phone, number))

/**
 * Families share phones, and a merge can't be undone. Kate may be Katherine, and Beth Elizabeth; whoever has no name may be
 * anybody.
 */
export function mayBeOnePerson(...firstNames: [string, string]): boolean {
  const [name, other] = firstNames.map((one) => fold(one.trim())) as [string, string]
  // The last two tests also let a missing name through, since any string includes the empty one.
  return name.charAt(0) === other.charAt(0) || name.includes(other) || other.includes(name)
}

/**
 * A shared phone alone isn't enough: Maya and Tom on one family number are not paired.
 */
export const possibleDuplicates = (contact: PersonRecord, contacts: readonly PersonRecord[]): PersonRecord[] =>
  contacts.filter(
    (other) =>
      other.person_id !== contact.person_id &&
      mayBeOnePerson(contact.first_name, other.first_name) &&
      (contact.phones.some((phone) => hasPhone(other, phone)) ||
        contact.emails.some((email) => other.emails.includes(email))),
  )
