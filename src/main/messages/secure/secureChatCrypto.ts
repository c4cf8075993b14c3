import { createCipheriv, createDecipheriv, randomBytes, type KeyObject } from 'node:crypto'

export const SESSION_KEY_BYTES = 32
const IV_BYTES = 12
export const TAG_BYTES = 16

export interface EncryptedMessage {
  ciphertext: string
  nonce: string
}

/** AES-256-GCM with the tag appended, as Web Crypto writes it on the client's page. */
export function encryptBytes(key: KeyObject, plain: Uint8Array): { iv: Buffer; encrypted: Buffer } {
  const iv = randomBytes(IV_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, iv)
  return { iv, encrypted: Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]) }
}

/** Null when the key, the IV or the bytes are wrong. */
export function decryptBytes(key: KeyObject, iv: Buffer, encrypted: Buffer): Buffer | null {
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_BYTES })
    decipher.setAuthTag(encrypted.subarray(-TAG_BYTES))
    const plain = decipher.update(encrypted.subarray(0, -TAG_BYTES))
    decipher.final()
    return plain
  } catch {
    return null
  }
}

export function encryptPayload(key: KeyObject, payload: object): EncryptedMessage {
  const { iv, encrypted } = encryptBytes(key, Buffer.from(JSON.stringify(payload)))
  return { ciphertext: encrypted.toString('base64'), nonce: iv.toString('base64') }
}

export function decryptPayload(key: KeyObject, { ciphertext, nonce }: EncryptedMessage): string | null {
  return decryptBytes(key, Buffer.from(nonce, 'base64'), Buffer.from(ciphertext, 'base64'))?.toString('utf8') ?? null
}
