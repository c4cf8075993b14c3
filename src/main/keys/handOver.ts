import { importPublicKey, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeyUpdate, TargetDevice } from '#shared/account/keyApi.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { isScopeKeyEntry, type ScopeKeyEntry } from './keyScope.ts'

// How a computer hands a key with all its versions to another one: sealed to that device's own key.

const PAYLOAD_VERSION = 1

/** `keys` are newest first. The payload holds the private keys themselves, not copies. */
export function scopeKeyPayload(scope_type: string, scope_id: string, keys: readonly ScopeKeyEntry[]) {
  const [newest] = keys
  if (!newest) throw new Error('nothing_to_hand_over')
  const { pub, priv, key_version } = newest
  return { v: PAYLOAD_VERSION, scope_type, scope_id, pub, priv, key_version, keys }
}

/** The keys in an opened payload if it is for this scope, else null. They are the payload's own, which the caller zeroes. */
export function keysFromPayload(value: unknown, scopeType: string, scopeId: string): ScopeKeyEntry[] | null {
  const payload = recordOf(value)
  if (payload.v !== PAYLOAD_VERSION || payload.scope_type !== scopeType || payload.scope_id !== scopeId) return null
  // Before keys had versions, a payload held a single pair.
  const single = { key_version: payload.key_version ?? 1, pub: payload.pub, priv: payload.priv }
  const versions = listOf(payload.keys)
  const keys = (versions.length > 0 ? versions : [single]).filter(isScopeKeyEntry)
  return keys.length > 0 ? keys : null
}

export function targetDevicesFromApi(data: unknown): (TargetDevice & { linked: boolean })[] {
  return listOf(recordOf(data).devices)
    .map(recordOf)
    .flatMap(({ device_id, sub, public_key_b64, linked }) => {
      const [id, owner] = [textOrNull(device_id), textOrNull(sub)]
      const key = textOf(public_key_b64)
      return id && owner ? [{ device_id: id, sub: owner, public_key_b64: key, linked: linked === true }] : []
    })
}

export const keyVersionFromApi = (data: unknown): number | null => numberOrNull(recordOf(data).key_version)

/** Devices of which the service names another key than the one that was signed for them. Rejects when it can't tell. */
export type SwappedKeys = (devices: readonly TargetDevice[]) => Promise<ReadonlySet<string>>

/** Seals a payload to each device. One that can't be sealed to, or whose key was swapped, doesn't keep it from others. */
export function sealToDevices(
  payload: object,
  devices: readonly TargetDevice[],
  swapped: ReadonlySet<string>,
  warn: LogEvent,
): KeyUpdate[] {
  return devices.flatMap(({ device_id, sub, public_key_b64 }) => {
    const skipped = (reason: string) => {
      warn('key_hand_over_device_skipped', { device_id, reason })
      return []
    }
    if (swapped.has(device_id)) return skipped('key_mismatch')
    try {
      return [{ device_id, sub, ...sealKeys(payload, importPublicKey(public_key_b64)) }]
    } catch {
      return skipped('key_unusable')
    }
  })
}
