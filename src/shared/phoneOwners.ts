import { displayName, type PersonRecord } from './contacts.ts'
import { samePhone } from './phone.ts'

/** Someone who had a number until then. Carriers reuse numbers and families hand them on; what happened stays theirs. */
export interface PastOwner {
  phone: string
  /** Epoch milliseconds. */
  until: number
  personId: string
  name: string
}

export const pastOwnersOf = (contact: PersonRecord): PastOwner[] =>
  (contact.former_phones ?? []).map(({ phone, until }) => ({
    phone,
    until: Date.parse(until),
    personId: contact.person_id,
    name: displayName(contact),
  }))

/** Who had the number at that moment, if they have given it up since. */
export const pastOwnerAt = (
  owners: readonly PastOwner[],
  phone: string | null | undefined,
  at: number,
): PastOwner | undefined =>
  owners
    .filter((owner) => owner.until > at && samePhone(owner.phone, phone))
    .toSorted((one, other) => one.until - other.until)[0]

/** Who had the number last before whoever has it now. */
export const lastOwnerOf = (owners: readonly PastOwner[], phone: string): PastOwner | undefined =>
  owners.filter((owner) => samePhone(owner.phone, phone)).toSorted((one, other) => other.until - one.until)[0]

/** Tells whether what happened at a number at some moment concerned this contact. */
export type WasTheirs = (phone: string | null | undefined, at: number) => boolean

export function wasTheirsOf(contact: PersonRecord, owners: readonly PastOwner[]): WasTheirs {
  return (phone, at) => {
    const owner = pastOwnerAt(owners, phone, at)
    return owner ? owner.personId === contact.person_id : contact.phones.some((own) => samePhone(own, phone))
  }
}
