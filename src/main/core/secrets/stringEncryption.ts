/*
 * Connects string encryption to the shared keychain, through which it can read and store one named
 * entry.
 */
import { createStringEncryption } from '#shell/os/stringEncryption.ts'

import { keychain } from './keychain.ts'
import { KEYCHAIN_SERVICE } from './keychainCore.ts'

export const stringEncryption = createStringEncryption(
  { get: keychain.getPassword, set: keychain.setPassword },
  KEYCHAIN_SERVICE,
  'kivo_string_encryption_key',
)
