import { randomUUID } from 'node:crypto'

import type {
  DeviceLink,
  KeyBackupRecord,
  KeyCopy,
  KeyUpdate,
  LinkRequest,
  SealedScopeKey,
  SignedApproval,
  SigningRoot,
} from '#shared/account/keyApi.ts'

import { refuse, type Answer } from './router.ts'
import { fullName, timestamp, type Caller, type Device, type World } from './world.ts'

/** A line, the practice or someone's forms inbox. Each has one key with numbered versions. */
export interface Scope {
  scope_type: string
  scope_id: string
}

export interface KeyVersion {
  key_version: number
  public_key_b64: string
}

export interface ScopeKey extends Scope {
  versions: KeyVersion[]
  createdAt: string
  rotationRequired: boolean
}

/** That a device holds the keys of a scope. */
export interface Link extends Scope {
  id: string
  deviceId: string
  sub: string
  /** The newest version that it made or was handed; 0 while the service has seen neither. */
  version: number
  revoked: string | null
  createdAt: string
}

export interface KeyRecords {
  keys: ScopeKey[]
  /** Private keys under their person's password. */
  copies: (Scope & KeyCopy & { sub: string })[]
  links: Link[]
  /** Keys sealed to a device; the newest of a scope stays and is served again and again. */
  updates: (Scope & { deviceId: string; ciphertext_b64: string })[]
  requests: (LinkRequest & { practiceId: string; sealed_keys: SealedScopeKey[] })[]
  /** Devices that a recovery code let in. */
  recovered: string[]
  signingKeys: Record<string, string>
  approvals: Record<string, SignedApproval & { createdAt: string }>
  roots: Record<string, SigningRoot>
  backups: Record<string, KeyBackupRecord & { updatedAt: string }>
  recoveryCodes: Record<string, string>
  codeTries: Record<string, number>
}

export const keyRecords = (world: World) =>
  world.feature<KeyRecords>('keys', () => ({
    keys: [],
    copies: [],
    links: [],
    updates: [],
    requests: [],
    recovered: [],
    signingKeys: {},
    approvals: {},
    roots: {},
    backups: {},
    recoveryCodes: {},
    codeTries: {},
  }))

export const sameScope = (one: Scope, other: Scope) =>
  one.scope_type === other.scope_type && one.scope_id === other.scope_id

export const keyOf = (world: World, scope: Scope) => keyRecords(world).keys.find((one) => sameScope(one, scope))

export const currentVersion = (key: ScopeKey | undefined): KeyVersion | undefined => key?.versions.at(-1)

export const devicesOf = (world: World, practiceId: string, subs: string[]): Device[] =>
  world.records.devices.filter((one) => one.practiceId === practiceId && subs.includes(one.sub) && !one.removed)

export const linkOf = (world: World, deviceId: string | null, scope: Scope) =>
  keyRecords(world).links.find((one) => one.deviceId === deviceId && sameScope(one, scope))

export const holdsLinks = (world: World, deviceId: string) =>
  keyRecords(world).links.some((one) => one.deviceId === deviceId && !one.revoked)

/** Other computers of the person that could let this one in. */
export const approversOf = (world: World, practiceId: string, sub: string, deviceId: string | null): Device[] =>
  devicesOf(world, practiceId, [sub]).filter((one) => one.deviceId !== deviceId && holdsLinks(world, one.deviceId))

/**
 * A device that holds keys is linked. Any other waits while the person has one that does, unless a recovery code let it
 * in; without such a one it is the person's first.
 */
export function standingOf(world: World, practiceId: string, sub: string, deviceId: string | null) {
  if (keyRecords(world).links.some((one) => one.deviceId === deviceId && one.sub === sub && !one.revoked))
    return 'linked'
  if (deviceId && keyRecords(world).recovered.includes(deviceId)) return 'recovered'
  return approversOf(world, practiceId, sub, deviceId).length > 0 ? 'waiting' : 'first_device'
}

/** Whether the device ever got keys of the practice. Each link is revoked on its own. */
const wasLetIn = (world: World, { deviceId }: Device) =>
  keyRecords(world).links.some((one) => one.deviceId === deviceId && ['line', 'practice'].includes(one.scope_type))

