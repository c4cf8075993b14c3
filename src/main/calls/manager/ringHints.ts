import { isServerCallId } from '#shared/calls/callIds.ts'
import { ringingScreening } from '#shared/calls/callScreening.ts'

const HINT_LIFETIME_MS = 60_000

/** What the signal said about a ring, kept for the provider's invite, which may come later and say less. */
export function createRingHints(now: () => number) {
  let pendingPartOf: { partOf: string; legId: string; lineId: string; at: number } | null = null
  let pendingRingScreening: { serverCallId: string; raw: unknown; at: number } | null = null

  return {
    /** The AI receptionist passes a call on as a new leg with an id of its own. */
    notePartOfCall(partOf: unknown, legId: string, lineId: string): void {
      if (isServerCallId(partOf)) pendingPartOf = { partOf, legId, lineId, at: now() }
    },
    /** Every server id that a ring goes by; the first is the one it is filed under. */
    idsOf(serverCallId: unknown, lineId: string): { ids: string[]; aiCall: boolean } {
      if (!isServerCallId(serverCallId)) return { ids: [], aiCall: false }
      const ids =
        pendingPartOf?.lineId === lineId && now() - pendingPartOf.at < HINT_LIFETIME_MS
          ? [pendingPartOf.partOf, pendingPartOf.legId]
          : []
      return ids.includes(serverCallId)
        ? { ids: ids.filter(isServerCallId), aiCall: true }
        : { ids: [serverCallId], aiCall: false }
    },
    rememberRingScreening(serverCallId: string | undefined, raw: unknown): void {
      if (serverCallId && ringingScreening(raw)) pendingRingScreening = { serverCallId, raw, at: now() }
    },
    takeRingScreening(ids: string[]): unknown {
      if (
        !pendingRingScreening ||
        !ids.includes(pendingRingScreening.serverCallId) ||
        now() - pendingRingScreening.at > HINT_LIFETIME_MS
      )
        return null
      const { raw } = pendingRingScreening
      pendingRingScreening = null
      return raw
    },
  }
}
