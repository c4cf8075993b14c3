/*
 * Decides what state a fax is in, and which contact, client or number it belongs to. The functions
 * work on the records passed in and keep nothing between calls, so callers must hand over current
 * lists. The small tests build on each other: the Today count joins new faxes with the failed
 * sends this viewer should see, and the look of a row reuses the test for faxes that can't be
 * opened.
 */
import { displayName, matchKey, type PersonRecord } from '#shared/clients/contacts.ts'
import type { FaxContact, FaxNumber, FaxRecord } from '#shared/practice/fax.ts'
import { sameYear } from '#shared/time/day.ts'
import { searchFor } from '#shared/values/words.ts'

/**
 * A fax still waiting for its key counts as new, although it can't be opened yet.
 */
export const isNewFax = ({ direction, done, status }: FaxRecord): boolean =>
  direction === 'inbound' && !done && (status === 'received' || status === 'pending_key')

export const isFailedSend = ({ direction, status, done }: FaxRecord): boolean =>
  direction === 'outbound' && status === 'failed' && !done

/** A colleague's failed send reaches the admins once the service has escalated it. */
export const isFailedForMe = (fax: FaxRecord, { admin }: { admin: boolean }): boolean =>
  isFailedSend(fax) && (fax.mine || (admin && fax.escalatedAt !== null))

export const newFaxCount = (faxes: readonly FaxRecord[]): number => faxes.filter(isNewFax).length

export const todayFaxCount = (faxes: readonly FaxRecord[], who: { admin: boolean }): number =>
  faxes.filter((fax) => isNewFax(fax) || isFailedForMe(fax, who)).length

export const isUnopenable = ({ status, locked }: FaxRecord): boolean => locked || status === 'pending_key'

export interface FaxLook {
  status: 'attention' | 'none'
  kind: 'task'
  checkable: boolean
}

export function faxLook(fax: FaxRecord): FaxLook {
  // A locked inbound fax that isn't done asks for attention but can't be checked off; an unlocked
  // one with status received gets both.
  const waits = fax.direction === 'inbound' && !fax.done && (isUnopenable(fax) || fax.status === 'received')
  return {
    status: waits || isFailedSend(fax) ? 'attention' : 'none',
    kind: 'task',
    checkable: waits && !isUnopenable(fax),
  }
}

/**
 * A failed send can be checked off here, although faxLook reports it as not checkable.
 */
export const todayFaxCheckable = (fax: FaxRecord): boolean => isFailedSend(fax) || faxLook(fax).checkable

export const opensFile = (fax: FaxRecord): boolean => fax.hasFile && !isUnopenable(fax) && fax.status !== 'receiving'

/**
 * The id is tried against all contacts first, so a linked contact wins over another one that has
 * the fax's number. An id that isn't in the list falls back to the number.
 */
export const faxContactOf = (fax: FaxRecord, contacts: readonly FaxContact[]): FaxContact | undefined =>
  contacts.find(({ id }) => id === fax.faxContactId) ?? contacts.find(({ faxNumber }) => faxNumber === fax.number)

/**
 * Either match is enough, so unlike faxContactOf this can hold for two contacts: one linked by id,
 * the other by number.
 */
export const isWith = (contact: FaxContact, fax: FaxRecord): boolean =>
  fax.faxContactId === contact.id || fax.number === contact.faxNumber

/** `faxes` is sorted newest first. */
export const lastFaxWith = (contact: FaxContact, faxes: readonly FaxRecord[]): FaxRecord | undefined =>
  faxes.find((fax) => isWith(contact, fax))

export const faxNumberName = (id: string | null, numbers: readonly FaxNumber[], released: readonly FaxNumber[] = []) =>
  [...numbers, ...released].find((number) => number.id === id)?.displayName ?? null

/** No fax has reached this number yet, or is on its way there. */
export const neverFaxed = (to: string | null, faxes: readonly FaxRecord[]): boolean =>
  to !== null &&
  !faxes.some(({ direction, number, status }) => direction === 'outbound' && number === to && status !== 'failed')

/** A repeat of a failed fax, perhaps a colleague's, that has reached the same number since, or is on its way there. */
export const wasRepeated = (
  failed: Pick<FaxRecord, 'createdAt'> | null | undefined,
  to: string | null,
  faxes: readonly FaxRecord[],
): boolean =>
  !!failed &&
  to !== null &&
  !neverFaxed(
    to,
    faxes.filter(({ createdAt }) => createdAt > failed.createdAt),
  )

export function searchFaxContacts(contacts: readonly FaxContact[], query: string): FaxContact[] {
  const matches = searchFor(query)
  return contacts.filter(({ name, faxNumber }) => matches([name], [faxNumber]))
}

/** By the last ten digits. A number that two differently named clients share names nobody. */
export function clientNamesByNumber(people: readonly PersonRecord[]): Map<string, string | null> {
  const names = new Map<string, string | null>()
  for (const person of people) {
    const name = displayName(person)
    // For one number, the names A, A give A, while A, B give null. A further A keeps it null,
    // because null differs from every name.
    for (const key of person.phones.flatMap((phone) => matchKey(phone) ?? []))
      names.set(key, names.has(key) && names.get(key) !== name ? null : name)
  }
  return names
}

/** The clients whom an office referred in this calendar year. */
export function referredClients(contact: FaxContact, people: readonly PersonRecord[], now: number) {
  // Clients without created_at are counted whatever the year.
  const names = people
    .filter((person) => person.referred_by_fax_contact_id === contact.id)
    .filter(({ created_at }) => !created_at || sameYear(Date.parse(created_at), now))
    .map(displayName)
  return { count: names.length, names }
}
