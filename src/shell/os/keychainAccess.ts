import { AsyncEntry, findCredentialsAsync } from '@napi-rs/keyring'

import type { KeychainAccess } from '#shell/api.ts'

// Unpinned, a Linux computer without a session bus falls back to the kernel's keyring, which answers "no such entry"
// for a secret that exists; whoever then makes a new key loses what the old one locked.
const PINNED = { linux: { store: 'secret-service' } } as const

const entry = (service: string, account: string) => new AsyncEntry(service, account, PINNED)

// Windows keeps passwords as UTF-16, and the library's listing reads every entry that way.
const WIDTH = process.platform === 'win32' ? 2 : 1

async function getBytes(service: string, account: string): Promise<Buffer | null> {
  const stored = await entry(service, account).getSecret()
  if (!stored) return null
  const secret = Buffer.from(new ArrayBuffer(Math.floor(stored.length / WIDTH)))
  for (let at = 0; at < secret.length; at += 1) secret[at] = stored[at * WIDTH] ?? 0
  stored.fill(0)
  return secret
}

async function setBytes(service: string, account: string, secret: Buffer): Promise<void> {
  const stored = new Uint8Array(new ArrayBuffer(secret.length * WIDTH))
  secret.forEach((byte, at) => (stored[at * WIDTH] = byte))
  await entry(service, account)
    .setSecret(stored)
    .finally(() => stored.fill(0))
}

export const keychainAccess: KeychainAccess = {
  get: async (service, account) => entry(service, account).getPassword(),
  set: async (service, account, secret) => entry(service, account).setPassword(secret),
  getBytes,
  setBytes,
  delete: async (service, account) => entry(service, account).deleteCredential(),
  list: async (service) => findCredentialsAsync(service),
}
