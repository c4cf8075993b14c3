import { createKeyRing, type KeyRing, type Kept, type LineKeypair } from '#main/keys/keyRing.ts'
import type { HeldScopeKeys, ScopeKeyEntry } from '#main/keys/keyScope.ts'

export type LineKeyCache = ReturnType<typeof createLineKeyCache>

/** Every line key that is open, in memory only. */
export function createLineKeyCache() {
  const lines = new Map<string, KeyRing>()

  function forgetLine(lineId: string): void {
    lines.get(lineId)?.clear()
    lines.delete(lineId)
  }

  return {
    /** Keeps a copy. `listed` is the public key that the service names for this version. */
    cacheLineKeypair(lineId: string, entry: ScopeKeyEntry, listed?: string): Kept {
      const ring = lines.get(lineId) ?? createKeyRing()
      const kept = ring.keep(entry, listed)
      if (kept === 'added') lines.set(lineId, ring)
      return kept
    },
    getKeypair: (lineId: string): LineKeypair | null => lines.get(lineId)?.newest() ?? null,
    /** Every version, newest first. */
    getAllKeypairs: (lineId: string): LineKeypair[] => lines.get(lineId)?.newestFirst() ?? [],
    /** Copies of a line's keys, newest first, which the caller zeroes. */
    lineEntries: (lineId: string): ScopeKeyEntry[] => lines.get(lineId)?.entries() ?? [],
    heldLineIds: (): string[] => [...lines.keys()],
    /** Copies of every key, which the caller zeroes. */
    entries: (): HeldScopeKeys[] =>
      [...lines].map(([scope_id, ring]) => ({ scope_type: 'line', scope_id, keys: ring.entries() })),
    forgetLine,
    clearCaches: (): void => {
      for (const lineId of lines.keys()) forgetLine(lineId)
    },
  }
}
