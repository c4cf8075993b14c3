import { zero } from '#main/core/crypto/secretBytes.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { recordOf } from '#shared/values/read.ts'

/**
 * One version of a key. The private key is a copy of its own: whoever asked for the entry zeroes it after use, and
 * whoever is handed one copies what it keeps.
 */
export interface ScopeKeyEntry {
  key_version: number
  /** Standard base64. */
  pub: string
  priv: Buffer
}

export interface HeldScopeKeys {
  scope_type: string
  scope_id: string
  /** Newest first. */
  keys: ScopeKeyEntry[]
}

/** What proving a password against the service's copies found out. */
export interface CopiesProof {
  wrapped: number
  opened: 0 | 1
  /** The copies could not be fetched, so finding none proves nothing. */
  failed?: boolean
}

/** Opens a copy under the password key in question; the private key that comes out is the caller's to zero. */
export type Unwrap = (copy: WrappedPrivateKey) => Buffer

/** The interface that a key manager registers with the key vault. */
export interface KeyScope {
  type: string
  /** Fetches the service's copies at once, while the password key may still be being derived. */
  prove?: (unwrap: Promise<Unwrap>) => Promise<CopiesProof>
  /** The password key is there: bring the keys into memory. */
  open: () => Promise<void>
  held: () => HeldScopeKeys[]
  /** Puts keys of the last run back, without password or network, and answers how many versions it kept. */
  restore: (scopeId: string, keys: ScopeKeyEntry[], practiceId: string) => number
  rotate?: (scopeId: string) => Promise<{ keyVersion: number; devices?: number }>
  clear: () => void
  /** False for keys that guard no practice content. */
  protectsContent?: false
}

export function isScopeKeyEntry(value: unknown): value is ScopeKeyEntry {
  const entry = recordOf(value)
  const version = entry.key_version
  return (
    typeof entry.pub === 'string' && Buffer.isBuffer(entry.priv) && Number.isSafeInteger(version) && Number(version) > 0
  )
}

export function zeroKeys(held: readonly HeldScopeKeys[]): void {
  for (const { keys } of held) zeroEntries(keys)
}

export function zeroEntries(keys: readonly ScopeKeyEntry[]): void {
  for (const { priv } of keys) zero(priv)
}
