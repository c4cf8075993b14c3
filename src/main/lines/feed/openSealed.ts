import { openSealedMessage, openSealedPayload } from '#main/core/crypto/lineSealedBox.ts'
import { openAllSealed } from '#main/core/crypto/openAllSealed.ts'
import type { LineKeypair } from '#main/keys/keyRing.ts'
import type { LineKeyCache } from '#main/keys/lines/lineKeyCache.ts'
import type { SealedPayload } from '#shared/account/keyApi.ts'

export type LineKeys = Pick<LineKeyCache, 'getKeypair' | 'getAllKeypairs'>

/** As it came, or part of what came, on a line's feed. */
export interface SealedItem extends SealedPayload {
  line_id: string
  key_version: number | null
}

/** Opens what was sealed to a line, with any version of its key that this computer holds. */
export function createOpenSealed(keys: LineKeys) {
  /** The version that the item names comes first, then the current one, so that few items are tried twice. */
  function lineKeyCandidates(lineId: string, version: number | null | undefined): LineKeypair[] {
    const held = keys.getAllKeypairs(lineId)
    const named = held.find((pair) => pair.version === version)
    return named ? [named, ...held.filter((pair) => pair !== named)] : held
  }

  function openWithLineKeys<T>(lineId: string, version: number | null | undefined, open: (pair: LineKeypair) => T): T {
    const candidates = lineKeyCandidates(lineId, version)
    if (candidates.length === 0) throw new Error(`keypair_not_available:${lineId}`)
    let failure: unknown
    for (const pair of candidates)
      try {
        return open(pair)
      } catch (error) {
        failure = error
      }
    throw failure instanceof Error ? failure : new Error('sealed_open_failed')
  }

  const openSealedForLine = (lineId: string, sealed: SealedPayload, version?: number | null): unknown =>
    openWithLineKeys(lineId, version, (pair) => openSealedPayload(sealed, pair))

  /** For many items at once, most of them under the first one's key. Gives what opens each. */
  function openAll(items: SealedItem[]): (item: SealedItem) => Promise<unknown> {
    const [first] = items
    const [pair] = first ? lineKeyCandidates(first.line_id, first.key_version) : []
    return openAllSealed(items, pair, (item) => openSealedForLine(item.line_id, item, item.key_version))
  }

  /** For a sealed field that a record can do without, such as a caller's number. */
  function openSealedOrNull(lineId: string, sealed: unknown, version: unknown): unknown {
    if (typeof sealed !== 'string' || !sealed) return null
    try {
      return openSealedForLine(lineId, { ciphertext_b64: sealed }, typeof version === 'number' ? version : null)
    } catch {
      return null
    }
  }

  return {
    openSealedForLine,
    openAll,
    openSealedOrNull,
    openSealedBytesForLine: (lineId: string, sealed: SealedPayload, version?: number | null): Buffer =>
      openWithLineKeys(lineId, version, (pair) => openSealedMessage(sealed, pair)),
  }
}

export type OpenSealed = ReturnType<typeof createOpenSealed>
