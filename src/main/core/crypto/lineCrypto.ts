import { createHash, pbkdf2, randomBytes } from 'node:crypto'
import { promisify } from 'node:util'

import type { DeviceTransfer, WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { recordOf } from '#shared/values/read.ts'

import { encryptBytes, decryptBytes } from './aesGcm.ts'
import { fromB64, toB64 } from './base64.ts'
import { readJson, secretFromB64, secretToB64, zero } from './secretBytes.ts'

/** Wraps and unwraps. The key itself can't be read back, only forgotten, after which it does neither. */
export interface PasswordKey {
  encrypt: (plaintext: Uint8Array) => WrappedPrivateKey
  decrypt: (wrapped: WrappedPrivateKey) => Buffer
  forget: () => void
}

/** Takes the bytes over and zeroes them when it is forgotten. */
function aesKey(key: Buffer): PasswordKey {
  let forgotten = false
  const usable = () => {
    if (forgotten) throw new Error('password_key_forgotten')
    return key
  }
  return {
    encrypt: (plaintext) => {
      const { iv, encrypted } = encryptBytes(usable(), plaintext)
      return { nonce: toB64(iv), ciphertext: toB64(encrypted) }
    },
    decrypt: ({ nonce, ciphertext }) => {
      const plaintext = decryptBytes(usable(), fromB64(nonce), fromB64(ciphertext))
      if (!plaintext) throw new Error('wrapped_by_another_key')
      return plaintext
    },
    forget: () => {
      forgotten = true
      zero(key)
    },
  }
}

export const generateSalt = (): Buffer => randomBytes(16)

export async function deriveLineKey(password: string, salt: Uint8Array): Promise<PasswordKey> {
  return aesKey(await promisify(pbkdf2)(password, salt, 600_000, 32, 'sha256'))
}

/** The wrapped plaintext is the key's base64 encoding, not its bytes. */
export function encryptField(privateKey: Uint8Array, key: PasswordKey): WrappedPrivateKey {
  const text = secretToB64(privateKey)
  try {
    return key.encrypt(text)
  } finally {
    zero(text)
  }
}

/** The private key's bytes, which the caller zeroes. Fails when another key wrapped it or the record was changed. */
export function decryptField(wrapped: WrappedPrivateKey, key: PasswordKey): Buffer {
  const text = key.decrypt(wrapped)
  try {
    const privateKey = secretFromB64(text)
    if (!privateKey) throw new Error('wrapped_key_not_base64')
    return privateKey
  } finally {
    zero(text)
  }
}

export function decryptFromDeviceTransfer(
  { nonce, ciphertext, salt }: DeviceTransfer,
  deviceCode: string,
): { password: string; salt: Buffer } {
  const key = aesKey(createHash('sha256').update(deviceCode).digest())
  const text = key.decrypt({ nonce, ciphertext })
  try {
    const { password } = recordOf(readJson(text))
    if (typeof password !== 'string') throw new Error('device_transfer_without_password')
    return { password, salt: fromB64(salt) }
  } finally {
    zero(text)
    key.forget()
  }
}
