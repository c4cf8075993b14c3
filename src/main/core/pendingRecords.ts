import { readFileSync } from 'node:fs'

import { numberOrNull, recordOf } from '#shared/values/read.ts'
import type { StringEncryption } from '#shell/api.ts'

import { removePrivateFile, writePrivateFile } from './writePrivateFile.ts'

/**
 * Stores the record of an operation in progress, so that a start after a crash can finish it. A file without a valid
 * record counts as none.
 */
export function createPendingStore<T extends { at: number }>(file: () => string) {
  return {
    read: (): T | null => {
      try {
        const record: unknown = JSON.parse(readFileSync(file(), 'utf8'))
        return numberOrNull(recordOf(record).at) === null ? null : (record as T)
      } catch {
        return null
      }
    },
    write: (record: T): Promise<void> => writePrivateFile(file(), JSON.stringify(record)),
    clear: (): Promise<void> => removePrivateFile(file()),
  }
}

export interface SwitchPending {
  from_practice_id: string | null
  to_practice_id: string
  at: number
  /** Null when this computer can't encrypt: the token is never written as it is. */
  token_wrapped: string | null
  token_expiry: number | null
  user_email: string | null
}

export function createSwitchPending(file: () => string, encryption: () => StringEncryption) {
  const store = createPendingStore<SwitchPending>(file)
  return {
    ...store,
    read: (): SwitchPending | null => {
      const record = store.read()
      return typeof record?.to_practice_id === 'string' ? record : null
    },
    wrap: async (token: string): Promise<string | null> => {
      if (!(await encryption().available())) return null
      return Buffer.from(await encryption().encrypt(token)).toString('base64')
    },
    /** Null when no key opens it any longer. Rejects when the keychain doesn't answer. */
    unwrap: async (wrapped: string): Promise<string | null> => {
      if (!(await encryption().available())) throw new Error('KEYCHAIN_UNAVAILABLE')
      return encryption()
        .decrypt(Buffer.from(wrapped, 'base64'))
        .then(
          ({ text }) => text,
          () => null,
        )
    },
  }
}
