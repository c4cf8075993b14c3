import { DAY_MS } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'

import { displayName, fullName, type PersonRecord } from './contacts.ts'
import { mayBeSamePerson } from './nameSearch.ts'
import { phoneKey, samePhone } from './phone.ts'

/** Someone who had a number until then. Carriers reuse numbers and families hand them on; what happened stays theirs. */
export interface PastOwner {
  phone: string
  /** Epoch milliseconds. */
  until: number
  personId: string
  /** Empty for someone whose contact was deleted. */
  name: string
  /** The number itself if they have it again, else their main one. Of a deleted client, it is all that is known. */
  phoneNow: string
  /** Somebody else had it too, and kept it. So it didn't change hands. */
  shared: boolean
  /** Where only a mark tells that somebody had it: the name of whoever got it next and still has it. */
  takenBy?: string
  /** The same: whether that one may have been corrected in one go with the other contact. */
  takenAtOnce?: boolean
  /** Calls and texts between then and `until` may be from whoever got it next. Absent if there is no such doubt. */
  sureUntil?: number
}

export const pastOwnersOf = (contact: PersonRecord): PastOwner[] => [
  ...(contact.former_phones ?? [])
    .filter(({ phone, shared }) => !shared || !contact.phones.some((own) => samePhone(own, phone)))
    .map(({ phone, until, shared = false }) => ({
      phone,
      until: Date.parse(until),
      personId: contact.person_id,
      name: displayName(contact),
      phoneNow: contact.phones.find((own) => samePhone(own, phone)) ?? contact.phones[0] ?? '',
      shared,
    })),
  ...(contact.taken_phones ?? []).map(({ phone, until }) => ({
    phone,
    until: Date.parse(until),
    personId: `before:${contact.person_id}`,
    name: '',
    phoneNow: phone,
    shared: false,
    takenBy: contact.phones.some((own) => samePhone(own, phone)) ? fullName(contact) : '',
    takenAtOnce: !(Date.parse(contact.created_at) > Date.parse(until) + DAY_MS),
  })),
]

/**
 * Somebody who moves a number to another contact has often just heard from that client, whose call or text still waits under
 * the wrong name.
 */
export function withDoubts(owners: readonly PastOwner[]): PastOwner[] {
  const keyOf = ({ phone, until }: PastOwner) => `${phoneKey(phone)} ${until}`
  const moved = new Set(owners.filter(({ takenAtOnce }) => takenAtOnce).map(keyOf))
  // Of a deleted client nobody knows the name, so what happened stays nobody's. Whoever has the number again always had it.
  const isKnown = ({ name, phone, phoneNow }: PastOwner) => name !== '' && !samePhone(phoneNow, phone)
  const doubtful = new Set(owners.flatMap((owner) => (isKnown(owner) && moved.has(keyOf(owner)) ? keyOf(owner) : [])))
  return owners.map((owner) => (doubtful.has(keyOf(owner)) ? { ...owner, sureUntil: owner.until - DAY_MS } : owner))
}

export type OwnersOf = (phone: string | null | undefined) => readonly PastOwner[]

/** Finds those of each number without a look at all others: a practice has thousands of visits and past owners. */
export function ownersByPhone(owners: readonly PastOwner[]): OwnersOf {
  const byKey = groupBy(owners, ({ phone }) => phoneKey(phone))
  return (phone) => byKey.get(phoneKey(phone)) ?? []
}

/** Earliest first. Whoever still has a contact comes before the mark that somebody had the number. */
const byEnd = (one: PastOwner, other: PastOwner): number =>
  one.until - other.until || Number(!one.name) - Number(!other.name)

/** A client's name, or those of all who share a phone where nobody can tell which of them it is. */
export type ClientName = string | readonly string[] | null

export const clientNameOf = (names: readonly string[]): ClientName => (names.length > 1 ? names : (names[0] ?? null))

const namesIn = (client: ClientName | undefined): string[] => (client ? [client].flat() : [])

/** As text: "Ana or Ben". */
export const eitherName = (client: ClientName | undefined): string => namesIn(client).join(' or ')

const hadIt = (owner: PastOwner, at: number, client?: ClientName) =>
  at < (client === undefined || namesIn(client).length > 1 ? (owner.sureUntil ?? owner.until) : owner.until)

/**
 * Who had the number at that moment, if it has changed hands since. `client` is the name that came with the number, as in a
 * booking, or null: whoever gave a parent's phone may have it to themselves by now, and then it was never another's. Leave it out
 * for calls and texts, which may be from anybody.
 */
