/*
 * Cancels texts that haven't gone out yet, one at a time by message id or several by the service's
 * ids. A single text is first withdrawn from the store, and the service is asked only when that
 * doesn't work. Both ways end in the same DELETE request, whose answer is then carried over into
 * the store. A session is required before anything is looked up or sent.
 */
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { CancelAnswer, CancelledTexts } from '#shared/messages/messages.ts'
import { errorIn } from '#shared/values/read.ts'

import type { TextDelivery } from './textDelivery.ts'
import type { ThreadsStore } from './threadsStore.ts'

const TEXT = {
  notScheduled: 'This text isn’t scheduled anymore.',
  notYet: 'Couldn’t cancel it from this computer yet. Try again in a moment.',
  alreadySent: 'It has already gone out, so it can’t be cancelled.',
  onItsWay: 'It’s on its way right now.',
  refused: 'Couldn’t cancel it. It will still go out unless you try again.',
  unreached: 'Couldn’t reach Kivo. It will still go out unless you try again.',
  unknown: 'Kivo can’t tell if it was cancelled. Try again in a moment.',
}

export interface ScheduledTextsDeps {
  store: Pick<ThreadsStore, 'scheduled' | 'cancel' | 'leave' | 'withdraw'>
  delivery: Pick<TextDelivery, 'isOnItsWay'>
  request: ApiRequest
  requireSession: () => Promise<unknown>
  textSent: (to: string, at: number) => void
}

/** Cancels texts that are to go out later: scheduled ones, and those that wait for the connection. */
export function createScheduledTexts({ store, delivery, request, requireSession, textSent }: ScheduledTextsDeps) {
  async function cancelAtService(lineId: string, telnyxId: string): Promise<ServiceAnswer> {
    const path = linePath(lineId, `/sms/scheduled/${idInPath(telnyxId)}`)
    // An unknown outcome repeats this same call once; if that one is unknown too, it is returned
    // as it is.
    const call = { method: 'DELETE' }
    const answer = await request(path, call)
    // Cancelling is idempotent.
    const settled = answer.outcome === 'unknown' ? await request(path, call) : answer
    if (settled.outcome === 'done') store.cancel(telnyxId)
    // The store leaves the text only after the service said that it has already gone out, and
    // textSent needs the row that this returns.
    const left = isAlreadySent(settled) && store.leave(telnyxId)
    if (left) textSent(left.contact_phone, left.created_at)
    return settled
  }

  async function cancelScheduled(messageId: string): Promise<CancelAnswer> {
    await requireSession()
    const text = store.scheduled(messageId)
    const refuse = (error: string, code?: string): CancelAnswer => ({ ok: false, error, ...(code && { code }) })
    // This has to come before withdraw, or a text that is being delivered right now could be
    // reported as cancelled.
    if (delivery.isOnItsWay(messageId)) return refuse(TEXT.onItsWay)
    if (store.withdraw(messageId)) return { ok: true }
    // A text whose response was lost may be scheduled; the feed will show it.
    const unsettled = text?.status === 'pending' && text.send_at !== null
    // A pending text without a send_at stops here; one with a send_at goes on, as the service may
    // have it.
    if (!text || (text.status !== 'scheduled' && !unsettled)) return refuse(TEXT.notScheduled)
    // Without the service's id there is nothing to name in the request.
    if (!text.telnyx_message_id) return refuse(TEXT.notYet)
    const answer = await cancelAtService(text.line_id, text.telnyx_message_id)
    if (answer.outcome === 'done') return { ok: true }
    if (isAlreadySent(answer)) return refuse(TEXT.alreadySent)
    const { code } = refusalOf(answer)
    if (code === 'UNKNOWN') return refuse(TEXT.unknown, code)
    return refuse(code === 'NOT_SENT' ? TEXT.unreached : TEXT.refused, code)
  }

  /** For a group text that was to go out later; the copies of its texts may not have arrived here yet. */
  async function cancelScheduledMany(lineId: string, telnyxIds: string[]): Promise<CancelledTexts> {
    await requireSession()
    const counts: CancelledTexts = { cancelled: 0, alreadySent: 0, failed: 0 }
    // Empty ids are dropped and duplicates merged, so that the counts add up to the distinct
    // texts: ['a', '', 'a'] makes one call.
    for (const telnyxId of new Set(telnyxIds.filter(Boolean))) {
      const answer = await cancelAtService(lineId, telnyxId)
      if (answer.outcome === 'done') counts.cancelled += 1
      else counts[isAlreadySent(answer) ? 'alreadySent' : 'failed'] += 1
    }
    return counts
  }

  return { cancelScheduled, cancelScheduledMany }
}

/**
 * Goes by the error code in the answer's data, not by its status.
 */
const isAlreadySent = ({ data }: ServiceAnswer) => errorIn(data).code === 'already_sent'
