import { fullName, type ContactCard, type PersonRecord } from '#shared/clients/contacts.ts'
import { toE164Number } from '#shared/clients/phone.ts'
import {
  clientNameOf,
  eitherName,
  ownersAt,
  pastOwnerAt,
  sharersAt,
  type ClientName,
} from '#shared/clients/phoneOwners.ts'
import { hadEmail } from '#shared/clients/sameEmail.ts'

import type { ContactCards } from './cardsCore.ts'
import type { PhoneClient } from './peopleCache.ts'
import type { PeopleStore } from './peopleCore.ts'

export interface ContactLookupsDeps {
  practiceScope: () => boolean
  people: Pick<PeopleStore, 'list' | 'pastOwners' | 'findAllByPhone' | 'findByVisit' | 'clients' | 'isComplete'>
  cards: Pick<ContactCards, 'getByPhone' | 'listAll' | 'batchLookupNames' | 'phones'>
}

/** Whose a number was at some moment. */
export type ClientAt = (phone: string, at: number) => PhoneClient

/** A practice contact in the record format of number lookups, which is that of cards. */
function asContactRecord(person: PersonRecord): ContactCard {
  const { person_id, phones, emails, first_name, last_name, notes, created_at, updated_at } = person
  return {
    id: person_id,
    phone_norm: phones[0] ?? '',
    first_name,
    last_name,
    display_name: fullName(person),
    title: '',
    email: emails[0] ?? '',
    company: '',
    website: '',
    address: '',
    social: '',
    photo_b64: '',
    label: '',
    notes,
    created_at: Date.parse(created_at) || 0,
    updated_at: Date.parse(updated_at) || 0,
  }
}

const nameOf = (people: readonly PersonRecord[]): ClientName =>
  clientNameOf([...new Set(people.flatMap((person) => fullName(person) || []))])

/** Nobody can tell which of those who share a number is meant: they are all named, and no mail goes to one of them. */
function asSharedRecord(first: PersonRecord, sharing: readonly PersonRecord[]): ContactCard {
  const names = { first_name: '', last_name: '', display_name: eitherName(nameOf(sharing)) }
  return { ...asContactRecord(first), ...names, email: '', notes: '' }
}

/** Looks up who has a number: a practice contact or, in the line-only build, a contact card. */
export function createContactLookups({ practiceScope, people, cards }: ContactLookupsDeps) {
  async function getByPhone(practiceId: string, phone: string): Promise<ContactCard | null> {
    if (!practiceScope()) return cards.getByPhone(practiceId, phone)
    const [person, ...others] = await people.findAllByPhone(phone)
    // Reporting "no contact" here could get a client blocked as a stranger, without a warning.
    if (!person && !(await people.isComplete())) throw new Error('CONTACTS_NOT_READ')
    if (!person) return null
    return others.length > 0
      ? asSharedRecord(person, [person, ...others])
      : { ...asContactRecord(person), client: person }
  }

  async function listAll(practiceId: string): Promise<ContactCard[]> {
    return practiceScope() ? (await people.list()).map(asContactRecord) : cards.listAll(practiceId)
  }

  /** Keyed by the numbers as given. Numbers without a name have no entry, and shared ones name everybody. */
  async function names(practiceId: string, phones: string[]): Promise<Record<string, ClientName>> {
    if (!practiceScope()) return Object.fromEntries(await cards.batchLookupNames(practiceId, phones))
    const found: [string, ClientName][] = []
    for (const phone of phones) {
      const name = nameOf(await people.findAllByPhone(phone))
      if (name) found.push([phone, name])
    }
    return Object.fromEntries(found)
  }

  /** Everyone who shares the number, with those who shared it at that moment. Empty if it was somebody else's then. */
  async function sharersSince(phone: string, at: number): Promise<PersonRecord[]> {
    const owners = await people.pastOwners()
    if (pastOwnerAt(owners, phone, at)) return []
    const left = sharersAt(owners, phone, at).map(({ personId }) => personId)
    const leavers = left.length > 0 ? (await people.list()).filter(({ person_id }) => left.includes(person_id)) : []
    return [...(await people.findAllByPhone(phone)), ...leavers]
  }

  /** The client for whom the team has booked the visit, if their contact says so. */
  const findByVisit = async (visitId: string): Promise<PersonRecord | null> =>
    practiceScope() ? people.findByVisit(visitId) : null

  /**
   * With a time: who had the number then. With an email address: which of those who share the number. With a visit's id: for whom
   * the team has booked it.
   */
  async function nameFor(
    practiceId: string,
    phone: string,
    at?: string | null,
    email?: string | null,
    visitId?: string | null,
  ): Promise<ClientName> {
    const visitor = visitId ? await findByVisit(visitId) : null
    if (visitor) return fullName(visitor) || null
    if (email && phone && practiceScope()) {
      const givenAt = Date.parse(at ?? '')
      const sharing = await sharersSince(phone, givenAt)
      const [owner, ...others] = sharing.filter((one) => hadEmail(one, email, givenAt))
      if (owner && others.length === 0 && sharing.length > 1) return fullName(owner) || null
    }
    const current = phone ? ((await names(practiceId, [phone]))[phone] ?? null) : null
    if (!at || !practiceScope()) return current
    return clientNameOf(ownersAt(await people.pastOwners(), phone, Date.parse(at), current))
  }

  /** For many numbers at once. Until all contacts are here, any number may be one that several clients share. */
  async function clients(): Promise<ClientAt> {
    if (!practiceScope()) {
      const saved = new Set(cards.phones())
      return (given) => {
        const phone = toE164Number(given) ?? given
        return { id: saved.has(phone) ? phone : null, isShared: false }
      }
    }
    const clientAt = await people.clients()
    if (await people.isComplete()) return clientAt
    return (phone, at) => ({ ...clientAt(phone, at), isShared: true })
  }

  return { getByPhone, listAll, names, findByVisit, nameFor, clients }
}
