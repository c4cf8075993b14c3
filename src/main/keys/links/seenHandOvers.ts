import { createHash } from 'node:crypto'

import { fromB64 } from '#main/core/crypto/base64.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { listOf } from '#shared/values/read.ts'

const META_KEY = 'key_hand_overs_seen'
const MOST = 500

const digestOf = (ciphertextB64: string) => createHash('sha256').update(fromB64(ciphertextB64)).digest('base64url')

/**
 * The hand-overs that this computer has already seen. The service serves them repeatedly, so after a password reset
 * they prove nothing about who typed the new password.
 */
export function createSeenHandOvers(meta: Pick<MetaStore, 'get' | 'set'>, warn: LogEvent) {
  function seen(): unknown[] {
    try {
      return listOf(JSON.parse(meta.get(META_KEY) ?? '[]'))
    } catch {
      return []
    }
  }

  return {
    has: (ciphertextB64: string) => seen().includes(digestOf(ciphertextB64)),
    hasAny: () => seen().length > 0,
    add: (ciphertextB64: string) => {
      const [digests, digest] = [seen(), digestOf(ciphertextB64)]
      if (digests.includes(digest)) return
      try {
        meta.set(META_KEY, JSON.stringify([...digests, digest].slice(-MOST)))
      } catch (error) {
        // A full disk must not stop the keys from being imported.
        warn('key_hand_over_note_failed', { error: String(error) })
      }
    },
  }
}
