import {
  currentVersion,
  devicesOf,
  holdsLinks,
  keyOf,
  keyRecords,
  linkOf,
  sameScope,
  type Scope,
} from '#standin/keyRecords.ts'
import type { Device, World } from '#standin/world.ts'

import { emailOf, type SenderRow } from './emailRecords.ts'

const STAFF = ['owner', 'admin', 'clinician', 'scheduler']

/** A signed list as its signer left it. */
export interface ReaderList {
  readers: string[]
  list_version: number
  issued_at: string
  signer_sub: string
  signer_device_id: string
  signature_b64: string
}

/** A key version sealed to a device. */
export interface SealedVersion {
  senderId: string
  deviceId: string
  version: number
  sealed_b64: string
}

interface AddressRecords {
  /** By address: who reads it, and the list that says so. */
  lists: Record<string, ReaderList | null>
  /** Who reads a personal address, with its owner. */
  readers: Record<string, string[]>
  sealed: SealedVersion[]
  /** What clients' computers told of refused hand-overs. */
  events: unknown[]
  signatures: Record<string, string | null>
}

export const addressRecords = (world: World) =>
  world.feature<AddressRecords>('addressKeys', () => ({
    lists: {},
    readers: {},
    sealed: [],
    events: [],
    signatures: {},
  }))

export const addressScope = ({ id }: Pick<SenderRow, 'id'>): Scope => ({
  scope_type: 'email_address',
  scope_id: `key-${id}`,
})

export const staffOf = (world: World, practiceId: string): string[] =>
  world.records.memberships
    .filter((one) => one.practiceId === practiceId && STAFF.includes(one.role))
    .map(({ sub }) => sub)

/** The whole staff reads a practice address; a personal one its owner and whom they chose. */
export function readersOf(world: World, practiceId: string, { id, kind, owner_sub }: SenderRow): string[] {
  const staff = staffOf(world, practiceId)
  if (kind === 'practice') return staff
  return [...new Set([owner_sub ?? '', ...(addressRecords(world).readers[id] ?? [])])].filter((sub) =>
    staff.includes(sub),
  )
}

const versionHeld = (world: World, sender: SenderRow, { deviceId }: Device): number =>
  linkOf(world, deviceId, addressScope(sender))?.version ?? 0

/** Whether one of the person's devices opens what arrives for an address. One without a key has nothing to open. */
export function isHeldBy(world: World, practiceId: string, sender: SenderRow, sub: string): boolean {
  const current = currentVersion(keyOf(world, addressScope(sender)))?.key_version ?? 0
  return (
    current === 0 || devicesOf(world, practiceId, [sub]).some((device) => versionHeld(world, sender, device) >= current)
  )
}

/** The devices of its readers that lack an address's current key. */
export function devicesWithout(world: World, practiceId: string, sender: SenderRow): Device[] {
  const current = currentVersion(keyOf(world, addressScope(sender)))?.key_version ?? 0
  return devicesOf(world, practiceId, readersOf(world, practiceId, sender)).filter(
    (device) => holdsLinks(world, device.deviceId) && versionHeld(world, sender, device) < current,
  )
}

/** Since when nobody can read an address that has a key; null while somebody can. */
export function withoutReader(world: World, practiceId: string, sender: SenderRow) {
  const key = keyOf(world, addressScope(sender))
  const current = currentVersion(key)?.key_version
  if (!key || !current) return null
  const readers = readersOf(world, practiceId, sender)
  const isRead =
    keyRecords(world).copies.some(
      (copy) => readers.includes(copy.sub) && copy.key_version === current && sameScope(copy, key),
    ) || devicesOf(world, practiceId, readers).some((device) => versionHeld(world, sender, device) >= current)
  return isRead ? null : { since: key.createdAt, reason: 'no_device' }
}

/** Someone reads an address no longer: their copies go, and what arrives from now on needs a new key. */
export function dropReaders(world: World, practiceId: string, sender: SenderRow, subs: readonly string[]): void {
  if (subs.length === 0) return
  const [records, keys, scope] = [addressRecords(world), keyRecords(world), addressScope(sender)]
  const devices = devicesOf(world, practiceId, [...subs]).map(({ deviceId }) => deviceId)
  records.sealed = records.sealed.filter((one) => one.senderId !== sender.id || !devices.includes(one.deviceId))
  keys.copies = keys.copies.filter((one) => !sameScope(one, scope) || !subs.includes(one.sub))
  keys.links = keys.links.filter((one) => !sameScope(one, scope) || !subs.includes(one.sub))
  const key = keyOf(world, scope)
  if (key) key.rotationRequired = true
  world.signal({ type: 'envelope:new', content_type: 'email_address_rotation_required' }, { practiceId })
}

export const tellOfWraps = (world: World, practiceId: string) =>
  world.signal({ type: 'envelope:new', content_type: 'email_address_wrap_pending' }, { practiceId })

/** Nobody holds the key of an address any more, as after a lost computer without a recovery code. */
export function loseAddressKey(world: World, practiceId: string, senderId: string): void {
  const sender = emailOf(world, practiceId).senders.find(({ id }) => id === senderId)
  if (!sender) return
  const [records, keys] = [addressRecords(world), keyRecords(world)]
  records.sealed = records.sealed.filter((one) => one.senderId !== senderId)
  keys.copies = keys.copies.filter((one) => !sameScope(one, addressScope(sender)))
  keys.links = keys.links.filter((one) => !sameScope(one, addressScope(sender)))
}
