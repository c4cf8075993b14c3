import { linePath } from '#main/core/api/paths.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { BLOCKED_CALLS_DAYS, type BlockedCallRecord } from '#shared/calls/callHistory.ts'
import { errorCodeIn, numberOrNull, recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

export interface BlockedCallsDeps {
  request: ApiRequest
  openOrNull: OpenSealed['openSealedOrNull']
}

/** The calls that the block list hung up. They never enter the call history. */
export function createBlockedCalls({ request, openOrNull }: BlockedCallsDeps) {
  function recordFrom(lineId: string, value: unknown): BlockedCallRecord | null {
    const item = recordOf(value)
    const id = textOrNull(item.id)
    const created_at = numberOrNull(item.created_at) ?? timeOrNull(item.created_at)
    if (!id || created_at === null) return null
    const line_id = textOrNull(item.line_id) ?? lineId
    const { from_number } = recordOf(openOrNull(line_id, item.contact_sealed_b64, item.key_version))
    return { id, line_id, created_at, reason: 'block_list', from_number: textOf(from_number) }
  }

  /** Null when the service is too old to keep such a log. */
  async function ofLine(lineId: string, days: number): Promise<BlockedCallRecord[] | null> {
    const { status, outcome, data } = await request(linePath(lineId, `/blocked-calls?days=${days}`))
    const code = errorCodeIn(data)
    if (code === 'NO_SESSION') throw new Error('Not signed in')
    if (status === 0) throw new Error('offline')
    // With a code it is the line that isn't there: given up, or no longer this person's.
    if (status === 404) return code ? [] : null
    const { items } = recordOf(data)
    if (outcome !== 'done' || !Array.isArray(items)) throw new Error(`blocked_calls_${status}`)
    return items.flatMap((item) => recordFrom(lineId, item) ?? [])
  }

  /** One failing line fails the list: a partial one would hide a blocked client. */
  async function list(lineIds: string[], days?: unknown) {
    const lookBack = Math.min(BLOCKED_CALLS_DAYS, Math.max(1, Math.round(numberOrNull(days) ?? BLOCKED_CALLS_DAYS)))
    const logs: (BlockedCallRecord[] | null)[] = []
    for (const lineId of new Set(lineIds)) logs.push(await ofLine(lineId, lookBack))
    return {
      items: logs.flatMap((log) => log ?? []).sort((one, other) => other.created_at - one.created_at),
      supported: logs.length === 0 || logs.some((log) => log !== null),
    }
  }

  return { list }
}
