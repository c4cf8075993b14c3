/*
 * Tests field encryption through the real keychain wrapper over a store in memory. The tests cover
 * how a practice's master key is created once, shared by calls that run together, read back and
 * forgotten, and which failures count as an unreadable field. Each test builds its own set-up, so
 * no key is carried from one to the next.
 */
import { createCipheriv, hkdfSync } from 'node:crypto'

import { expect, test, vi } from 'vitest'

import type { KeychainAccess } from '#shell/api.ts'

import { createFieldEncryption, FieldUnreadableError } from './fieldEncryptionCore.ts'
import { createKeychain, memoryKeychain } from './keychainCore.ts'

/**
 * Has to match the prefix plus practice id that the code under test builds, as tests read and
 * write this entry directly.
 */
const ACCOUNT = 'kivo_line_db_master_key::p1'

function setUp() {
  const system = memoryKeychain()
  // The spies pass calls on to the store, so a test can count writes or make a single read fail.
  const access = {
    ...system,
    getBytes: vi.fn<KeychainAccess['getBytes']>(system.getBytes),
    setBytes: vi.fn<KeychainAccess['setBytes']>(system.setBytes),
  }
  const clock = { now: 0 }
  const keychain = createKeychain({
    load: async () => access,
    testMode: () => false,
    environment: 'production',
    now: () => clock.now,
    warn: () => {},
  })
  // An object, so that a test can close writes after the functions were built.
  const writes = { closed: false }
  const fields = createFieldEncryption({ keychain, practiceWritesAreClosed: () => writes.closed, info: () => {} })
  return { keychain, access, fields, writes, clock }
}

test('the first uses of a practice make one key, and each purpose opens only its own', async () => {
  const { fields, access } = setUp()
  const [text, files] = await Promise.all([
    fields.encryptField('p1', 'Grüße'),
    fields.encryptFieldFor('p1', 'attachments', Buffer.from([0, 255])),
  ])
  // The second call finds the promise that the first one cached, before the key exists.
  expect(access.setBytes).toHaveBeenCalledOnce()
  expect((await fields.decryptField('p1', text)).toString()).toBe('Grüße')
  expect(await fields.decryptFieldFor('p1', 'attachments', files)).toEqual(Buffer.from([0, 255]))
  // Sealed for attachments, so both the messages key and the fallback to the master key refuse it.
  await expect(fields.decryptField('p1', files)).rejects.toThrow(FieldUnreadableError)
  await expect(fields.decryptField('p1', Buffer.from('{}'))).rejects.toThrow(FieldUnreadableError)
})

test('reads what earlier versions stored, under the key of the purpose or the master key', async () => {
  const { fields, access } = setUp()
  const master = Buffer.alloc(32, 7)
  await access.set('ZivoRiri', ACCOUNT, master.toString('base64'))
  // The same salt and purpose as in `withKeys`; a change to either there would make stored fields
  // unreadable, and this test fail.
  const derived = Buffer.from(hkdfSync('sha256', master, Buffer.from('brisk-orb-p1'), Buffer.from('payments'), 32))
  // The derived key opens at the first try, the master key only through the fallback.
  for (const key of [derived, master]) {
    const cipher = createCipheriv('aes-256-gcm', key, Buffer.alloc(12, 1))
    const ciphertext = Buffer.concat([cipher.update('paid'), cipher.final()]).toString('base64')
    const tag = cipher.getAuthTag().toString('base64')
    // The nonce is the Base64 of the twelve bytes of 1 given to the cipher.
    const payload = `{"nonce":"AQEBAQEBAQEBAQEB","ciphertext":"${ciphertext}","tag":"${tag}"}`
    expect((await fields.decryptFieldFor('p1', 'payments', Buffer.from(payload))).toString()).toBe('paid')
  }
})

test('an unreachable keychain is not reported as an unreadable field, and works again later', async () => {
  const { fields, access, clock } = setUp()
  access.getBytes.mockRejectedValueOnce(new Error('locked'))
  // The read fails before any key is cached, so the keychain's own error comes through.
  await expect(fields.decryptField('p1', Buffer.from('{}'))).rejects.toThrow('locked')
  clock.now += 60_000
  await expect(fields.encryptField('p1', 'x')).resolves.toBeTruthy()
})

test('an erased practice gets a new key, also when the old one was being read', async () => {
  const { fields, keychain, access } = setUp()
  const before = await fields.encryptField('p1', 'old')
  fields.forgetPracticeKeys('p1')
  // Starts a read of the old key that the deletion below overtakes. It may succeed or fail, so
  // `allSettled` takes either.
  const running = Promise.allSettled([fields.encryptField('p1', 'late')])
  await keychain.deletePassword('ZivoRiri', ACCOUNT)
  // Drops the entry that the late call cached, which could still hold the deleted key.
  fields.forgetPracticeKeys('p1')
  await running

  const after = await fields.encryptField('p1', 'new')
  await expect(fields.decryptField('p1', before)).rejects.toThrow(FieldUnreadableError)
  // What a restart will find is the key that the new field was sealed with.
  const stored = await access.get('ZivoRiri', ACCOUNT)
  expect(stored).toBe((await fields.ensureDbMasterKey('p1')).toString('base64'))
  // Empties the cache, so the next decryption has to read the key from the keychain, as after a
  // restart.
  fields.forgetPracticeKeys('p1')
  expect((await fields.decryptField('p1', after)).toString()).toBe('new')
})

test('forgetting a practice zeroes its master key, and nothing is encrypted with the zeros', async () => {
  const { fields } = setUp()
  const master = await fields.ensureDbMasterKey('p1')
  // Already waiting for the master key when the practice is forgotten; on resuming it finds its
  // cache entry gone and throws.
  const underWay = fields.encryptField('p1', 'late')
  fields.forgetPracticeKeys('p1')
  await expect(underWay).rejects.toThrow('practice_keys_forgotten')
  // The cache hands out its own buffer, not a copy, so the zeros show here.
  expect(master).toEqual(Buffer.alloc(32))
})

test('after a wipe has begun only a person without a practice gets a new key', async () => {
  const { fields, writes } = setUp()
  writes.closed = true
  await expect(fields.encryptField('p1', 'x')).rejects.toThrow('practice_writes_closed')
  // The onboarding id is exempt from the check that refused `p1`.
  await expect(fields.encryptField('__onboarding__', 'x')).resolves.toBeTruthy()
})
