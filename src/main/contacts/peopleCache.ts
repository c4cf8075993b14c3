import { randomUUID } from 'node:crypto'

import {
  matchKey,
  normalizeEmail,
  type ContactPayload,
  type PeopleChanges,
  type PersonRecord,
} from '#shared/contacts.ts'
import { samePhone } from '#shared/phone.ts'
import { pastOwnerAt, pastOwnersOf, type PastOwner } from '#shared/phoneOwners.ts'

/** What a contact is found by: the last ten digits of its numbers, and its addresses. */
export const matchKeysOf = ({ phones, emails }: Pick<ContactPayload, 'phones' | 'emails'>): string[] => [
  ...phones.flatMap((phone) => matchKey(phone) ?? []),
  ...emails,
]

/** Small enough that neither process is busy with one page for long. */
const CHANGES_PAGE_SIZE = 500

/** The decrypted contacts. Where two share a number or an address, lookups return the older one. */
export function createPeopleCache() {
  const people = new Map<string, PersonRecord>()
  const places = new Map<string, number>()
  const found = new Map<string, Set<string>>()
  const pastOwners = new Map<string, PastOwner[]>()
  /** The contacts that others were merged into, by the ids of those others. */
  const mergedInto = new Map<string, string>()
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

  return {
    get: (id: string) => people.get(id) ?? null,
    /** Also by the id of a contact that was merged into this one. */
    find: (id: string) => people.get(id) ?? people.get(mergedInto.get(id) ?? '') ?? null,
    all: () => [...people.values()],
    changes,
    byPhone,
    /** Families share phones and addresses. */
    allByPhone: (phone: string) =>
      everyone(matchKey(phone)).filter(({ phones }) => phones.some((one) => one === phone || samePhone(one, phone))),
    allByEmail: (email: string) => everyone(normalizeEmail(email)),
    /** Whose the number was at that moment. */
    byPhoneAt(phone: string | null | undefined, at: number): PersonRecord | null {
      const owner = pastOwnerAt([...pastOwners.values()].flat(), phone, at)
      return owner ? (people.get(owner.personId) ?? null) : byPhone(phone)
    },
    pastOwners: () => [...pastOwners.values()].flat(),
    isMerged: (id: string) => mergedInto.has(id),
    byEmail: (email: string | null | undefined) => first(normalizeEmail(email)),
    put(person: PersonRecord): void {
      const id = person.person_id
      unlist(people.get(id))
      people.set(id, person)
      noteChange(id)
      if (!places.has(id)) places.set(id, (arrived += 1))
      const owners = pastOwnersOf(person)
      if (owners.length > 0) pastOwners.set(id, owners)
      else pastOwners.delete(id)
      for (const mergedId of person.merged_ids ?? []) mergedInto.set(mergedId, id)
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
      places.delete(id)
      noteChange(id)
    },
  }
}
