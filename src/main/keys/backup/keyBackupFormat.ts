import { randomBytes } from 'node:crypto'

import { deriveBackupKeypair, KEY_BACKUP_KDF, type StretchLimits } from '#main/core/crypto/backupKeypair.ts'
import { fromB64Loose, sameKey, toB64 } from '#main/core/crypto/base64.ts'
import {
  importPublicKey,
  openSealedKeys,
  publicKeyFor,
  sealKeys,
  type BoxKeyPair,
} from '#main/core/crypto/lineSealedBox.ts'
import { zero, zeroWithin } from '#main/core/crypto/secretBytes.ts'
import { isScopeKeyEntry, type HeldScopeKeys, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { KeyBackupKdf, KeyBackupPart, KeyBackupRecord, ServedKeyBackup } from '#shared/account/keyApi.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

import { normalizeRecoveryCode, recoveryCodeHash } from './recoveryCode.ts'

const SCOPE_TYPES = ['inbox', 'practice', 'line']
const PURPOSE = 'kivo_key_backup'
/** The service chooses the key derivation cost; beyond this it would hang the computer. */
const MOST_PASSES = 8
const MOST_MEMORY = 256 * 1024 * 1024

const keyOf = ({ scope_type, scope_id }: { scope_type: string; scope_id: string }) => `${scope_type}:${scope_id}`

/** Whether the private key belongs to the public one. */
const entryIsValid = ({ pub, priv }: ScopeKeyEntry): boolean => priv.length === 32 && sameKey(pub, publicKeyFor(priv))

/** The scopes of a backup, deduplicated and with valid key pairs only. */
function tidyScopes(scopes: readonly HeldScopeKeys[]): HeldScopeKeys[] {
  const tidy = new Map<string, Map<number, ScopeKeyEntry>>()
  const named = new Map<string, HeldScopeKeys>()
  for (const scope of scopes) {
    if (!SCOPE_TYPES.includes(scope.scope_type) || !scope.scope_id) continue
    const keys = scope.keys.filter((entry) => isScopeKeyEntry(entry) && entryIsValid(entry))
    if (keys.length === 0) continue
    const versions = tidy.get(keyOf(scope)) ?? new Map<number, ScopeKeyEntry>()
    for (const entry of keys) versions.set(entry.key_version, entry)
    tidy.set(keyOf(scope), versions)
    named.set(keyOf(scope), scope)
  }
  return [...named].map(([key, { scope_type, scope_id }]) => ({
    scope_type,
    scope_id,
    keys: [...(tidy.get(key)?.values() ?? [])],
  }))
}

function sealPart({ scope_type, scope_id, keys }: HeldScopeKeys, sub: string, publicKey: Buffer): KeyBackupPart {
  const newestFirst = [...keys].sort((one, other) => other.key_version - one.key_version)
  const payload = {
    v: 2,
    purpose: PURPOSE,
    sub,
    scope_type,
    scope_id,
    keys: newestFirst.map(({ key_version, pub, priv }) => ({ key_version, pub, priv })),
  }
  return {
    scope_type,
    scope_id,
    key_versions: newestFirst.map((entry) => entry.key_version).reverse(),
    sealed_b64: sealKeys(payload, publicKey).ciphertext_b64,
  }
}

/** The body that turns the backup on under a code. */
export async function createKeyBackup(
  typedCode: string,
  sub: string,
  scopes: readonly HeldScopeKeys[],
  { opslimit, memlimit }: StretchLimits = KEY_BACKUP_KDF,
): Promise<KeyBackupRecord> {
  const code = normalizeRecoveryCode(typedCode)
  if (!code) throw new Error('recovery_code_format')
  const tidy = tidyScopes(scopes)
  if (tidy.length === 0) throw new Error('key_backup_empty')
  const salt = randomBytes(16)
  const { publicKey, privateKey } = await deriveBackupKeypair(code, salt, { opslimit, memlimit })
  zero(privateKey)
  return {
    code_hash: recoveryCodeHash(code),
    kdf: { alg: KEY_BACKUP_KDF.alg, opslimit, memlimit, salt_b64: toB64(salt) },
    backup_public_key_b64: toB64(publicKey),
    parts: tidy.map((scope) => sealPart(scope, sub, publicKey)),
  }
}

/** The held scopes that bring the backup something new. A part never loses a version that only it has. */
export function scopesToRefresh(
  stored: readonly Pick<KeyBackupPart, 'scope_type' | 'scope_id' | 'key_versions'>[],
  held: readonly HeldScopeKeys[],
): HeldScopeKeys[] {
  const storedVersions = new Map(stored.map((part) => [keyOf(part), part.key_versions]))
  return tidyScopes(held).filter((scope) => {
    const versions = storedVersions.get(keyOf(scope))
    const have = new Set(scope.keys.map((entry) => entry.key_version))
    return !versions || (versions.every((version) => have.has(version)) && have.size > new Set(versions).size)
  })
}

/** The body that brings some parts up to date, sealed to the backup key that the service has. */
export function resealKeyBackup(backupPublicKeyB64: string, sub: string, scopes: readonly HeldScopeKeys[]) {
  const publicKey = importPublicKey(backupPublicKeyB64)
  return {
    backup_public_key_b64: backupPublicKeyB64,
    parts: tidyScopes(scopes).map((scope) => sealPart(scope, sub, publicKey)),
  }
}

/** The key derivation parameters of a backup, or null when they are unsupported or too costly. */
function stretchOf({ alg, opslimit, memlimit, salt_b64 }: KeyBackupKdf) {
  const salt = fromB64Loose(salt_b64)
  const within = (value: number, least: number, most: number) =>
    Number.isInteger(value) && value >= least && value <= most
  const sound = alg === KEY_BACKUP_KDF.alg && within(opslimit, 1, MOST_PASSES) && within(memlimit, 8192, MOST_MEMORY)
  return sound && salt?.length === 16 ? { salt, limits: { opslimit, memlimit } } : null
}

export async function codeOpensBackup(
  typedCode: string,
  { kdf, backup_public_key_b64 }: Pick<ServedKeyBackup, 'kdf' | 'backup_public_key_b64'>,
): Promise<boolean> {
  const code = normalizeRecoveryCode(typedCode)
  const stretch = stretchOf(kdf)
  if (!code || !stretch) return false
  const { publicKey, privateKey } = await deriveBackupKeypair(code, stretch.salt, stretch.limits)
  zero(privateKey)
  return sameKey(backup_public_key_b64, toB64(publicKey))
}

/** The keys that a code brings back; the caller zeroes them. A part with anything wrong in it is left out whole. */
export async function openKeyBackup(
  typedCode: string,
  served: ServedKeyBackup,
  sub: string,
): Promise<{ scopes: HeldScopeKeys[]; skipped: number }> {
  const code = normalizeRecoveryCode(typedCode)
  if (!code) throw new Error('recovery_code_format')
  const stretch = stretchOf(served.kdf)
  if (!stretch) throw new Error('key_backup_invalid')
  const pair = await deriveBackupKeypair(code, stretch.salt, stretch.limits)
  try {
    if (!sameKey(served.backup_public_key_b64, toB64(pair.publicKey))) throw new Error('recovery_code_wrong')
    const opened = served.parts.map((part) => openPart(part, pair, sub))
    const scopes = opened.filter((scope) => scope !== null)
    if (scopes.length === 0) throw new Error('key_backup_invalid')
    return { scopes: tidyScopes(scopes), skipped: opened.length - scopes.length }
  } finally {
    zero(pair.privateKey)
  }
}

function openPart(part: KeyBackupPart, pair: BoxKeyPair, sub: string): HeldScopeKeys | null {
  let payload: unknown
  try {
    payload = openSealedKeys({ ciphertext_b64: part.sealed_b64 }, pair)
  } catch {
    return null
  }
  const scope = scopeKeysFromPayload(payload, sub, part)
  if (scope?.keys.every(entryIsValid)) return scope
  zeroWithin(payload)
  return null
}

/** The keys in an opened part, if it is the part that it was listed as. */
function scopeKeysFromPayload(
  value: unknown,
  sub: string,
  { scope_type, scope_id }: Pick<KeyBackupPart, 'scope_type' | 'scope_id'>,
): HeldScopeKeys | null {
  const payload = recordOf(value)
  if (payload.purpose !== PURPOSE || payload.sub !== sub) return null
  if (!SCOPE_TYPES.includes(scope_type) || (scope_type === 'inbox' && scope_id !== sub)) return null
  // The first backups held the inbox alone, one level down.
  const scope = payload.v === 1 ? recordOf(payload.inbox) : payload
  const versionFits = payload.v === 1 ? scope_type === 'inbox' && scope.v === 1 : payload.v === 2
  if (!versionFits || scope.scope_type !== scope_type || scope.scope_id !== scope_id) return null
  const keys = listOf(scope.keys).filter(isScopeKeyEntry)
  return keys.length > 0 ? { scope_type, scope_id, keys } : null
}

/** Whether the service's backup key matches the pinned one; a changed key must be confirmed with its code. */
export function pinDecision(pinned: string | null, served: string): 'first' | 'same' | 'changed' {
  if (!pinned) return 'first'
  return sameKey(pinned, served) ? 'same' : 'changed'
}
