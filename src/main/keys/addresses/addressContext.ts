import { succeeded } from '#main/core/api/succeeded.ts'
import { createListeners } from '#main/core/async/listeners.ts'
import { sameKey } from '#main/core/crypto/base64.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeyRequest } from '#main/keys/keyRequest.ts'
import { createKeyRing, type Kept, type KeyRing } from '#main/keys/keyRing.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { WrappingVault } from '#main/keys/lines/keySalt.ts'
import type { AdminUnlinkHook } from '#main/keys/links/linkRevokedCore.ts'
import type { RecordFile } from '#main/keys/recordFile.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import { errorCodeIn, listOf, recordOf, textOrNull } from '#shared/read.ts'

import { readAddressPins, writeAddressPins, type AddressPins } from './addressPins.ts'
import { addressesFromApi, hasKey, type AddressKeyRecord, type StoredReaderList } from './addressRecords.ts'

export interface AddressKeysDeps {
  whoIsSignedIn: WhoIsSignedIn
  appId: () => string
  vault: WrappingVault & Pick<KeyVault, 'mayMakeKeys' | 'unwrap'>
  /** Opens what was sealed to this computer. The caller zeroes it. */
  openForDevice: (ciphertextB64: string, practiceId: string) => Promise<Buffer>
  signing: Pick<
    DeviceSigning,
    'signWithDeviceKey' | 'verifyTarget' | 'trustedSigningKey' | 'ownApprovalState' | 'settled'
  >
  pins: RecordFile
  adminUnlink: AdminUnlinkHook
  /** Tells whoever manages an address that a hand-over was stopped. */
  notice: () => void
  now: () => number
  info: LogEvent
}

/** A device to seal an address's key to, as the service names it. */
export interface WrapTarget {
  device_id: string
  sub: string
  public_key_b64: string
}

/** A reader list that was signed here. */
export interface SignedReaderList {
  sender_id: string
  readers: string[]
  list_version: number
  issued_at: string
  signature_b64: string
  signer_device_id: string
}

const newState = () => ({
  practiceId: null as string | null,
  sub: null as string | null,
  /** The service said that the practice has no e-mail. */
  emailOff: false,
  /** The private keys, by the address's scope key id. */
  rings: new Map<string, KeyRing>(),
  listing: new Map<string, AddressKeyRecord>(),
  pins: null as AddressPins | null,
  /** Addresses of which the service refused to take a key from this person. */
  notMine: new Set<string>(),
  /** Addresses whose kind or owner isn't what it was. */
  conflicts: new Set<string>(),
  /** Addresses of which a newer version is held than the service lists. */
  regressed: new Set<string>(),
  /** Reader lists that were signed here and not stored yet. */
  unposted: new Map<string, SignedReaderList>(),
  posted: new Set<string>(),
  /** The last public key that this computer made to replace an address's key, whether or not the service took it. */
  replacements: new Map<string, string>(),
  /** The password whose copies were last completed, by its salt. */
  copiesUnder: null as Buffer | null,
  /** The reader lists as last read; null where the service has none. */
  stored: new Map<string, StoredReaderList | null>(),
  /** Devices that can't be verified yet, by scope key id and device. */
  waiting: new Map<string, Map<string, WrapTarget>>(),
  refusals: new Map<string, number>(),
  reported: new Set<string>(),
  noticeShown: false,
  approval: 'unknown' as Awaited<ReturnType<DeviceSigning['ownApprovalState']>>,
})

export type AddressState = ReturnType<typeof newState>

/** One piece of work of one session. Its requests reject once the session has ended or the keys were cleared. */
export interface Turn extends Pick<SignedIn, 'request'> {
  practiceId: string
  deviceId: string
  sub: string | null
  state: AddressState
  isLive: () => boolean
  /** False once a request got no answer, so that the work has to be repeated. */
  isAnswered: () => boolean
  /** The practice's people; null when they couldn't be read. */
  members: () => Promise<{ sub: string; role: string }[] | null>
}

export const STAFF_ROLES = ['owner', 'admin', 'clinician', 'scheduler']
const MANAGING_ROLES = ['owner', 'admin']
export const isManagingRole = (role: string): boolean => MANAGING_ROLES.includes(role.toLowerCase())

export const senderPath = (senderId: string, rest: string): string =>
  `/email/senders/${encodeURIComponent(senderId)}/${rest}`

export type AddressContext = ReturnType<typeof createAddressContext>

