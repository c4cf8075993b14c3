import { randomUUID } from 'node:crypto'

import sodium from 'sodium-native'

import type { SealedScopeKey } from '#shared/account/keyApi.ts'

import { currentVersion, keyOf, keyRecords, type Scope } from './keyRecords.ts'
import { openSession, timestamp, type Device, type World } from './world.ts'

interface Opened extends Scope {
  keys: { key_version: number; pub: string; priv: string }[]
}

const bytes = (text: string) => Buffer.from(text, 'base64')

/** A simulated phone of a practice member. Opening what other devices seal to it shows which keys they really hold. */
export function playPhone({ world }: { world: World }, sub: string, { practiceId = 'willow', name = 'Phone' } = {}) {
  const publicKey = Buffer.alloc(32)
  const privateKey = Buffer.alloc(32)
  sodium.crypto_box_keypair(publicKey, privateKey)
  const deviceId = randomUUID()
  world.records.devices.push({
    deviceId,
    sub,
    practiceId,
    appId: 'kivo',
    platform: 'ios',
    name,
    os: null,
    publicKey: publicKey.toString('base64'),
    keyId: 'phone',
    lastSeenAt: timestamp(world),
    removed: false,
  })
  const { token } = openSession(world, sub, practiceId)

  async function call<T>(method: string, path: string, body?: unknown): Promise<T> {
    const answer = await fetch(world.origin() + path, {
      method,
      headers: { Authorization: `Bearer ${token}`, 'X-Kivo-Device-Id': deviceId, 'Content-Type': 'application/json' },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    })
    return (await answer.json()) as T
  }

  function unseal(sealed: string): Buffer {
    const box = bytes(sealed)
    const text = Buffer.alloc(box.length - sodium.crypto_box_SEALBYTES)
    if (!sodium.crypto_box_seal_open(text, box, publicKey, privateKey)) throw new Error('Not sealed to this phone')
    return text
  }

  const open = (sealed: string) => JSON.parse(unseal(sealed).toString()) as Opened
  const updateOf = (scopeId: string) =>
    keyRecords(world).updates.find((one) => one.deviceId === deviceId && one.scope_id === scopeId)

  /** The key versions in a hand-over. Throws unless each pair is valid and the newest is current. */
  function versionsIn(sealed: string): number[] {
    const { keys, ...scope } = open(sealed)
    for (const { pub, priv } of keys) {
      const derived = Buffer.alloc(32)
      sodium.crypto_scalarmult_base(derived, bytes(priv))
      if (!derived.equals(bytes(pub))) throw new Error('A handed-over key pair is not one')
    }
    const current = currentVersion(keyOf(world, scope))
    if (keys[0]?.pub !== current?.public_key_b64) throw new Error('The newest key is not the one in force')
    return keys.map((key) => key.key_version)
  }

  function sealedLine(lineId: string, to: Device): string {
    const payload = unseal(updateOf(lineId)?.ciphertext_b64 ?? '')
    const sealed = Buffer.alloc(payload.length + sodium.crypto_box_SEALBYTES)
    sodium.crypto_box_seal(sealed, payload, bytes(to.publicKey))
    return sealed.toString('base64')
  }

  return {
    deviceId,
    /** Sends a link request and returns its id. */
    ask: async (scope_type: 'line' | 'practice' = 'line'): Promise<string> => {
      const asked = { app_id: 'kivo', scope_type, device_id: deviceId, scopes_requested: [] }
      const body = { ...asked, device_public_key_b64: publicKey.toString('base64') }
      return (await call<{ request_id: string }>('POST', '/link-requests', body)).request_id
    },
    /** The keys that came with the approval, by scope. */
    approvedWith: async (requestId: string): Promise<Record<string, number[]>> => {
      const { sealed_keys } = await call<{ sealed_keys: SealedScopeKey[] }>('GET', `/link-requests/${requestId}`)
      return Object.fromEntries(sealed_keys.map((key) => [key.scope_id, versionsIn(key.ciphertext_b64)]))
    },
    /** The versions of a scope that were handed over since. */
    handed: (scopeId: string): number[] => {
      const found = updateOf(scopeId)
      return found ? versionsIn(found.ciphertext_b64) : []
    },
    /** Hands a line's key on to another device, as every rotation does. */
    handOn: async (lineId: string, to: Device): Promise<void> => {
      const update = { device_id: to.deviceId, sub: to.sub, ciphertext_b64: sealedLine(lineId, to) }
      await call('POST', `/lines/${lineId}/key-updates`, { key_version: 1, updates: [update] })
    },
    /** Gives a line's key to a device that has asked for it. */
    approve: async (requestId: string, lineId: string, to: Device): Promise<void> => {
      const sealed_keys = [{ scope_type: 'line', scope_id: lineId, ciphertext_b64: sealedLine(lineId, to) }]
      await call('POST', `/link-requests/${requestId}/approve`, { sealed_keys })
    },
    /** Private keys as the phone now has them. */
    privateKeys: () =>
      keyRecords(world)
        .updates.filter((one) => one.deviceId === deviceId)
        .flatMap((one) => open(one.ciphertext_b64).keys.map((key) => key.priv)),
  }
}
