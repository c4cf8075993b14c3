import type { PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'

import type { HeldScopeKeys, ScopeKeyEntry } from './keyScope.ts'

// The interfaces through which line keys, device linking and the key backup call each other; direct imports would be a
// cycle.

export interface LineKeyOperations {
  /** The vault holds the password key, so that new copies can be wrapped. */
  isUnlocked: () => boolean
  /** Not while keys from before a forgotten password wait to be opened. */
  mayMakeKeys: () => boolean
  /** Keys from before a forgotten password may still come back, for example with the recovery code. */
  waitsForKeys: () => boolean
  wrapSecret: (privateKey: Uint8Array) => WrappedPrivateKey
  /** The caller zeroes the private key. */
  unwrapSecret: (wrapped: WrappedPrivateKey) => Buffer
  currentSaltB64: () => string | null
  adoptPasswordKey: (key: PasswordKey, salt: Buffer) => void
  /** Opens every key scope again with the password key in memory. */
  reopenAll: () => Promise<void>
  /** The next key version of a line, handed to every linked device. */
  rotateLineKeypair: (lineId: string) => Promise<{ keyVersion: number; devices: number }>
  /**
   * Keeps versions that another device handed over: `kept` in memory, `stored` also as a copy under the password. A key
   * that doesn't fit its public key, or would replace another one, isn't kept. Versions from before a fresh start only
   * come with an approval of this computer.
   */
  importLineKey: (
    lineId: string,
    keys: ScopeKeyEntry[],
    isApproved?: boolean,
  ) => Promise<{ kept: number; stored: number }>
  /** Every line key held. The caller zeroes the private keys. */
  backupEntries: () => HeldScopeKeys[]
  /** Keeps the versions whose public key the service lists, and answers how many now have a copy under the password. */
  importFromBackup: (lineId: string, keys: ScopeKeyEntry[]) => Promise<number>
}

export interface DeviceLinkOperations {
  /** Seals all held versions of a line to devices, by default to every linked one, and returns how many got them. */
  distributeLineKey: (
    lineId: string,
    options?: { onlySub?: string; pendingOnly?: boolean; keyVersion?: number },
  ) => Promise<number>
  /** Whether no other device is left that could hand over the keys of a line, or of the practice. */
  isKeyLost: (scopeId: string, scopeType?: 'line' | 'practice') => Promise<boolean>
  /** Imports line keys that other devices sealed to this one, and returns the number of lines. */
  applyKeyUpdates: () => Promise<number>
  /** Tells the service which lines this computer holds, and returns how many links it keeps. */
  selfDeclare: (lineIds: string[]) => Promise<number>
}

export interface KeyBackupOperations {
  /** Three seconds after an unlock with the password. */
  onKeysUnlocked: () => Promise<void>
  /** A key was added: the backup follows two seconds after the last such call. */
  refreshKeyBackupSoon: () => void
}
