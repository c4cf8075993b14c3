import { toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'

import type { ScopeKeyEntry } from './keyScope.ts'

/** A new key as its scope holds it. */
export function testEntry(key_version = 1): ScopeKeyEntry {
  const { publicKey, privateKey } = generateLineKeypair()
  return { key_version, pub: toB64(publicKey), priv: privateKey }
}
