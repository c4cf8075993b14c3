/*
 * Decides from an address's kind, its owner and the person's role whether they may give it a key
 * or choose its readers. A refusal recorded through noteRefused lasts for the session and turns
 * later answers of mayGiveKey to no. For practice addresses choosesReaders asks mayGiveKey, so the
 * refusal holds there too.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import { errorCodeIn } from '#shared/values/read.ts'

import type { AddressListing } from './addressListing.ts'
import type { AddressKeyRecord } from './addressRecords.ts'
import { perSession, type AddressSession, type Turn } from './addressSession.ts'

const MANAGING_ROLES = ['owner', 'admin']
export const isManagingRole = (role: string): boolean => MANAGING_ROLES.includes(role.toLowerCase())

export type AddressRights = ReturnType<typeof createAddressRights>

/** What this person may do with an address. */
export function createAddressRights(info: LogEvent, listing: Pick<AddressListing, 'identityChanged'>) {
  /** Addresses of which the service refused to take a key from this person. */
  const refusedOf = perSession(() => new Set<string>())

  // When the people couldn't be read, or this person isn't among them, the role is '' and the
  // answer is no.
  const managesPractice = async ({ sub, members }: Turn) =>
    isManagingRole((await members())?.find((one) => one.sub === sub)?.role ?? '')

  /** Whether this person may give the address a key. */
  async function mayGiveKey(turn: Turn, { sender_id, kind, owner_sub }: AddressKeyRecord): Promise<boolean> {
    if (refusedOf(turn.session).has(sender_id)) return false
    if (kind === 'practice') return managesPractice(turn)
    // An owner the service didn't name passes here, since a 403 can still settle it. A null owner
    // doesn't pass, and choosesReaders accepts neither.
    return owner_sub === undefined || (turn.sub !== null && owner_sub === turn.sub)
  }

  /** Whether this person decides who reads the address. */
  async function choosesReaders(turn: Turn, record: AddressKeyRecord): Promise<boolean> {
    if (listing.identityChanged(turn.session, record.sender_id)) return false
    if (record.kind === 'practice') return mayGiveKey(turn, record)
    return turn.sub !== null && record.owner_sub === turn.sub
  }

  function noteRefused(turn: Turn, record: AddressKeyRecord, event: string, answer: { status: number; data: unknown }) {
    refusedOf(turn.session).add(record.sender_id)
    const { status, data } = answer
    info(event, { scope_key_id: record.scope_key_id ?? record.sender_id, status, code: errorCodeIn(data) })
  }

  return {
    mayGiveKey,
    choosesReaders,
    noteRefused,
    wasRefused: (session: AddressSession, senderId: string) => refusedOf(session).has(senderId),
  }
}
