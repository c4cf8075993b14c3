import { createCipheriv, createDecipheriv, randomBytes, type CipherKey } from 'node:crypto'

import { zero } from './secretBytes.ts'

const IV_BYTES = 12
export const TAG_BYTES = 16

/** AES-256-GCM with the tag appended, as Web Crypto writes it. */
export function encryptBytes(key: CipherKey, plain: Uint8Array): { iv: Buffer; encrypted: Buffer } {
  const iv = randomBytes(IV_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, iv)
  return { iv, encrypted: Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]) }
}

/** Null when the key, the IV or the bytes are wrong. */
export function decryptBytes(key: CipherKey, iv: Uint8Array, encrypted: Buffer): Buffer | null {
  let plain: Buffer | null = null
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_BYTES })
    decipher.setAuthTag(encrypted.subarray(-TAG_BYTES))
    plain = decipher.update(encrypted.subarray(0, -TAG_BYTES))
    decipher.final()
    return plain
  } catch {
    zero(plain)
    return null
  }
}
