import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { kindOf } from '#shared/calls/callKind.ts'
import { phoneKey } from '#shared/clients/phone.ts'

/**
 * A client whom somebody here has begun to deal with: their voicemail was heard or their text read, or they were called back in
 * vain.
 */
export interface OpenItem {
  /** Of the call or the text. */
  id: string
  /** Empty for a withheld number. */
  phone: string
  lineId: string
  at: number
  /** "mailbox": a missed call whose call back may have reached nothing else. */
  kind: 'voicemail' | 'missed' | 'mailbox' | 'secure' | 'text'
  /** Of a voicemail that was heard. */
  heardAt?: number
  /** Of a message in a secure chat. */
  chatId?: string
  /** The chat ended before the client had read what the practice wrote. */
  answerUnread?: boolean
  /** What they wrote, as it is quoted. */
  words?: string
}

/** Hardly anybody is reached and done in less. */
const REACHED_S = 45

const reachedMailbox = ({ ended_by, followed_by }: CallHistoryRow): boolean =>
  ended_by === 'shortCall' && followed_by?.outbound === true && (followed_by.seconds ?? 0) < REACHED_S

/** When their voicemail was heard, or they were called back. They may have called long before, as on a holiday. */
function begunAt(call: CallHistoryRow): number {
  const { ended_by, heard_at, followed_by } = call
  if (ended_by === 'opened') return heard_at ?? 0
  return ended_by === 'unanswered' || reachedMailbox(call) ? (followed_by?.at ?? 0) : 0
}

function kindOfItem(call: CallHistoryRow): OpenItem['kind'] {
  if (call.ended_by === 'opened' || kindOf(call, false) === 'voicemail') return 'voicemail'
  return reachedMailbox(call) ? 'mailbox' : 'missed'
}

/** Without the key to a caller's number, nobody can tell here whether they were answered since. */
export const begunItems = (calls: readonly CallHistoryRow[], since: number): OpenItem[] =>
  calls
    .filter((call) => call.done_at === null && !call.caller_shut && begunAt(call) > since)
    .map((call) => ({
      id: call.id,
      phone: call.from_number,
      lineId: call.line_id,
      at: call.created_at,
      kind: kindOfItem(call),
      ...(call.ended_by === 'opened' && call.heard_at && { heardAt: call.heard_at }),
    }))

const wayOf = ({ kind }: OpenItem) => (kind === 'text' || kind === 'secure' ? kind : 'call')

/**
 * Of clients whom nobody has answered, on each line their newest call, secure message and text, newest first. Few texts need an
 * answer, so they come last and stand for no call.
 */
export function stillOpen(items: readonly OpenItem[]): OpenItem[] {
  const newest = new Map<string, OpenItem>()
  for (const item of items.toSorted((one, other) => other.at - one.at)) {
    const key = `${wayOf(item)} ${item.lineId} ${phoneKey(item.phone) || item.id}`
    if (!newest.has(key)) newest.set(key, item)
  }
  return [...newest.values()].toSorted((one, other) => Number(one.kind === 'text') - Number(other.kind === 'text'))
}
