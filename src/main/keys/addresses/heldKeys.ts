import { sameKey } from '#main/core/crypto/base64.ts'
import { createKeyRing, type Kept, type KeyRing } from '#main/keys/keyRing.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'

import type { AddressKeyRecord } from './addressRecords.ts'
import { perSession, type AddressSession, type Turn } from './addressSession.ts'

export type HeldKeys = ReturnType<typeof createHeldKeys>

/** The addresses' private keys in this computer's memory. */
export function createHeldKeys() {
  /** By the address's scope key id. */
  const ringsOf = perSession(() => new Map<string, KeyRing>())
  /** The last public key that was made here to replace an address's key, whether or not the service took it. */
  const replacementsOf = perSession(() => new Map<string, string>())

  const ringOf = (session: AddressSession, scopeKeyId: string | null) =>
    (scopeKeyId && ringsOf(session).get(scopeKeyId)) || null

  const holdsCurrent = (session: AddressSession, { scope_key_id, key }: AddressKeyRecord) =>
    key !== null && ringOf(session, scope_key_id)?.has(key.key_version) === true

  function keep({ session, isLive }: Pick<Turn, 'session' | 'isLive'>, scopeKeyId: string, key: ScopeKeyEntry): Kept {
    // Nobody would zero a key that reached an ended session.
    if (!isLive()) throw new Error('SESSION_ENDED_MEANWHILE')
    const ring = ringOf(session, scopeKeyId) ?? createKeyRing()
    ringsOf(session).set(scopeKeyId, ring)
    return ring.keep(key)
  }

  function clear(session: AddressSession): void {
    for (const ring of ringsOf(session).values()) ring.clear()
  }

  return {
    ringsOf,
    ringOf,
    holdsCurrent,
    highestHeld: (session: AddressSession, { scope_key_id }: AddressKeyRecord) =>
      ringOf(session, scope_key_id)?.newest()?.version ?? 0,
    versions: (session: AddressSession) =>
      [...ringsOf(session).values()].reduce((count, ring) => count + ring.size(), 0),
    keep,
    noteReplacement: (session: AddressSession, senderId: string, publicKey: string) =>
      void replacementsOf(session).set(senderId, publicKey),
    forgetReplacement: (session: AddressSession, senderId: string) => void replacementsOf(session).delete(senderId),
    /** Whether this computer made the current key in a rotation, also one whose answer was lost. */
    rotatedHere: (session: AddressSession, record: AddressKeyRecord) =>
      holdsCurrent(session, record) &&
      sameKey(replacementsOf(session).get(record.sender_id), record.key?.public_key_b64),
    clear,
  }
}
