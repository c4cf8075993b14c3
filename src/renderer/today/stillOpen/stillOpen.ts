import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { kindOf } from '#shared/calls/callKind.ts'
import { phoneKey } from '#shared/clients/phone.ts'

/** A caller whom somebody here has begun to deal with: their voicemail was heard, or they were called back in vain. */
export interface OpenItem {
  callId: string
  phone: string
  lineId: string
  at: number
  kind: 'voicemail' | 'missed'
}

/** When their voicemail was heard, or they were called back. They may have called long before, as on a holiday. */
const begunAt = ({ ended_by, heard_at, followed_by }: CallHistoryRow): number =>
  (ended_by === 'opened' ? heard_at : ended_by === 'unanswered' ? followed_by?.at : null) ?? 0

export const begunItems = (calls: readonly CallHistoryRow[], since: number): OpenItem[] =>
  calls
    .filter((call) => call.done_at === null && begunAt(call) > since)
    .map((call) => ({
      callId: call.id,
      phone: call.from_number,
      lineId: call.line_id,
      at: call.created_at,
      kind: call.ended_by === 'opened' || kindOf(call, false) === 'voicemail' ? 'voicemail' : 'missed',
    }))

/** The newest of each client whom nobody has written to or talked with since, newest first. */
export function stillOpen(items: readonly OpenItem[], lastContactAt: (item: OpenItem) => number): OpenItem[] {
  const newest = new Map<string, OpenItem>()
  for (const item of items.toSorted((one, other) => other.at - one.at)) {
    const key = phoneKey(item.phone) || item.phone
    if (lastContactAt(item) <= item.at && !newest.has(key)) newest.set(key, item)
  }
  return [...newest.values()]
}
