import { createCipheriv, createDecipheriv, randomFillSync } from 'node:crypto'

import { hkdf32 } from '#main/core/crypto/hkdf32.ts'
import { secretBuffer, secretFromB64, secretToB64, zero } from '#main/core/crypto/secretBytes.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'

import { KEYCHAIN_SERVICE, MASTER_KEY_PREFIX, type Keychain } from './keychainCore.ts'

const NONCE_BYTES = 12

/** Part of the key itself: what was sealed for one purpose opens for no other. */
export type FieldPurpose = 'messages' | 'attachments' | 'tokens' | 'submissions' | 'payments' | 'scope_keys'

/** The key refused the payload, or is gone for good. Any other failure means that the keychain didn't answer, and may pass. */
export class FieldUnreadableError extends Error {
  override readonly name = 'FieldUnreadableError'
  readonly code = 'FIELD_UNREADABLE'

  constructor(cause: unknown) {
    super('FIELD_UNREADABLE', { cause })
  }
}

export interface FieldEncryptionDeps {
  keychain: Pick<Keychain, 'getSecret' | 'setSecret'>
  practiceWritesAreClosed: () => boolean
  info: LogEvent
}

/** What is derived from a master key is kept with it, so that both are forgotten together. */
interface PracticeKeys {
  master: Promise<Buffer>
  fields: Map<FieldPurpose, Buffer>
}

export type FieldEncryption = ReturnType<typeof createFieldEncryption>

export function createFieldEncryption({ keychain, practiceWritesAreClosed, info }: FieldEncryptionDeps) {
  const practices = new Map<string, PracticeKeys>()
  // Generated in batches: asking the system for twelve random bytes takes as long as encrypting a text.
  const nonces = Buffer.alloc(NONCE_BYTES * 256)
  let nonceAt = nonces.length

  function nextNonce(): Buffer {
    if (nonceAt === nonces.length) {
      randomFillSync(nonces)
      nonceAt = 0
    }
    return nonces.subarray(nonceAt, (nonceAt += NONCE_BYTES))
  }

  async function readOrCreateMasterKey(practiceId: string): Promise<Buffer> {
    const account = MASTER_KEY_PREFIX + practiceId
    const stored = await keychain.getSecret(KEYCHAIN_SERVICE, account)
    if (stored?.length) {
      const master = secretFromB64(stored)
      zero(stored)
      if (!master) throw new FieldUnreadableError('db_master_key_damaged')
      return master
    }
    if (practiceWritesAreClosed() && practiceId !== ONBOARDING_PRACTICE) throw new Error('practice_writes_closed')
    const created = randomFillSync(secretBuffer(32))
    const encoded = secretToB64(created)
    await keychain.setSecret(KEYCHAIN_SERVICE, account, encoded).finally(() => zero(encoded))
    info('db_master_key_created', { practice_id: practiceId })
    return created
  }

  function keysOf(practiceId: string): PracticeKeys {
    const held = practices.get(practiceId)
    if (held) return held
    const keys: PracticeKeys = { master: readOrCreateMasterKey(practiceId), fields: new Map() }
    practices.set(practiceId, keys)
    keys.master.catch(() => {
      if (practices.get(practiceId) === keys) practices.delete(practiceId)
    })
    return keys
  }

  /** The practice's 32 bytes, made when it has none. Use them at once: they are zeroed when it is forgotten. */
  function ensureDbMasterKey(practiceId: string): Promise<Buffer> {
    return keysOf(practiceId).master
  }

  /** `work` is synchronous, so the keys can't be zeroed while it runs. */
  async function withKeys<T>(
    practiceId: string,
    purpose: FieldPurpose,
    work: (key: Buffer, master: Buffer) => T,
  ): Promise<T> {
    const keys = keysOf(practiceId)
    const master = await keys.master
    if (practices.get(practiceId) !== keys) throw new Error('practice_keys_forgotten')
    const key = keys.fields.get(purpose) ?? hkdf32(master, `brisk-orb-${practiceId}`, purpose)
    keys.fields.set(purpose, key)
    return work(key, master)
  }

  const encryptFieldFor = (practiceId: string, purpose: FieldPurpose, plaintext: string | Uint8Array) =>
    withKeys(practiceId, purpose, (key) => seal(key, nextNonce(), plaintext))

  /** Decrypting never creates a master key: a new one would open nothing, and would hide that the old one is gone. */
  async function requireMasterKey(practiceId: string): Promise<void> {
    const stored = await keychain.getSecret(KEYCHAIN_SERVICE, MASTER_KEY_PREFIX + practiceId)
    zero(stored)
    if (!stored?.length) throw new FieldUnreadableError('MASTER_KEY_MISSING')
  }

  async function decryptFieldFor(practiceId: string, purpose: FieldPurpose, payload: Uint8Array): Promise<Buffer> {
    if (!practices.has(practiceId)) await requireMasterKey(practiceId)
    return withKeys(practiceId, purpose, (key, master) => {
      try {
        return open(key, payload)
      } catch {
        // Payloads from before there were keys by purpose are under the master key itself.
        try {
          return open(master, payload)
        } catch (error) {
          throw new FieldUnreadableError(error)
        }
      }
    })
  }

  const encryptField = (practiceId: string, plaintext: string | Uint8Array) =>
    encryptFieldFor(practiceId, 'messages', plaintext)

  const decryptField = (practiceId: string, payload: Uint8Array) => decryptFieldFor(practiceId, 'messages', payload)

  /** Whoever deletes a practice's master key from the keychain calls this too. */
  function forgetPracticeKeys(practiceId: string): void {
    const keys = practices.get(practiceId)
    if (!keys) return
    practices.delete(practiceId)
    zero(...keys.fields.values())
    // A key that was never read has nothing to zero.
    keys.master.then(zero, () => {})
  }

  return { ensureDbMasterKey, encryptField, decryptField, encryptFieldFor, decryptFieldFor, forgetPracticeKeys }
}

function seal(key: Uint8Array, nonce: Buffer, plaintext: string | Uint8Array): Buffer {
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  const ciphertext = cipher.update(plaintext).toString('base64')
  // In this mode `final` adds no bytes; it only computes the tag.
  cipher.final()
  const tag = cipher.getAuthTag().toString('base64')
  // Base64 needs no escaping, so the JSON is written without a search for it.
  return Buffer.from(`{"nonce":"${nonce.toString('base64')}","ciphertext":"${ciphertext}","tag":"${tag}"}`, 'latin1')
}

function open(key: Uint8Array, payload: Uint8Array): Buffer {
  const { nonce, ciphertext, tag } = JSON.parse(Buffer.from(payload).toString()) as Record<string, string>
  const bytes = (text: string | undefined) => Buffer.from(text ?? '', 'base64')
  const decipher = createDecipheriv('aes-256-gcm', key, bytes(nonce), { authTagLength: 16 })
  decipher.setAuthTag(bytes(tag))
  // `update` returns all the plaintext, and a concat would leave a second copy that no caller can wipe.
  const plaintext = decipher.update(bytes(ciphertext))
  decipher.final()
  return plaintext
}
