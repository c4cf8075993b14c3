import { gather, type Gathered } from '#renderer/data/gather.ts'
import { useLoad, type Load } from '#renderer/data/useLoad.ts'
import type { CallHistoryRow, VoicemailRecord } from '#shared/callHistory.ts'
import { remoteNumber } from '#shared/callKind.ts'
import type { KnownLine } from '#shared/lines.ts'
import type { DecryptedMessage } from '#shared/messages.ts'
import { samePhone } from '#shared/phone.ts'

export type ContactActivityItem = { timestamp: number } & (
  | { type: 'message'; data: Pick<DecryptedMessage, 'id' | 'direction' | 'body'> & { attachments: number } }
  | { type: 'call'; data: CallHistoryRow }
  | { type: 'voicemail'; data: VoicemailRecord }
)

/** Per conversation and per line. */
export interface ActivityLimits {
  messages: number
  calls: number
  voicemails?: number
  total?: number
}

type Items = Promise<ContactActivityItem[]>

async function readActivity(phone: string, lineIds: string[], limits: ActivityLimits) {
  const { conversations, messages, calls, voicemails } = window.kivo
  // Short codes have too few digits for `samePhone`.
  const isTheirs = (number: string) => number === phone || samePhone(number, phone)

  async function readMessages(): Items {
    const theirs = (await conversations.listAll()).filter(({ contact_phone }) => isTheirs(contact_phone))
    const threads = await Promise.all(theirs.map(({ id }) => messages.listDecrypted(id, { limit: limits.messages })))
    return threads.flat().map(({ id, direction, body, attachments = [], created_at }) => ({
      type: 'message',
      timestamp: created_at,
      data: { id, direction, body, attachments: attachments.length },
    }))
  }
  async function readCalls(lineId: string): Items {
    const rows = await calls.list(lineId, { limit: limits.calls })
    return rows
      .filter((call) => isTheirs(remoteNumber(call)))
      .map((data) => ({ type: 'call', timestamp: data.created_at, data }))
  }
  async function readVoicemails(lineId: string): Items {
    const rows = limits.voicemails ? await voicemails.list(lineId, { limit: limits.voicemails }) : []
    return rows
      .filter(({ from_number }) => isTheirs(from_number))
      .map((data) => ({ type: 'voicemail', timestamp: data.created_at, data }))
  }

  const reads = [readMessages, ...lineIds.flatMap((id) => [() => readCalls(id), () => readVoicemails(id)])]
  const { rows, incomplete } = await gather(reads, (read) => read())
  return { rows: rows.sort((one, other) => other.timestamp - one.timestamp).slice(0, limits.total), incomplete }
}

export type NumberActivity = Load<Gathered<ContactActivityItem>>

/** One number's texts, calls and voicemails, newest first. */
export function useNumberActivity(phone: string, lines: readonly KnownLine[], limits: ActivityLimits): NumberActivity {
  const lineIds = lines.map(({ id }) => id)
  return useLoad({
    key: ['contacts', 'numberActivity', phone, lineIds, limits],
    load: () => readActivity(phone, lineIds, limits),
  })
}

export const countOf = ({ data }: NumberActivity, type: ContactActivityItem['type']): number =>
  data?.rows.filter((item) => item.type === type).length ?? 0