export function pastOwnerAt(
  owners: readonly PastOwner[],
  phone: string | null | undefined,
  at: number,
  client?: ClientName,
): PastOwner | undefined {
  const [owner] = owners
    .filter((one) => !one.shared && hadIt(one, at, client) && samePhone(one.phone, phone))
    .toSorted(byEnd)
  const names = namesIn(client)
  const isNamed = (other: string) => names.some((name) => mayBeSamePerson(other, name))
  if (!owner || names.length === 0 || (owner.name && isNamed(owner.name))) return owner
  const hasItNow = owners.some(({ takenBy, phone: taken }) => takenBy && samePhone(taken, phone) && isNamed(takenBy))
  return hasItNow ? undefined : owner
}

const COUPLE = / (and|or|&) /i

/**
 * Who gave the number up since that moment, and didn't get it back. Nobody writes to them there, also where the rest of their
 * family kept it. What may be for any of them stays on the family's phone, so that nobody else hears of it, and so does the visit
 * of a couple.
 */
export function leaverOf(
  owners: readonly PastOwner[],
  phone: string | null | undefined,
  at: number,
  client: ClientName,
): PastOwner | undefined {
  const names = namesIn(client)
  const isCouple = names.some((one) => COUPLE.test(one))
  const leftFamily = owners.find(
    ({ shared, until, name, phone: left }) =>
      (COUPLE.test(name) || !isCouple) &&
      shared &&
      until > at &&
      samePhone(left, phone) &&
      names.some((one) => mayBeSamePerson(name, one)),
  )
  if (leftFamily && names.length === 1) return leftFamily
  const owner = pastOwnerAt(owners, phone, at, client)
  if (owner && !(owner.name && samePhone(owner.phoneNow, phone))) return owner
  return leftFamily && { ...leftFamily, phoneNow: leftFamily.phone }
}

/** Where whoever had the number at that moment is reached now. Empty if they have no number any more. */
export const phoneNowOf = (owners: readonly PastOwner[], phone: string, at: number): string =>
  pastOwnerAt(owners, phone, at)?.phoneNow ?? phone

/** Who had the number at that moment beside whoever kept it, or perhaps had it. */
export function sharersAt(
  owners: readonly PastOwner[],
  phone: string | null | undefined,
  at: number,
  client?: ClientName,
): PastOwner[] {
  const last = pastOwnerAt(owners, phone, at, null)
  const perhaps = last?.name && !hadIt(last, at, client) ? last : undefined
  return owners.filter(
    (owner) => owner === perhaps || (owner.shared && owner.until > at && samePhone(owner.phone, phone)),
  )
}

/** The names of everyone who had the number at that moment. `current` names those who have it now. */
export function ownersAt(
  owners: readonly PastOwner[],
  phone: string | null | undefined,
  at: number,
  current: ClientName | undefined,
): string[] {
  const names = [
    pastOwnerAt(owners, phone, at)?.name ?? current,
    ...sharersAt(owners, phone, at).map(({ name }) => name),
  ]
  return [...new Set(names.flatMap(namesIn))]
}

export const ownersNameAt = (...when: Parameters<typeof ownersAt>) => eitherName(ownersAt(...when)) || null

/** Who had the number last before whoever has it now. */
export const lastOwnerOf = (owners: readonly PastOwner[], phone: string): PastOwner | undefined =>
  owners
    .filter((owner) => !owner.shared && samePhone(owner.phone, phone))
    .toSorted((one, other) => other.until - one.until || byEnd(one, other))[0]

/** The contact's numbers, and those that it gave up. */
export const phonesEverOf = ({ phones, former_phones = [] }: PersonRecord): string[] => [
  ...phones,
  ...former_phones.map(({ phone }) => phone),
]

/** Tells whether what happened at a number at some moment concerned this contact. `client` is the name that came with it. */
export type WasTheirs = (phone: string | null | undefined, at: number, client?: ClientName) => boolean

export function wasTheirsOf(contact: PersonRecord, owners: readonly PastOwner[]): WasTheirs {
  return (phone, at, client) => {
    if (sharersAt(owners, phone, at, client).some(({ personId }) => personId === contact.person_id)) return true
    const owner = pastOwnerAt(owners, phone, at, client)
    return owner ? owner.personId === contact.person_id : contact.phones.some((own) => samePhone(own, phone))
  }
}
