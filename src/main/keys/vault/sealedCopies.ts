import { readSecretJson, secretJson, zero, zeroWithin } from '#main/core/crypto/secretBytes.ts'
import { SCOPE_KEY_PREFIX } from '#main/core/secrets/keychainCore.ts'
import { isScopeKeyEntry, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { recordOf } from '#shared/values/read.ts'

export interface StoreName {
  practiceId: string
  scopeType: string
  scopeId: string
  version: number
}

export const storeName = ({ practiceId, scopeType, scopeId, version }: StoreName): string =>
  SCOPE_KEY_PREFIX + [practiceId, scopeType, scopeId, version].join('::')

/** Null for a name that isn't the vault's own; such entries are never read, written or removed. */
export function parseStoreName(name: string): StoreName | null {
  if (!name.startsWith(SCOPE_KEY_PREFIX)) return null
  const parts = name.slice(SCOPE_KEY_PREFIX.length).split('::')
  const [practiceId, scopeType, scopeId, version = ''] = parts
  if (parts.length !== 4 || !practiceId || !scopeType || !scopeId || !/^[1-9]\d{0,14}$/.test(version)) return null
  return { practiceId, scopeType, scopeId, version: Number(version) }
}

export interface SealedCopiesDeps {
  /** The system's keychain, of which only names with our prefix are handed on. */
  store: {
    list: () => Promise<{ name: string; value: string }[]>
    set: (name: string, value: string) => Promise<void>
    remove: (name: string) => Promise<unknown>
  }
  seal: (practiceId: string, plaintext: Uint8Array) => Promise<string>
  /** The caller zeroes what comes out. */
  unseal: (practiceId: string, sealed: string) => Promise<Buffer>
}

/** The sealed copies of private keys in the system's keychain, from which the next launch puts the keys back. */
export function createSealedCopies({ store, seal, unseal }: SealedCopiesDeps) {
  async function list(practiceId?: string): Promise<(StoreName & { name: string; value: string })[]> {
    return (await store.list()).flatMap((entry) => {
      const parts = parseStoreName(entry.name)
      return parts && (!practiceId || parts.practiceId === practiceId) ? [{ ...entry, ...parts }] : []
    })
  }

  /** The caller zeroes the private key. */
  async function open({ practiceId, scopeType, scopeId, version }: StoreName, value: string): Promise<ScopeKeyEntry> {
    const stored = recordOf(readSecretJson(await unseal(practiceId, value)))
    const fits = stored.scope_type === scopeType && stored.scope_id === scopeId && stored.key_version === version
    if (fits && isScopeKeyEntry(stored)) return { key_version: version, pub: stored.pub, priv: stored.priv }
    zeroWithin(stored)
    throw new Error('entry_mismatch')
  }

  /**
   * Copies the key's bytes at once, so that zeroing the key meanwhile can't store zeros. Returns a function that writes
   * them.
   */
  function prepare(name: StoreName, { key_version, pub, priv }: ScopeKeyEntry) {
    const json = secretJson({ key_version, pub, priv, scope_type: name.scopeType, scope_id: name.scopeId })
    return {
      name: storeName(name),
      write: async () => store.set(storeName(name), await seal(name.practiceId, json)),
      drop: () => zero(json),
    }
  }

  return { list, open, prepare, remove: store.remove }
}
