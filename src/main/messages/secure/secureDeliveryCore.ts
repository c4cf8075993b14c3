import type { KeyObject } from 'node:crypto'

import { dataOf, saysWhetherOk, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { SecureMessageStatus } from '#shared/messages/secureChat.ts'
import { errorCodeIn, numberOrNull, recordOf } from '#shared/values/read.ts'

import type { Practice, SecureChatContext } from './secureChatContext.ts'
import { encryptPayload } from './secureChatCrypto.ts'
import { saysOk, sessionPath } from './secureChatRecords.ts'
import type { MessageRow } from './secureChatStore.ts'
import type { SecureHistory } from './secureHistoryCore.ts'

/** The server's error code, else the status. */
export const failureOf = ({ status, data }: ServiceAnswer): string => errorCodeIn(data) ?? String(status)

export type SecureDelivery = ReturnType<typeof createSecureDelivery>

/** Sends stored messages of the practice and keeps their status true. The server takes a message id only once. */
export function createSecureDelivery({ request, store, now }: SecureChatContext, history: SecureHistory) {
  const running = new Map<string, Promise<unknown>>()

  /** Registers the send before anything waits, and joins one that is running for the same message. */
  function once<Result>(messageId: string, send: () => Promise<Result>): Promise<Result> {
    // A message is a text or a photo, so a running send has the same kind of result.
    const run =
      (running.get(messageId) as Promise<Result> | undefined) ?? send().finally(() => running.delete(messageId))
    running.set(messageId, run)
    return run
  }

  /** `row` is the message as it was before this attempt. A failed retry says nothing about an unconfirmed first attempt. */
  function markFailed(practice: Practice, row: MessageRow): void {
    if (practice.isCurrent()) store.setSendStatus(row.message_id, row.status === 'unconfirmed' ? row.status : 'failed')
  }

  async function post(practice: Practice, key: KeyObject, row: MessageRow, payload: object) {
    const { session_id, message_id } = row
    const body = { message_id, ...encryptPayload(key, payload) }
    practice.assertCurrent()
    const answer = await request(sessionPath(session_id, '/send'), { method: 'POST', body, usable: saysWhetherOk })
    practice.assertCurrent()
    if (saysOk(dataOf(answer))) {
      const timestamp = numberOrNull(recordOf(answer.data).timestamp)
      store.setSendStatus(message_id, 'sent', timestamp)
      store.setLastActivity(session_id, timestamp ?? now())
    } else if (answer.outcome === 'unknown') {
      // If the message arrived, the sync has marked it sent, and this changes nothing.
      const gap = await history.sync(session_id)
      practice.assertCurrent()
      store.setSendStatus(message_id, gap === 'unreachable' ? 'unconfirmed' : 'failed')
    } else markFailed(practice, row)
    const { status, timestamp } = store.message(session_id, message_id) ?? row
    return { answer, status, timestamp }
  }

  /** A message left "sending" by an earlier run of the application has failed. */
  function shownStatus({ message_id, status }: MessageRow): SecureMessageStatus {
    return status === 'sending' && !running.has(message_id) ? 'failed' : status
  }

  /** Nothing sends it any more, and the server isn't known to have it. */
  const isStuck = (row: MessageRow): boolean => ['failed', 'unconfirmed'].includes(shownStatus(row))

  return { once, post, markFailed, shownStatus, isStuck }
}
