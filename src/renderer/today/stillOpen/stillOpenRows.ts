import { wasInvited } from '#renderer/messages/secure/wasInvited.ts'
import { clientKey } from '#renderer/today/needYou/buildNeedYou.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { kindOf } from '#shared/calls/callKind.ts'
import type { OpenedText } from '#shared/messages/messages.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'
import { isStillOpen } from '#shared/messages/waiting.ts'

/** A voicemail that was heard, a text or secure message that was read, or a missed call that was returned in vain. */
export interface OpenItem {
  /** Of the call or the message. */
  id: string
  /** Empty for a withheld number. */
  phone: string
  lineId: string
  at: number
  kind: 'voicemail' | 'missed' | 'secure' | 'text'
  /** Of a voicemail. */
  heardAt?: number
  /** Of a message in a secure chat. */
  chatId?: string
  /** The chat ended before the client had read what the practice wrote. */
  answerUnread?: boolean
  /** Of a text. */
  body?: string
}

export interface StillOpenRow {
  key: string
  /** All that this client has in the list, the newest first. */
  items: [OpenItem, ...OpenItem[]]
}

/** When their voicemail was heard, or they were called back. */
const begunAt = ({ ended_by, heard_at, followed_by }: CallHistoryRow): number =>
  (ended_by === 'opened' ? heard_at : followed_by?.at) ?? 0

/** Without the key to a caller's number, nobody can tell here whether they were answered since. */
export const openCalls = (calls: readonly CallHistoryRow[], since: number): OpenItem[] =>
  calls
    .filter((call) => isStillOpen(call.ended_by) && !call.caller_shut && begunAt(call) > since)
    .map((call) => ({
      id: call.id,
      phone: call.from_number,
      lineId: call.line_id,
      at: call.created_at,
      kind: call.ended_by === 'opened' || kindOf(call, false) === 'voicemail' ? 'voicemail' : 'missed',
      ...(call.heard_at && { heardAt: call.heard_at }),
    }))

/** A chat with something new stands in "Need you". */
export const openChats = (chats: readonly SecureChatSession[], since: number): OpenItem[] =>
  chats.flatMap(({ session_id, line_id, patient_phone, unread_count, missed_by_client, unanswered }) =>
    unanswered && unanswered.readAt > since && unread_count === 0 && !missed_by_client
      ? {
          id: unanswered.id,
          phone: patient_phone ?? '',
          lineId: line_id,
          at: unanswered.at,
          kind: 'secure',
          chatId: session_id,
          answerUnread: unanswered.answerUnread,
        }
      : [],
  )

export const openTexts = (texts: readonly OpenedText[]): OpenItem[] =>
  texts.map(({ id, phone, line_id, at, body }) => ({ id, phone, lineId: line_id, at, kind: 'text', body }))

/** Without those whom an invitation to a secure chat answered. Nobody answers a voicemail before they have heard it. */
export const notInvited = (items: readonly OpenItem[], chats: Parameters<typeof wasInvited>[0]): OpenItem[] =>
  items.filter((item) => !wasInvited(chats, { ...item, at: item.heardAt ?? item.at }))

/** One row for each client, the newest first. */
export function stillOpenRows(items: readonly OpenItem[]): StillOpenRow[] {
  const rows = new Map<string, StillOpenRow>()
  for (const item of items.toSorted((one, other) => other.at - one.at)) {
    const key = clientKey(item.phone) || item.id
    const row = rows.get(key)
    if (row) row.items.push(item)
    else rows.set(key, { key, items: [item] })
  }
  return [...rows.values()]
}
