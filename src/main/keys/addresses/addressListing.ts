import { succeeded } from '#main/core/api/succeeded.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { errorCodeIn, recordOf } from '#shared/values/read.ts'

import type { AddressPinFile } from './addressPins.ts'
import { addressesFromApi, hasKey, type AddressKeyRecord } from './addressRecords.ts'
import { readOwners } from './addressRequests.ts'
import { perSession, type AddressSession, type Turn } from './addressSession.ts'
import type { HeldKeys } from './heldKeys.ts'

export type AddressListing = ReturnType<typeof createAddressListing>

/** The practice's addresses as the service lists them, compared with what this computer knows of them. */
export function createAddressListing(info: LogEvent, { held, pins }: { held: HeldKeys; pins: AddressPinFile }) {
  const stateOf = perSession(() => ({
    records: new Map<string, AddressKeyRecord>(),
    /** The service said that the practice has no e-mail. */
    emailOff: false,
    /** Addresses whose kind or owner isn't what it was. */
    conflicts: new Set<string>(),
    /** Addresses of which a newer version is held than the service lists. */
    regressed: new Set<string>(),
  }))

  /** Null without an answer; the listing before it then stays. */
  async function fetch(turn: Turn): Promise<AddressKeyRecord[] | null> {
    const state = stateOf(turn.session)
    const answer = await turn.request('/email/address-keys')
    const { status, data } = answer
    if (status === 404) {
      if (!state.emailOff) info('address_keys_email_off', {})
      state.emailOff = true
      return null
    }
    if (!succeeded(answer) || !data) {
      info('address_keys_fetch_failed', { status, code: errorCodeIn(data) })
      return null
    }
    const records = addressesFromApi(recordOf(data).addresses)
    await pinIdentities(turn, records)
    state.regressed.clear()
    for (const record of records.filter(hasKey)) {
      if (held.highestHeld(turn.session, record) <= record.key.key_version) continue
      state.regressed.add(record.sender_id)
      info('address_key_version_regressed', { scope_key_id: record.scope_key_id, key_version: record.key.key_version })
    }
    state.records = new Map(records.map((record) => [record.sender_id, record]))
    return records
  }

  /** An address is taken for what it was when first seen: another kind or owner could bring in other readers. */
  async function pinIdentities(turn: Turn, records: AddressKeyRecord[]): Promise<void> {
    const pinned = await pins.of(turn)
    const ownerless = records.some(({ kind, owner_sub }) => kind === 'personal' && typeof owner_sub !== 'string')
    const owners = ownerless ? await readOwners(turn.request) : new Map<string, string>()
    let added = false
    for (const record of records) {
      const { sender_id, kind } = record
      if (pinned.unreadable || pinned.invalid.has(sender_id)) continue
      if (kind === 'personal' && typeof record.owner_sub !== 'string')
        record.owner_sub = owners.get(sender_id) ?? record.owner_sub
      const owner = kind === 'personal' ? (record.owner_sub ?? null) : null
      const pin = pinned.senders.get(sender_id)
      if (!pin) {
        if (kind === 'personal' && owner === null) continue
        pinned.senders.set(sender_id, { kind, owner_sub: owner, list: null })
        added = true
      } else if (pin.kind !== kind) noteConflict(turn.session, record, 'kind_changed')
      else if (kind === 'personal') {
        if (owner === null) record.owner_sub = pin.owner_sub ?? record.owner_sub
        else if (owner === pin.owner_sub) continue
        // Whoever leaves hands their address over. Its new owner has to sign who reads it before anybody else gets its key.
        else if (pin.owner_sub === null || owner === turn.sub) {
          pinned.senders.set(sender_id, { ...pin, owner_sub: owner })
          added = true
        } else noteConflict(turn.session, record, 'owner_changed')
      }
    }
    if (added) await pins.save(turn)
  }

  function noteConflict(session: AddressSession, { sender_id, scope_key_id }: AddressKeyRecord, reason: string) {
    const { conflicts } = stateOf(session)
    if (!conflicts.has(sender_id)) info('address_identity_changed', { scope_key_id: scope_key_id ?? sender_id, reason })
    conflicts.add(sender_id)
  }

  const all = (session: AddressSession) => [...stateOf(session).records.values()]

  return {
    fetch,
    all,
    get: (session: AddressSession, senderId: string) => stateOf(session).records.get(senderId),
    byKey: (session: AddressSession, scopeKeyId: unknown) =>
      all(session).find(({ scope_key_id }) => scope_key_id === scopeKeyId),
    /** Until the next reading: what this computer has just changed. */
    put: (session: AddressSession, record: AddressKeyRecord) =>
      void stateOf(session).records.set(record.sender_id, record),
    emailIsOff: (session: AddressSession) => stateOf(session).emailOff,
    noteEmailIsOn: (session: AddressSession) => void (stateOf(session).emailOff = false),
    identityChanged: (session: AddressSession, senderId: string) => stateOf(session).conflicts.has(senderId),
    versionRegressed: (session: AddressSession, senderId: string) => stateOf(session).regressed.has(senderId),
  }
}
