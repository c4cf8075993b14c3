/*
 * Creates, finds and forgets the key pairs by which this computer is known to the service. A
 * database row holds the device id, public key and owner, and the keychain holds the private key
 * under an account built from practice and device id; the two are written and removed separately,
 * so much of the code deals with one existing without the other. Lookups go through a memo of
 * promises that is checked against the rows before reuse. Private keys are read from the keychain
 * for each use, and the decoded bytes are zeroed afterwards.
 */
import { randomUUID } from 'node:crypto'

import { quietly } from '#main/core/async/quietly.ts'
import { fromB64, fromB64Loose } from '#main/core/crypto/base64.ts'
import { hkdf32 } from '#main/core/crypto/hkdf32.ts'
import { generateLineKeypair, keypairOf as boxKeypairOf, openSealedMessage } from '#main/core/crypto/lineSealedBox.ts'
import { readJson, zero } from '#main/core/crypto/secretBytes.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { KEYCHAIN_SERVICE, MASTER_KEY_PREFIX, type Keychain } from '#main/core/secrets/keychainCore.ts'
import { deviceRingProof } from '#main/core/session/ringLogin.ts'
import { LAST_SIGN_IN, readAccount, readSignIn } from '#main/core/session/signInMemory.ts'
import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'

import type { DeviceKeysStore, DeviceRow } from './deviceKeysStore.ts'

const PRIVATE_KEY_PREFIX = 'kivo_line_device_private_key::'
/**
 * Separates the signing seed from other uses of the same private key. Another label would give
 * every device another seed.
 */
const SIGNING_KEY_LABEL = 'kivo-device-signing-v1'
const RETIRED_KEY = 'device_identity_retired'
/**
 * Ten minutes during which a row without its private key is answered from memory before the
 * keychain is asked again.
 */
const ORPHAN_RECHECK_MS = 600_000

/**
 * The private key alone is enough to rebuild a pair. Malformed input throws, which the restore
 * relies on to skip damaged entries.
 */
function publicKeyOf(privateKeyB64: string): string {
  const secret = fromB64(privateKeyB64)
  const { publicKey, privateKey } = boxKeypairOf(secret)
  zero(secret, privateKey)
  return publicKey.toString('base64url')
}

export interface DeviceKeypair {
  deviceId: string
  publicKeyB64: string
}

