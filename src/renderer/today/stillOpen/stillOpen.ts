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

export const begunItems = (calls: readonly CallHistoryRow[]): OpenItem[] =>
  calls
    .filter(({ ended_by, done_at }) => (ended_by === 'opened' || ended_by === 'unanswered') && done_at === null)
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
