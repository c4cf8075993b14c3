import { expect, test } from 'vitest'

import type { KeychainAccess } from '#shell/api.ts'

import { createStringEncryption } from './stringEncryption.ts'

function memoryKeychain(): Pick<KeychainAccess, 'get' | 'set'> & { secrets: Map<string, string> } {
  const secrets = new Map<string, string>()
  return {
    secrets,
    get: async (_service, account) => secrets.get(account) ?? null,
    set: async (_service, account, secret) => void secrets.set(account, secret),
  }
}

test('two strings encrypted at once, before there is a key, can both be read after a restart', async () => {
  const keychain = memoryKeychain()
  const first = createStringEncryption(keychain, 'kivo', 'texts')
  const sealed = await Promise.all(['Ärztin', 'Ärztin'].map(first.encrypt))
  expect(sealed[0]).not.toEqual(sealed[1])

  const afterRestart = createStringEncryption(keychain, 'kivo', 'texts')
  const opened = await Promise.all(sealed.map(afterRestart.decrypt))
  expect(opened.map(({ text }) => text)).toEqual(['Ärztin', 'Ärztin'])
})

test('refuses tampered data, a lost key and an unreachable keychain', async () => {
  const keychain = memoryKeychain()
  const { available, encrypt, decrypt } = createStringEncryption(keychain, 'kivo', 'texts')
  const sealed = await encrypt('secret')
  await expect(decrypt(sealed.with(-1, (sealed.at(-1) ?? 0) ^ 1))).rejects.toThrow(/authenticate/)
  keychain.secrets.clear()
  await expect(decrypt(sealed)).rejects.toThrow('UNREADABLE')
  expect(keychain.secrets.size, 'reading makes no key').toBe(0)

  keychain.get = () => Promise.reject(new Error('locked'))
  expect(await available()).toBe(false)
  await expect(encrypt('secret')).rejects.toThrow('locked')
})