export interface DeviceIdentityDeps {
  keychain: Pick<Keychain, 'getPassword' | 'setPassword' | 'deletePassword' | 'findCredentials'>
  rows: DeviceKeysStore
  meta: MetaStore
  forgetPracticeKeys: (practiceId: string) => void
  /** Whether the keychain lacks the key that opens what others seal to this computer. */
  noteKeyMissing: (isMissing: boolean) => void
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/**
 * The restore splits this account at `::` to get both ids back, so neither may contain that
 * separator.
 */
const accountOf = (practiceId: string, deviceId: string) => `${PRIVATE_KEY_PREFIX}${practiceId}::${deviceId}`
const keypairOf = ({ device_id, public_key_b64 }: DeviceRow): DeviceKeypair => ({
  deviceId: device_id,
  publicKeyB64: public_key_b64 ?? '',
})

/** This computer's identities at the service: a box key pair for each practice and person who signs in on it. */
export function createDeviceIdentity({
  keychain,
  rows,
  meta,
  forgetPracticeKeys,
  noteKeyMissing,
  now,
  info,
  warn,
}: DeviceIdentityDeps) {
  // Holds promises, not results, so that calls made while a lookup is still running share it and
  // create only one key pair.
  const memo = new Map<string, Promise<DeviceKeypair>>()
  /** When a row was last seen without its private key, by keychain account. */
  const orphanedAt = new Map<string, number>()

  // `p1::ana` for a person, `p1::` for an identity without an owner. `forgetMemos` depends on the
  // owner being the last part.
  const memoKey = (practiceId: string, owner: string | null) => `${practiceId}::${owner ?? ''}`
  const readPrivateKey = (row: DeviceRow) =>
    keychain.getPassword(KEYCHAIN_SERVICE, accountOf(row.practice_id, row.device_id))

  function identityOwner(): string | null {
    return readAccount(meta, LAST_SIGN_IN)?.sub ?? null
  }

  /** Null asks for the identity that belongs to nobody yet. */
  function ownerOrCurrent(sub?: string | null): string | null {
    // Undefined means whoever signed in last, and so differs from null. Callers have to pass the
    // one they mean.
    return sub === undefined ? identityOwner() : sub
  }

  // A database that can't be read looks like a missing identity here, instead of an error.
  function ownDeviceRow(practiceId: string, sub?: string | null) {
    const row = quietly(() => rows.find(practiceId, ownerOrCurrent(sub)))
    return row && { device_id: row.device_id, public_key_b64: row.public_key_b64 ?? '' }
  }

  function ownDeviceIdFor(practiceId: string, sub?: string | null): string | null {
    return ownDeviceRow(practiceId, sub)?.device_id ?? null
  }

  function currentOwnDeviceId(): string | null {
    const last = readSignIn(meta, LAST_SIGN_IN)
    return last?.practiceId ? ownDeviceIdFor(last.practiceId, last.sub) : null
  }

  // Gives the identity's id and public key and creates the pair if there is no row. It also
  // answers for a row whose private key is missing, so success doesn't prove that this computer
  // can open anything.
  async function ensureDeviceKeypair(practiceId: string, sub?: string | null): Promise<DeviceKeypair> {
    const owner = ownerOrCurrent(sub)
    const key = memoKey(practiceId, owner)
    // Nothing is awaited between reading the memo and filling it, so two callers can't both start
    // a lookup. A caller that finds an entry waits for it, and if it failed or is out of date,
    // drops it and goes round again.
    for (;;) {
      const held = memo.get(key)
      if (!held) {
        const lookup = findOrCreate(practiceId, owner)
        memo.set(key, lookup)
        return lookup.catch((error: unknown) => {
          // Only this call's own entry is removed. The memo may have been cleared meanwhile, and a
          // newer lookup put in its place.
          if (memo.get(key) === lookup) memo.delete(key)
          throw error
        })
      }
      const identity = await held.catch(() => null)
      if (identity && isStillValid(identity, practiceId, owner)) return identity
      if (memo.get(key) === held) memo.delete(key)
    }
  }

  function isStillValid({ deviceId }: DeviceKeypair, practiceId: string, owner: string | null): boolean {
    const orphaned = orphanedAt.get(accountOf(practiceId, deviceId))
    // Seen without its key at 1_000, an identity is looked up again from 601_000 on.
    if (orphaned !== undefined && now() - orphaned >= ORPHAN_RECHECK_MS) return false
    // The row may have been removed or claimed since the lookup, so the memo alone doesn't count.
    return rows.find(practiceId, owner)?.device_id === deviceId
  }

  async function findOrCreate(practiceId: string, owner: string | null): Promise<DeviceKeypair> {
    const row = rows.find(practiceId, owner)
    if (!row) return create(practiceId, owner)
    const account = accountOf(practiceId, row.device_id)
    // A keychain that refuses to answer is treated like one without the key: the row stays and is
    // checked again later. A key that is found ends the waiting period.
    if (await readPrivateKey(row).catch(() => null)) orphanedAt.delete(account)
    else {
      // Never replaced: the service seals to this device until someone removes it there.
      orphanedAt.set(account, now())
      warn('device_keypair_orphaned', { device_id: row.device_id, practice_id: practiceId })
    }
    return keypairOf(row)
  }

  async function create(practiceId: string, owner: string | null): Promise<DeviceKeypair> {
    const { publicKey, privateKey } = generateLineKeypair()
    const deviceId = randomUUID()
    const publicKeyB64 = publicKey.toString('base64url')
    const secret = privateKey.toString('base64url')
    zero(privateKey)
    // The keychain comes before the row. If it refuses, nothing is inserted and the next call can
    // try again; the other way round, a row would remain whose private key was never stored.
    await keychain.setPassword(KEYCHAIN_SERVICE, accountOf(practiceId, deviceId), secret)
    rows.insert({ device_id: deviceId, practice_id: practiceId, public_key_b64: publicKeyB64, owner_sub: owner }, now())
    info('device_keypair_created', { device_id: deviceId, practice_id: practiceId })
    return { deviceId, publicKeyB64 }
  }

  // Unlike `ensureDeviceKeypair` it creates nothing and asks the keychain each time. A missing row
  // and a missing key are separate errors.
  async function getDeviceKeypair(
    practiceId: string,
    sub?: string | null,
  ): Promise<DeviceKeypair & { privateKeyB64: string }> {
    const row = rows.find(practiceId, ownerOrCurrent(sub))
    if (!row) throw new Error('Device keypair not initialized')
    // Rejects while the keychain is locked or doesn't answer.
    const privateKeyB64 = await readPrivateKey(row)
    // Noted only for the person who signed in last, since a lookup for somebody named says nothing
    // about them. A read that rejects doesn't get here and leaves the note unchanged.
    if (sub === undefined) noteKeyMissing(!privateKeyB64)
    if (!privateKeyB64) throw new Error('Device private key missing from keychain')
    return { ...keypairOf(row), privateKeyB64 }
  }

  // Derives the seed from the private key, the device id and the label, so it comes out the same
  // each time and is stored nowhere. Null means that the row or its key is missing; the caller
  // owns the returned buffer.
  async function signingSeed(deviceId: string): Promise<Buffer | null> {
    const row = rows.all().find(({ device_id }) => device_id === deviceId)
    const privateKeyB64 = row && (await readPrivateKey(row))
    if (!privateKeyB64) return null
    const privateKey = fromB64(privateKeyB64)
    const seed = hkdf32(privateKey, deviceId, SIGNING_KEY_LABEL)
    zero(privateKey)
    return seed
  }

  async function openSealedBytesForDevice(ciphertextB64: string, practiceId: string): Promise<Buffer> {
    // Outside the `try`, so a missing key or a locked keychain keeps its own error and isn't
    // reported as a failed opening.
    const { publicKeyB64, privateKeyB64 } = await getDeviceKeypair(practiceId)
    const privateKey = fromB64(privateKeyB64)
    try {
      return openSealedMessage({ ciphertext_b64: ciphertextB64 }, { publicKey: fromB64(publicKeyB64), privateKey })
    } catch (cause) {
      throw new Error('Failed to open sealed key update', { cause })
    } finally {
      zero(privateKey)
    }
  }

  async function openSealedForDevice(ciphertextB64: string, practiceId: string): Promise<unknown> {
    return readJson(await openSealedBytesForDevice(ciphertextB64, practiceId))
  }

  /** Answers the challenge of a ring-only sign-in; null when this computer can't. */
  async function deviceKeyRingProof(
    practiceId: string,
    deviceId: string,
    serverPublicKeyB64Url: string,
    transcript: string,
    sub: string,
  ): Promise<string | null> {
    const pair = await getDeviceKeypair(practiceId, sub).catch(() => null)
    // The challenge names one device. If the person's identity here has another id, or its key
    // couldn't be read, there is nothing to prove with.
    if (pair?.deviceId !== deviceId) return null
    const privateKey = fromB64Loose(pair.privateKeyB64)
    try {
      return deviceRingProof({
        privateKey,
        publicKey: fromB64Loose(pair.publicKeyB64),
        serverPublicKey: fromB64Loose(serverPublicKeyB64Url),
        transcript,
      })
    } finally {
      zero(privateKey)
    }
  }

  function forgetMemos(owner: string | null, practiceId: string | null): void {
    for (const key of memo.keys()) {
      // Without a practice the end of the key decides: `::ana` matches `p1::ana` and `p2::ana`,
      // while a bare `::` matches only keys without an owner. A map may lose entries while its
      // keys are being walked.
      if (practiceId === null ? key.endsWith(`::${owner ?? ''}`) : key === memoKey(practiceId, owner)) memo.delete(key)
    }
  }

  // Turns an error into false, so that one entry the keychain won't delete doesn't stop the
  // removal of the others.
  async function removeSecret(account: string): Promise<boolean> {
    try {
      return await keychain.deletePassword(KEYCHAIN_SERVICE, account)
    } catch (error) {
      warn('device_key_remove_failed', { error: String(error) })
      return false
    }
  }

  /** Removes private keys from the keychain: all, or with `keepIdentity` those that no row names. The rows stay. */
  async function forgetDeviceKeys({
    keepIdentity = false,
    onboardingKey = false,
  }: {
    keepIdentity?: boolean
    onboardingKey?: boolean
  }): Promise<number> {
    // The rows give their accounts without the keychain's help. When everything is to go, those
    // keys are tried even if listing fails; the list only adds the ones that no row names.
    const named = new Set(rows.all().map((row) => accountOf(row.practice_id, row.device_id)))
    const accounts = new Set(keepIdentity ? [] : named)
    try {
      for (const { account } of await keychain.findCredentials(KEYCHAIN_SERVICE)) {
        if (account.startsWith(PRIVATE_KEY_PREFIX) && !(keepIdentity && named.has(account))) accounts.add(account)
      }
    } catch (error) {
      warn('device_key_sweep_list_failed', { error: String(error) })
    }
    if (onboardingKey) accounts.add(MASTER_KEY_PREFIX + ONBOARDING_PRACTICE)
    let removed = 0
    // Counts only what the keychain reports as deleted, not each attempt.
    for (const account of accounts) if (await removeSecret(account)) removed += 1
    // The memo and the waiting periods describe the keychain as it was before the removal, so the
    // next lookup has to read it again.
    memo.clear()
    orphanedAt.clear()
    noteKeyMissing(false)
    if (onboardingKey) forgetPracticeKeys(ONBOARDING_PRACTICE)
    if (removed > 0) info('device_keys_forgotten', { removed, kept_identity: keepIdentity })
    return removed
  }

  /** Without a practice, the person's identities in all of them. */
  async function forgetIdentity(practiceId: string | null, sub: string | null, reason: string): Promise<number> {
    const forgotten = rows.ofOwner(sub, practiceId)
    for (const row of forgotten) {
      await removeSecret(accountOf(row.practice_id, row.device_id))
      // The row goes even if its key couldn't be deleted. Otherwise the next lookup would find it
      // and hand out the forgotten identity again; a key left behind has no row, and
      // `forgetDeviceKeys` sweeps it later.
      rows.remove(row.device_id)
    }
    forgetMemos(sub, practiceId)
    noteKeyMissing(false)
    info('device_identity_forgotten', { reason, practice_id: practiceId, devices: forgotten.length })
    return forgotten.length
  }

  /**
   * Rebuilds the rows of a lost database from the private keys in the keychain. They start unclaimed; at the next
   * sign-in the service's device list says whose they are.
   */
  async function restoreFromKeychain(): Promise<number> {
    // An error while listing rejects the whole restore, before any row is written.
    const entries = (await keychain.findCredentials(KEYCHAIN_SERVICE)).filter(({ account }) =>
      account.startsWith(PRIVATE_KEY_PREFIX),
    )
    let devices = 0
    for (const { account, password } of entries) {
      // The account's remainder `p1::abc` gives the practice `p1` and the device `abc`.
      const [practice_id = '', device_id = ''] = account.slice(PRIVATE_KEY_PREFIX.length).split('::')
      const public_key_b64 = quietly(() => publicKeyOf(password))
      if (!public_key_b64) {
        warn('device_identity_unreadable', { device_id, practice_id })
        continue
      }
      rows.insert({ device_id, practice_id, public_key_b64, owner_sub: null }, now())
      devices += 1
    }
    memo.clear()
    if (devices > 0) warn('device_identity_restored', { devices })
    return devices
  }

  // Counts the rows that `claim` accepted, so ids unknown here or already owned add nothing.
  function claimIdentity(deviceIds: string[], sub: string): number {
    const devices = deviceIds.filter((deviceId) => rows.claim(deviceId, sub)).length
    // Only memos without an owner are dropped, since their rows may have just been given one.
    forgetMemos(null, null)
    if (devices > 0) info('device_identity_claimed', { devices })
    return devices
  }

  return {
    identityOwner,
    ownDeviceRow,
    ownDeviceIdFor,
    currentOwnDeviceId,
    ensureDeviceKeypair,
    getDeviceKeypair,
    signingSeed,
    openSealedBytesForDevice,
    openSealedForDevice,
    deviceKeyRingProof,
    // Counts rows, so an identity whose private key is missing is included, and so is an unclaimed
    // one.
    hasDeviceIdentity: () => rows.all().length > 0,
    // False also when the database can't be read.
    holdsIdentity: (practiceId: string, sub: string) => quietly(() => rows.find(practiceId, sub) !== null) ?? false,
    unclaimedDeviceIds: () =>
      quietly(() => [...new Set(rows.ofOwner(null, null).map((row) => row.device_id))].filter(Boolean)) ?? [],
    restoreFromKeychain,
    claimIdentity,
    forgetIdentity,
    forgetDeviceKeys,
    // A note that isn't valid JSON, or that gives another reason, reads as no note.
    identityRetiredNote: (): 'other_account' | null =>
      quietly(() => (JSON.parse(meta.get(RETIRED_KEY) ?? '') as { reason?: unknown }).reason === 'other_account')
        ? 'other_account'
        : null,
    clearIdentityRetiredNote: () => void quietly(() => meta.delete(RETIRED_KEY)),
  }
}