/** Whether others may hand keys to the device. A colleague's first computer gets none until somebody approves it. */
export function mayHoldKeys(world: World, device: Device): boolean {
  const standing = standingOf(world, device.practiceId, device.sub, device.deviceId)
  if (standing === 'waiting') return false
  if (standing === 'recovered') return true
  const colleagues = world.records.devices.filter(({ practiceId }) => practiceId === device.practiceId)
  return wasLetIn(world, device) || !colleagues.some((one) => wasLetIn(world, one))
}

/** Why the caller's computer may not make or hand on a scope's key; null when it may. */
export function keyChangeRefusal(world: World, { practiceId, person, deviceId }: Caller, scope: Scope): Answer | null {
  if (linkOf(world, deviceId, scope)?.revoked) return refuse(409, 'LINK_REVOKED', scope)
  return standingOf(world, practiceId, person.sub, deviceId) === 'waiting'
    ? refuse(409, 'LINK_APPROVAL_REQUIRED')
    : null
}

/** Finds or makes a device's link to a scope. An administrator's removal stands. */
export function link(world: World, device: { deviceId: string; sub: string }, scope: Scope): Link {
  const known = linkOf(world, device.deviceId, scope)
  if (known) return known
  const { scope_type, scope_id } = scope
  const createdAt = timestamp(world)
  const made = { id: randomUUID(), ...device, scope_type, scope_id, version: 0, revoked: null, createdAt }
  keyRecords(world).links.push(made)
  return made
}

export function linkAnswer(
  world: World,
  { id, deviceId, sub, scope_type, scope_id, revoked, createdAt }: Link,
): DeviceLink {
  const device = world.records.devices.find((one) => one.deviceId === deviceId)
  return {
    link_id: id,
    scope_type,
    scope_id,
    device_id: deviceId,
    device_name: device?.name ?? null,
    platform: device?.platform ?? null,
    sub,
    display_name: nameOf(world, sub),
    status: revoked ? 'revoked' : 'active',
    created_at: createdAt,
  }
}

export function nameOf(world: World, sub: string): string | null {
  const person = world.records.people.find((one) => one.sub === sub)
  return person ? fullName(person) : null
}

/** Whether the caller gets their copies of a scope: not while their computer waits or was taken off it. */
export const servesCopies = (world: World, { practiceId, person, deviceId }: Caller, scope: Scope) =>
  standingOf(world, practiceId, person.sub, deviceId) !== 'waiting' && !linkOf(world, deviceId, scope)?.revoked

export const copiesFor = (world: World, caller: Caller, scope: Scope): KeyCopy[] =>
  keyRecords(world)
    .copies.filter(
      (one) => one.sub === caller.person.sub && sameScope(one, scope) && servesCopies(world, caller, scope),
    )
    .map(({ key_version, public_key_b64, nonce, ciphertext }) => ({ key_version, public_key_b64, nonce, ciphertext }))

export function storeCopy(world: World, sub: string, scope: Scope, copy: KeyCopy): void {
  const records = keyRecords(world)
  const { scope_type, scope_id } = scope
  const { key_version, public_key_b64, nonce, ciphertext } = copy
  records.copies = [
    ...records.copies.filter((one) => !(one.sub === sub && sameScope(one, scope) && one.key_version === key_version)),
    { sub, scope_type, scope_id, key_version, public_key_b64, nonce, ciphertext },
  ]
}

export interface HandOver {
  /** The newest version in it, as its sender says. */
  key_version: number
  updates: KeyUpdate[]
}

/** Seals to devices as their senders left them; a device that was taken off the scope gets none. */
export function storeUpdates(world: World, scope: Scope, { key_version, updates }: HandOver): number {
  const records = keyRecords(world)
  const { scope_type, scope_id } = scope
  const welcome = updates.filter((one) => {
    const device = world.records.devices.find((known) => known.deviceId === one.device_id && known.sub === one.sub)
    return device && !device.removed && !linkOf(world, one.device_id, scope)?.revoked
  })
  for (const { device_id: deviceId, sub, ciphertext_b64 } of welcome) {
    records.updates = [
      ...records.updates.filter((one) => !(one.deviceId === deviceId && sameScope(one, scope))),
      { scope_type, scope_id, deviceId, ciphertext_b64 },
    ]
    link(world, { deviceId, sub }, scope).version = key_version
  }
  return welcome.length
}

export const updatesFor = (world: World, deviceId: string | null, scopeType: string) =>
  keyRecords(world).updates.filter(
    (one) => one.deviceId === deviceId && one.scope_type === scopeType && !linkOf(world, deviceId, one)?.revoked,
  )
