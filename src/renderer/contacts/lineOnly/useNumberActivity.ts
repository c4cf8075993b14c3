/*
 * Reads one number's texts, calls and voicemails and merges them into a single timeline of tagged
 * items. Three readers run through gather, each mapping its own rows to the same shape, and the
 * merged rows are sorted and cut only after that. The hook hands this to useLoad under a key made
 * of the number and the limits, and the two helpers at the end work on the loaded result.
 */
import { gather, type Gathered } from '#renderer/data/reading/gather.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import type { CallHistoryRow, VoicemailRecord } from '#shared/calls/callHistory.ts'
import { remoteNumber } from '#shared/calls/callKind.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { SAID, type DecryptedMessage } from '#shared/messages/messages.ts'

/**
 * The timestamp sits outside the union, so items can be sorted without looking at their type,
 * while checking `type` narrows `data`.
 */
export type ContactActivityItem = { timestamp: number } & (
  | { type: 'message'; data: Pick<DecryptedMessage, 'id' | 'direction' | 'body'> & { attachments: number } }
  | { type: 'call'; data: CallHistoryRow }
  | { type: 'voicemail'; data: VoicemailRecord }
)

/** Of the texts, per conversation. */
export interface ActivityLimits {
  messages: number
  calls: number
  voicemails?: number
  total?: number
}

type Items = Promise<ContactActivityItem[]>

async function readActivity(phone: string, limits: ActivityLimits) {
  const { conversations, messages, calls, voicemails } = window.kivo
  // Short codes have too few digits for `samePhone`.
  const isTheirs = (number: string) => number === phone || samePhone(number, phone)

  async function readMessages(): Items {
    const theirs = (await conversations.listAll()).filter(({ contact_phone }) => isTheirs(contact_phone))
    // The limit holds for each conversation: if two of them match the number and the limit is 20,
    // up to 40 texts come back.
    const threads = await Promise.all(theirs.map(({ id }) => messages.listDecrypted(id, { limit: limits.messages })))
    const said = threads.flat().filter(({ status }) => SAID.includes(status))
    return said.map(({ id, direction, body, attachments = [], created_at }) => ({
      type: 'message',
      timestamp: created_at,
      data: { id, direction, body, attachments: attachments.length },
    }))
  }
  async function readCalls(): Items {
    const rows = await calls.listWith([phone], { limit: limits.calls })
    return rows
      .filter((call) => isTheirs(remoteNumber(call)))
      .map((data) => ({ type: 'call', timestamp: data.created_at, data }))
  }
  async function readVoicemails(): Items {
    // Without a voicemail limit, or with 0, voicemails aren't asked for at all.
    const rows = limits.voicemails ? await voicemails.listWith([phone], { limit: limits.voicemails }) : []
    return rows
      .filter(({ from_number }) => isTheirs(from_number))
      .map((data) => ({ type: 'voicemail', timestamp: data.created_at, data }))
  }

  const { rows, incomplete } = await gather([readMessages, readCalls, readVoicemails], (read) => read())
  // Sorting has to come before the cut: with a total of 3, the newest three of all kinds together
  // remain. Without a total, slice gets undefined as its end and keeps every row.
  return { rows: rows.sort((one, other) => other.timestamp - one.timestamp).slice(0, limits.total), incomplete }
}

export type NumberActivity = Load<Gathered<ContactActivityItem>>

/** One number's texts, calls and voicemails, newest first. */
export const useNumberActivity = (phone: string, limits: ActivityLimits): NumberActivity =>
  useLoad({
    key: ['contacts', 'numberActivity', phone, limits],
    load: () => readActivity(phone, limits),
    // Whoever shows it is keyed by the number, so only the limits change.
    keepPrevious: true,
    live: { signals: ['sms', 'calls'], pollMs: false },
  })

/**
 * Counts the rows that were loaded, so it gives 0 while there is no data yet.
 */
export const countOf = ({ data }: NumberActivity, type: ContactActivityItem['type']): number =>
  data?.rows.filter((item) => item.type === type).length ?? 0

/** Whether there may be more than these limits let through. */
export const isCut = (activity: NumberActivity, { messages, calls }: ActivityLimits): boolean =>
  countOf(activity, 'message') >= messages || countOf(activity, 'call') >= calls
