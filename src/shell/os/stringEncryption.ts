import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

import type { KeychainAccess, StringEncryption } from '#shell/api.ts'

const CIPHER = 'aes-256-gcm'
const VERSION = 1
const NONCE_BYTES = 12
const TAG_BYTES = 16

/**
 * Encrypts with a key that only the keychain holds. It is read for every operation, so an erased key is gone at once.
 */
export function createStringEncryption(
  keychain: Pick<KeychainAccess, 'get' | 'set'>,
  service: string,
  account: string,
): StringEncryption {
  let making: Promise<Buffer> | null = null

  async function storedKey(): Promise<Buffer | null> {
    const stored = await keychain.get(service, account)
    return stored === null ? null : Buffer.from(stored, 'base64')
  }

  async function makeKey(): Promise<Buffer> {
    const stored = await storedKey()
    if (stored) return stored
    const key = randomBytes(32)
    await keychain.set(service, account, key.toString('base64'))
    return key
  }

  /** One at a time: of two new keys made at once, one would be lost with what it locked. */
  function keyToEncrypt(): Promise<Buffer> {
    making ??= makeKey().finally(() => {
      making = null
    })
    return making
  }

  return {
    available: () =>
      keyToEncrypt().then(
        () => true,
        () => false,
      ),
    encrypt: async (text) => {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, await keyToEncrypt(), nonce)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([Buffer.from([VERSION]), nonce, cipher.getAuthTag(), sealed])
    },
    decrypt: async (bytes) => {
      const key = await storedKey()
      if (!key || bytes[0] !== VERSION || bytes.length < 1 + NONCE_BYTES + TAG_BYTES) throw new Error('UNREADABLE')
      const tagFrom = 1 + NONCE_BYTES
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(1, tagFrom))
      decipher.setAuthTag(bytes.subarray(tagFrom, tagFrom + TAG_BYTES))
      const text = Buffer.concat([decipher.update(bytes.subarray(tagFrom + TAG_BYTES)), decipher.final()])
      // There is only one key and format so far; data in an older one would ask for re-encryption here.
      return { text: text.toString('utf8'), encryptAgain: false }
    },
  }
}
