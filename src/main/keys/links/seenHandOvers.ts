import { createHash } from 'node:crypto'

import { fromB64 } from '#main/core/crypto/base64.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { listOf } from '#shared/values/read.ts'

const SEEN = 'key_hand_overs_seen'
const SHUT = 'key_hand_overs_shut'
const MOST = 500

const digestOf = (ciphertextB64: string) => createHash('sha256').update(fromB64(ciphertextB64)).digest('base64url')

/**
 * The hand-overs that this computer has already seen. The service serves them repeatedly, so after a password reset
 * they prove nothing about who typed the new password.
 */
export function createSeenHandOvers(meta: Pick<MetaStore, 'get' | 'set'>, warn: LogEvent) {
  /** Those that had been seen when this computer last asked for its keys. */
  let beforeRequest: unknown[] | null = null

  function digestsAt(key: string): unknown[] {
    try {
      return listOf(JSON.parse(meta.get(key) ?? '[]'))
    } catch {
      return []
    }
  }

  return {
    noteRequest: () => {
      beforeRequest = digestsAt(SEEN)
    },
    /** The answer to a request may also come as an ordinary hand-over, and be seen there first. */
    isFromBefore: (ciphertextB64: string) => (beforeRequest ?? digestsAt(SEEN)).includes(digestOf(ciphertextB64)),
    hasAny: () => digestsAt(SEEN).length > 0,
    /** From now on, nothing that was seen until now opens, whatever a new password proves later. */
    shutAll: () => meta.set(SHUT, JSON.stringify([...new Set([...digestsAt(SHUT), ...digestsAt(SEEN)])])),
    isShut: (ciphertextB64: string) => digestsAt(SHUT).includes(digestOf(ciphertextB64)),
    add: (ciphertextB64: string) => {
      const [digests, digest] = [digestsAt(SEEN), digestOf(ciphertextB64)]
      if (digests.includes(digest)) return
      try {
        meta.set(SEEN, JSON.stringify([...digests, digest].slice(-MOST)))
      } catch (error) {
        // A full disk must not stop the keys from being imported.
        warn('key_hand_over_note_failed', { error: String(error) })
      }
    },
  }
}
