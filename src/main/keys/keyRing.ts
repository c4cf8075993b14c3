import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { keypairOf, type BoxKeyPair } from '#main/core/crypto/lineSealedBox.ts'
import { copyOf, zero } from '#main/core/crypto/secretBytes.ts'

import type { ScopeKeyEntry } from './keyScope.ts'

/** Zeroed as soon as its key ring drops it: use it at once, never after an await. */
export interface LineKeypair extends BoxKeyPair {
  version: number
}

/** "refused": the private key doesn't belong to the public one, or the version is held with another key. */
export type Kept = 'added' | 'held' | 'refused'

export type KeyRing = ReturnType<typeof createKeyRing>

/** The versions of one key. Anyone can seal a hand-over to a computer, so a version that is held keeps its key for good. */
export function createKeyRing() {
  const pairs = new Map<number, LineKeypair>()
  const newestFirst = () => [...pairs.values()].sort((one, other) => other.version - one.version)

  return {
    /** Keeps a copy. `listed` is the public key that the service names for this version. */
    keep({ key_version, pub, priv }: ScopeKeyEntry, listed: string = pub): Kept {
      if (priv.length !== 32) return 'refused'
      const pair = { version: key_version, ...keypairOf(priv) }
      const publicKey = toB64(pair.publicKey)
      const held = pairs.get(key_version)
      const fits =
        sameKey(pub, publicKey) && sameKey(listed, publicKey) && (!held || held.publicKey.equals(pair.publicKey))
      if (fits && !held) {
        pairs.set(key_version, pair)
        return 'added'
      }
      zero(pair.privateKey)
      return fits ? 'held' : 'refused'
    },
    has: (version: number) => pairs.has(version),
    pair: (version: number): LineKeypair | null => pairs.get(version) ?? null,
    newest: (): LineKeypair | null => newestFirst()[0] ?? null,
    newestFirst,
    size: () => pairs.size,
    /** Copies, newest first, which the caller zeroes. */
    entries: (): ScopeKeyEntry[] =>
      newestFirst().map(({ version, publicKey, privateKey }) => ({
        key_version: version,
        pub: toB64(publicKey),
        priv: copyOf(privateKey),
      })),
    clear(): void {
      for (const { privateKey } of pairs.values()) zero(privateKey)
      pairs.clear()
    },
  }
}
