import { randomUUID } from 'node:crypto'

import {
  matchKey,
  normalizeEmail,
  type ContactPayload,
  type PeopleChanges,
  type PersonRecord,
} from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import {
  ownersByPhone,
  pastOwnerAt,
  pastOwnersOf,
  sharersAt,
  withDoubts,
  type OwnersOf,
  type PastOwner,
} from '#shared/clients/phoneOwners.ts'

/** What a contact is found by: the last ten digits of its numbers, and its addresses. */
export const matchKeysOf = ({ phones, emails }: Pick<ContactPayload, 'phones' | 'emails'>): string[] => [
  ...phones.flatMap((phone) => matchKey(phone) ?? []),
  ...emails,
]

/** A client, as a call tells of them. */
export interface PhoneClient {
  /** Null for a number that is nobody's in Contacts. */
  id: string | null
  /** Several known clients had the number at that moment, so that nobody can tell which of them it was. */
  isShared: boolean
}

/** Small enough that neither process is busy with one page for long. */
const CHANGES_PAGE_SIZE = 500

/** The decrypted contacts. Where two share a number or an address, lookups return the older one. */
export function createPeopleCache() {
  const people = new Map<string, PersonRecord>()
  const places = new Map<string, number>()
  const found = new Map<string, Set<string>>()
  const pastOwners = new Map<string, PastOwner[]>()
  /** Kept until they change. */
  let findOwners: OwnersOf | null = null
  /** The contacts that others were merged into, by the ids of those others. */
  const mergedInto = new Map<string, string>()
  /** The contacts for whom the team has booked, by the ids of the visits. */
  const visitors = new Map<string, string>()
  let arrived = 0

  /** The number of each contact's last change, oldest first. Deleted contacts stay listed. */
  const lastChange = new Map<string, number>()
  const cacheId = randomUUID()
  let changeCount = 0

  function noteChange(id: string): void {
    lastChange.delete(id)
    lastChange.set(id, (changeCount += 1))
  }

  /** Lets a screen keep its copy current without being sent the whole list again. */
  function changes(cursor: string | null): PeopleChanges {
    const [cursorCache, position] = cursor?.split('|') ?? []
    const fromStart = cursorCache !== cacheId
    let reached = fromStart ? 0 : Number(position)
    const contacts: PersonRecord[] = []
    const removed: string[] = []
    for (const [id, change] of lastChange) {
      if (change <= reached) continue
      if (contacts.length === CHANGES_PAGE_SIZE) break
      const person = people.get(id)
      if (person) contacts.push(person)
      else removed.push(id)
      reached = change
    }
    return { fromStart, contacts, removed, cursor: `${cacheId}|${reached}`, more: reached < changeCount }
  }

  function unlist(person: PersonRecord | undefined): void {
    for (const key of person ? matchKeysOf(person) : []) {
      const ids = found.get(key)
      ids?.delete(person?.person_id ?? '')
      if (ids?.size === 0) found.delete(key)
    }
  }

  const everyone = (key: string | null): PersonRecord[] =>
    [...(found.get(key ?? '') ?? [])]
      .toSorted((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0))
      .flatMap((id) => people.get(id) ?? [])

  function first(key: string | null, fits: (person: PersonRecord) => boolean = () => true): PersonRecord | null {
    let best: PersonRecord | null = null
    for (const id of (key && found.get(key)) || []) {
      const person = people.get(id)
      const isEarlier = !best || (places.get(id) ?? 0) < (places.get(best.person_id) ?? 0)
      if (person && isEarlier && fits(person)) best = person
    }
    return best
  }

  const byPhone = (phone: string | null | undefined) =>
    first(matchKey(phone), ({ phones }) => phones.some((one) => one === phone || samePhone(one, phone)))

  const allByPhone = (phone: string) =>
    everyone(matchKey(phone)).filter(({ phones }) => phones.some((one) => one === phone || samePhone(one, phone)))

  const allPastOwners = () => withDoubts([...pastOwners.values()].flat())

  const ownersOf: OwnersOf = (phone) => (findOwners ??= ownersByPhone(allPastOwners()))(phone)

  /** Also by the id of a contact that was merged into this one. */
  const find = (id: string) => people.get(id) ?? people.get(mergedInto.get(id) ?? '') ?? null

  function clientAt(phone: string, at: number): PhoneClient {
    const owners = ownersOf(phone)
    const past = pastOwnerAt(owners, phone, at)
    // A family's oldest contact stands for its phone. The first to reach this computer may have been saved only after `at`.
    const sharing = past
      ? []
      : allByPhone(phone).toSorted((one, other) => one.created_at.localeCompare(other.created_at))
    // Whom the practice saved only later doesn't cast doubt on what was settled before.
    const known = sharing.length > 1 ? sharing.filter(({ created_at }) => !(Date.parse(created_at) > at)) : sharing
    return {
      id: past?.personId ?? sharing[0]?.person_id ?? null,
      isShared: (past ? 1 : known.length) + sharersAt(owners, phone, at, null).length > 1,
    }
  }

  return {
    get: (id: string) => people.get(id) ?? null,
    find,
    byVisit: (visitId: string) => find(visitors.get(visitId) ?? ''),
    all: () => [...people.values()],
    changes,
    byPhone,
    /** Families share phones and addresses. */
    allByPhone,
    clientAt,
    allByEmail: (email: string) => everyone(normalizeEmail(email)),
    /** Whose the number was at that moment. */
    byPhoneAt(phone: string | null | undefined, at: number): PersonRecord | null {
      const owner = pastOwnerAt(ownersOf(phone), phone, at)
      return owner ? (people.get(owner.personId) ?? null) : byPhone(phone)
    },
    pastOwners: allPastOwners,
    isMerged: (id: string) => mergedInto.has(id),
    byEmail: (email: string | null | undefined) => first(normalizeEmail(email)),
    put(person: PersonRecord): void {
      const id = person.person_id
      unlist(people.get(id))
      people.set(id, person)
      noteChange(id)
      if (!places.has(id)) places.set(id, (arrived += 1))
      findOwners = null
      const owners = pastOwnersOf(person)
      if (owners.length > 0) pastOwners.set(id, owners)
      else pastOwners.delete(id)
      for (const mergedId of person.merged_ids ?? []) mergedInto.set(mergedId, id)
      for (const visitId of person.booked_visits ?? []) visitors.set(visitId, id)
      for (const key of matchKeysOf(person)) {
        const ids = found.get(key)
        if (ids) ids.add(id)
        else found.set(key, new Set([id]))
      }
    },
    drop(id: string): void {
      unlist(people.get(id))
      people.delete(id)
      pastOwners.delete(id)
      findOwners = null
      places.delete(id)
      noteChange(id)
    },
  }
}
