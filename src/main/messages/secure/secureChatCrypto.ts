/*
 * Turns a payload object into base64 ciphertext and nonce under a session key, and back.
 * Decryption yields the JSON text unparsed, or null when decryptBytes gives nothing, so callers
 * have to handle both.
 */
import type { KeyObject } from 'node:crypto'

import { encryptBytes, decryptBytes } from '#main/core/crypto/aesGcm.ts'

export const SESSION_KEY_BYTES = 32

export interface EncryptedMessage {
  ciphertext: string
  nonce: string
}

export function encryptPayload(key: KeyObject, payload: object): EncryptedMessage {
  const { iv, encrypted } = encryptBytes(key, Buffer.from(JSON.stringify(payload)))
  return { ciphertext: encrypted.toString('base64'), nonce: iv.toString('base64') }
}

export function decryptPayload(key: KeyObject, { ciphertext, nonce }: EncryptedMessage): string | null {
  return decryptBytes(key, Buffer.from(nonce, 'base64'), Buffer.from(ciphertext, 'base64'))?.toString('utf8') ?? null
}
