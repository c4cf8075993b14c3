import { displayName, fullName, type ContactCard, type PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { searchFor } from '#shared/values/words.ts'

/** A contact with its place in the A to Z list. */
export interface Entry {
  key: string
  name: string
  letter: string
  contact: PersonRecord
}

export const listName = (contact: PersonRecord): string =>
  fullName(contact) || formatPhone(contact.phones[0]) || displayName(contact)

/** What every search finds a client by, besides name and numbers. */
export const searchWords = ({ emails, tags }: PersonRecord): string[] => [...emails, ...tags]

/** How every list of clients is searched. */
export function contactSearch(query: string): (contact: PersonRecord) => boolean {
  const matches = searchFor(query)
  return (contact) => matches([displayName(contact), ...searchWords(contact)], contact.phones)
}

/** A card of the line-only build. Its name is the one that the person chose to see. */
export function contactOfCard(card: ContactCard): PersonRecord {
  const { id, phone_norm: phone, email, notes } = card
  const created_at = new Date(card.created_at).toISOString()
  return {
    v: 1,
    person_id: id,
    rev: card.updated_at,
    key_version: 0,
    first_name: card.display_name || fullName(card),
    last_name: '',
    phones: phone ? [phone] : [],
    emails: email ? [email.toLowerCase()] : [],
    status: 'new',
    status_changed_at: created_at,
    status_source: 'event',
    tags: [],
    assigned_to: null,
    notes,
    source: null,
    created_at,
    updated_at: new Date(card.updated_at).toISOString(),
  }
}

function letterOf(name: string): string {
  const letter = name.trim().normalize('NFD').charAt(0).toUpperCase()
  return /^[A-Z]$/.test(letter) ? letter : '#'
}

function entryOf(contact: PersonRecord): Entry {
  const name = listName(contact)
  return { key: contact.person_id, name, letter: letterOf(name), contact }
}

const collator = new Intl.Collator('en', { sensitivity: 'base' })
const rankOf = ({ letter }: Entry) => (letter === '#' ? 'Z'.charCodeAt(0) + 1 : letter.charCodeAt(0))

const compare = (one: Entry, other: Entry) =>
  rankOf(one) - rankOf(other) || collator.compare(one.name, other.name) || (one.key < other.key ? -1 : 1)

/**
 * Applies changes to the sorted list. The unchanged entries are one sorted run, so the sort only has to merge. A copy
 * that is older than the listed one is ignored.
 */
export function withChanges(
  entries: readonly Entry[],
  changed: readonly PersonRecord[],
  removed: readonly string[] = [],
): readonly Entry[] {
  if (changed.length + removed.length === 0) return entries
  const incoming = new Map(changed.map((contact) => [contact.person_id, contact]))
  const gone = new Set(removed)
  const kept = entries.filter(({ key, contact }) => {
    if (contact.rev > (incoming.get(key)?.rev ?? Infinity)) incoming.delete(key)
    return !incoming.has(key) && !gone.has(key)
  })
  return kept.concat([...incoming.values()].map(entryOf)).sort(compare)
}