/** What all work with address keys shares: the keys in memory, the service's listing and what was pinned of it. */
export function createAddressContext(deps: AddressKeysDeps) {
  const { info } = deps
  const changed = createListeners()
  let state = newState()

  function clear(): void {
    for (const ring of state.rings.values()) ring.clear()
    state = newState()
  }

  function belongTo(practiceId: string): void {
    if (state.practiceId && state.practiceId !== practiceId) clear()
    state.practiceId = practiceId
  }

  async function begin(): Promise<Turn | null> {
    const me = await deps.whoIsSignedIn()
    if (!me?.practiceId || !me.deviceId) return null
    belongTo(me.practiceId)
    const own = state
    own.sub = me.sub ?? own.sub
    const isLive = () => own === state && !me.ended()
    let isAnswered = true
    const request: KeyRequest = async (path, call) => {
      const answer = await me.request(path, call)
      if (answer.status === 0 || answer.status >= 500) isAnswered = false
      if (!isLive()) throw new Error('SESSION_ENDED_MEANWHILE')
      return answer
    }
    const turn = { practiceId: me.practiceId, deviceId: me.deviceId, sub: own.sub, state: own, isLive, request }
    let reading: ReturnType<typeof members> | undefined
    return { ...turn, isAnswered: () => isAnswered, members: () => (reading ??= members(request)) }
  }

  async function members(request: KeyRequest): Promise<{ sub: string; role: string }[] | null> {
    const answer = await request('/team/people')
    const { people } = recordOf(succeeded(answer) ? answer.data : null)
    if (!Array.isArray(people)) return null
    return people.map(recordOf).flatMap(({ user_id, role }) => {
      const sub = textOrNull(user_id)
      return sub ? [{ sub, role: typeof role === 'string' ? role.toLowerCase() : '' }] : []
    })
  }

  const ringOf = ({ rings }: AddressState, scopeKeyId: string | null) => (scopeKeyId && rings.get(scopeKeyId)) || null

  function keep(turn: Pick<Turn, 'state' | 'isLive'>, scopeKeyId: string, key: ScopeKeyEntry, listed?: string): Kept {
    // A cleared state is gone, and nobody would zero a key that reached it later.
    if (!turn.isLive()) throw new Error('SESSION_ENDED_MEANWHILE')
    const ring = ringOf(turn.state, scopeKeyId) ?? createKeyRing()
    turn.state.rings.set(scopeKeyId, ring)
    return ring.keep(key, listed)
  }

  const highestHeld = (of: AddressState, { scope_key_id }: AddressKeyRecord) =>
    ringOf(of, scope_key_id)?.newest()?.version ?? 0
  const holdsCurrent = (of: AddressState, { scope_key_id, key }: AddressKeyRecord) =>
    key !== null && ringOf(of, scope_key_id)?.has(key.key_version) === true
  /** Whether this computer made the current key in a rotation, also one whose answer was lost. */
  const rotatedHere = (of: AddressState, record: AddressKeyRecord) =>
    holdsCurrent(of, record) && sameKey(of.replacements.get(record.sender_id), record.key?.public_key_b64)
  const heldVersions = (of: AddressState) => [...of.rings.values()].reduce((count, ring) => count + ring.size(), 0)

  /** Null without an answer; the listing before it then stays. */
  async function fetchListing(turn: Turn): Promise<AddressKeyRecord[] | null> {
    const own = turn.state
    const answer = await turn.request('/email/address-keys')
    const { status, data } = answer
    if (status === 404) {
      if (!own.emailOff) info('address_keys_email_off', {})
      own.emailOff = true
      return null
    }
    if (!succeeded(answer) || !data) {
      info('address_keys_fetch_failed', { status, code: errorCodeIn(data) })
      return null
    }
    const records = addressesFromApi(recordOf(data).addresses)
    await pinIdentities(turn, records)
    own.regressed.clear()
    for (const record of records.filter(hasKey)) {
      if (highestHeld(own, record) <= record.key.key_version) continue
      own.regressed.add(record.sender_id)
      info('address_key_version_regressed', { scope_key_id: record.scope_key_id, key_version: record.key.key_version })
    }
    own.listing = new Map(records.map((record) => [record.sender_id, record]))
    return records
  }

  async function pinsOf({ state: own, practiceId }: Turn): Promise<AddressPins> {
    if (own.pins) return own.pins
    own.pins = await readAddressPins(deps.pins, practiceId)
    if (own.pins.unreadable) info('address_pins_unreadable', {})
    if (own.pins.invalid.size > 0) info('address_pins_invalid', { count: own.pins.invalid.size })
    return own.pins
  }

  const savePins = async (turn: Turn) => writeAddressPins(deps.pins, turn.practiceId, await pinsOf(turn))

  /** An address is taken for what it was when first seen: another kind or owner could bring in other readers. */
  async function pinIdentities(turn: Turn, records: AddressKeyRecord[]): Promise<void> {
    const pins = await pinsOf(turn)
    const ownerless = records.some(({ kind, owner_sub }) => kind === 'personal' && typeof owner_sub !== 'string')
    const owners = ownerless ? await ownersOf(turn) : new Map<string, string>()
    let added = false
    for (const record of records) {
      const { sender_id, kind } = record
      if (pins.unreadable || pins.invalid.has(sender_id)) continue
      if (kind === 'personal' && typeof record.owner_sub !== 'string')
        record.owner_sub = owners.get(sender_id) ?? record.owner_sub
      const owner = kind === 'personal' ? (record.owner_sub ?? null) : null
      const pin = pins.senders.get(sender_id)
      if (!pin) {
        if (kind === 'personal' && owner === null) continue
        pins.senders.set(sender_id, { kind, owner_sub: owner, list: null })
        added = true
      } else if (pin.kind !== kind) noteConflict(turn.state, record, 'kind_changed')
      else if (kind === 'personal') {
        if (owner !== null && pin.owner_sub !== null && pin.owner_sub !== owner)
          noteConflict(turn.state, record, 'owner_changed')
        else if (owner === null) record.owner_sub = pin.owner_sub ?? record.owner_sub
        else if (pin.owner_sub === null) {
          pins.senders.set(sender_id, { ...pin, owner_sub: owner })
          added = true
        }
      }
    }
    if (added) await savePins(turn)
  }

  function noteConflict({ conflicts }: AddressState, { sender_id, scope_key_id }: AddressKeyRecord, reason: string) {
    if (!conflicts.has(sender_id)) info('address_identity_changed', { scope_key_id: scope_key_id ?? sender_id, reason })
    conflicts.add(sender_id)
  }

  async function senderRows({ request }: Turn): Promise<Record<string, unknown>[]> {
    const answer = await request('/email/senders')
    return succeeded(answer) ? listOf(recordOf(answer.data).senders).map(recordOf) : []
  }

  const senderIdOf = (row: Record<string, unknown>) => textOrNull(row.sender_id) ?? textOrNull(row.id) ?? ''

  const ownersOf = async (turn: Turn): Promise<Map<string, string>> =>
    new Map(
      (await senderRows(turn)).flatMap((row) => {
        const owner = textOrNull(row.owner_sub)
        return owner && (row.kind ?? 'personal') === 'personal' ? [[senderIdOf(row), owner]] : []
      }),
    )

  /** The addresses that nobody can read any more. */
  const withoutReader = async (turn: Turn): Promise<Set<string>> =>
    new Set(
      (await senderRows(turn)).filter(({ no_reader }) => no_reader && typeof no_reader === 'object').map(senderIdOf),
    )

  const managesPractice = async ({ sub, members: people }: Turn) =>
    isManagingRole((await people())?.find((one) => one.sub === sub)?.role ?? '')

  /** Whether this person may give the address a key. */
  async function mayManage(turn: Turn, { sender_id, kind, owner_sub }: AddressKeyRecord): Promise<boolean> {
    if (turn.state.notMine.has(sender_id)) return false
    if (kind === 'practice') return managesPractice(turn)
    return owner_sub === undefined || (turn.sub !== null && owner_sub === turn.sub)
  }

  /** Whether this person decides who reads the address. */
  async function manages(turn: Turn, record: AddressKeyRecord): Promise<boolean> {
    if (turn.state.conflicts.has(record.sender_id)) return false
    if (record.kind === 'practice') return mayManage(turn, record)
    return turn.sub !== null && record.owner_sub === turn.sub
  }

  function noteRefused(turn: Turn, record: AddressKeyRecord, event: string, answer: { status: number; data: unknown }) {
    turn.state.notMine.add(record.sender_id)
    const { status, data } = answer
    info(event, { scope_key_id: record.scope_key_id ?? record.sender_id, status, code: errorCodeIn(data) })
  }

  return {
    deps,
    state: () => state,
    clear,
    belongTo,
    begin,
    keep,
    ringOf,
    highestHeld,
    holdsCurrent,
    rotatedHere,
    heldVersions,
    fetchListing,
    pinsOf,
    savePins,
    withoutReader,
    mayManage,
    manages,
    noteRefused,
    tellChange: changed.tell,
    onChange: changed.add,
  }
}
