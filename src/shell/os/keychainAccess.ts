import { AsyncEntry, findCredentialsAsync } from '@napi-rs/keyring'

import type { KeychainAccess } from '#shell/api.ts'

// Unpinned, a Linux computer without a session bus falls back to the kernel's keyring, which answers "no such entry"
// for a secret that exists; whoever then makes a new key loses what the old one locked.
const PINNED = { linux: { store: 'secret-service' } } as const

const entry = (service: string, account: string) => new AsyncEntry(service, account, PINNED)

export const keychainAccess: KeychainAccess = {
  get: async (service, account) => entry(service, account).getPassword(),
  set: async (service, account, secret) => entry(service, account).setPassword(secret),
  delete: async (service, account) => entry(service, account).deleteCredential(),
  list: async (service) => findCredentialsAsync(service),
}
