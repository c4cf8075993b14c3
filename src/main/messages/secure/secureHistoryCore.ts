/*
 * Turns what the server relays for a chat into encrypted rows of the local store. Two paths lead
 * there: a pushed frame, and a sync that pages through the chat's history and so picks up what a
 * push missed. Both recover the session key, decrypt and decode, then insert by message id; a
 * message that is already held only has its send and read state settled. The practice can change
 * during any wait, so it is checked again before results are stored. A sync ends in a gap,
 * remembered per chat, which tells the screens whether something is still missing.
 */
import type { KeyObject } from 'node:crypto'

import { idInPath } from '#main/core/api/paths.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf, isDecision } from '#main/core/signedInRequest.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import type { HistoryGap } from '#shared/messages/secureChat.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

import type { Practice, SecureChatContext } from './secureChatContext.ts'
import { decryptPayload } from './secureChatCrypto.ts'
import {
  decodeSecureChatPayload,
  relayedMessageFrom,
  saysOk,
  sessionPath,
  type RelayedMessage,
  type SecureChatPayload,
} from './secureChatRecords.ts'
import type { SessionKeys } from './sessionKeysCore.ts'

const HISTORY_MAX_PAGES = 40
const UNDECRYPTABLE_BODY = '[Cannot decrypt]'
const NOTICE_LENGTH = 140
/** An older message found in a history only counts as unread: a new computer would raise a notice for every old chat. */
const NOTICE_AGE_MS = 4 * HOUR_MS

export interface SecureHistoryDeps extends SecureChatContext {
  notify: (request: NotifyRequest) => unknown
  notifyStored: (event: SignalEnvelopeEvent) => void
}

interface Decoded {
  message: RelayedMessage
  payload: SecureChatPayload
}

export type SecureHistory = ReturnType<typeof createSecureHistory>

/** Stores what the server relays, whether it is pushed or read from a chat's history. */
export function createSecureHistory(deps: SecureHistoryDeps, keys: SessionKeys) {
  const { request, store, notify, notifyStored, now, warn, error } = deps
  // One runner per chat, so that calls for the same chat go through the same `oneMoreRun` instead
  // of paging side by side.
  const syncs = new Map<string, () => Promise<HistoryGap | null>>()
  const gaps = new Map<string, HistoryGap | null>()

  const changed = (sessionId: string, messageId: string | null = null) =>
    notifyStored({ type: 'secure-chat:message', sessionId, messageId })

  // Resolves with what `insertMessage` returns. Callers take false to mean that the message was
  // already held, and then raise no notice.
  async function storeDecodedMessage(practice: Practice, { message, payload }: Decoded): Promise<boolean> {
    const { message_id, session_id, direction, timestamp } = message
    // A client's message that was opened here before its row existed is stored as read, so it
    // doesn't count as unread again.
    const wasOpened = direction === 'patient' && deps.openedHere([message_id]).has(message_id)
    const read_at = message.read_at ?? (wasOpened ? now() : null)
    const status = direction === 'provider' && read_at !== null ? 'read' : 'delivered'
    const row = await practice.messageRow({ message_id, session_id, direction, timestamp, read_at, status }, payload)
    practice.assertCurrent()
    return store.insertMessage(row)
  }

  /** The server's copy of a message of ours proves that it was sent, whatever became of the response. */
  function settleOwnMessage({ message_id, session_id, direction, timestamp, read_at }: RelayedMessage): void {
    if (direction !== 'provider') return
    const sent = store.setSendStatus(message_id, 'sent', timestamp)
    const read = read_at !== null && store.markReadByClient(session_id, [message_id], read_at)
    // The screens are told only if one of the two store calls reports a change, so reading an
    // unchanged history again stays silent.
    if (sent || read) changed(session_id, message_id)
  }

  function showNotice({ message, payload }: Decoded): void {
    notify({
      kind: 'secure_chat',
      title: 'Secure chat',
      body: payload.image ? 'Sent a photo' : payload.body.slice(0, NOTICE_LENGTH) || 'New message',
      routeTo: `/secure-chat/${idInPath(message.session_id)}`,
      key: message.message_id,
    })
  }

  async function syncSecureChatHistory(practice: Practice, session_id: string): Promise<HistoryGap | null> {
    // Counts for the whole sync. They decide the gap at the end and are logged as they stand when
    // it is incomplete.
    const run = { status: null as number | null, pages: 0, stored: 0, waiting_for_key: 0 }
    // Undefined means not looked up yet, null means looked up and not found. The key is therefore
    // recovered at most once per sync, and not at all if every message is already held.
    let key: KeyObject | null | undefined
    let newest: Decoded | undefined
    let cursor: string | null = null

    async function take(message: RelayedMessage): Promise<void> {
      const known = store.message(session_id, message.message_id)
      // A row with an empty body counts as missing its text: it goes on to be decrypted again and
      // is filled in below, without a new row or a notice.
      if (known && known.body_enc.length > 0) return settleOwnMessage(message)
      if (key === undefined) key = await keys.recoverSessionKey(practice, session_id)
      // Nothing is stored without the key, so the message is still unknown to the next sync, which
      // tries it again.
      if (!key) return void (run.waiting_for_key += 1)
      const json = decryptPayload(key, message)
      // With a key that doesn't fit, the placeholder is stored as the body. The row then counts as
      // held, and later syncs don't decrypt it again.
      const decoded = { message, payload: json === null ? { body: UNDECRYPTABLE_BODY } : decodeSecureChatPayload(json) }
      if (known) {
        const body = await practice.encrypt(decoded.payload.body)
        practice.assertCurrent()
        store.setBody(message.message_id, body)
        return changed(session_id, message.message_id)
      }
      if (!(await storeDecodedMessage(practice, decoded))) return
      run.stored += 1
      changed(session_id, message.message_id)
      const unread = message.direction === 'patient' && message.read_at === null
      // Keeps one message for a single notice per sync. At 12:00 the limit is 08:00: a message of
      // 07:00 is passed over, one of 09:00 is taken, and one of 11:00 replaces it.
      if (unread && message.timestamp > (newest?.message.timestamp ?? now() - NOTICE_AGE_MS)) newest = decoded
    }

    do {
      const query: string = cursor ? `?cursor=${encodeURIComponent(cursor)}` : ''
      const answer = await request(sessionPath(session_id, `/history${query}`), { usable: saysOk })
      practice.assertCurrent()
      // The service has the chat no more, as after its line was removed: there is nothing to fetch.
      if (isDecision(answer) && [403, 404].includes(answer.status)) return null
      // Leaves the loop instead of throwing, so the pages already stored still get their notice
      // and the status reaches the log.
      if (answer.outcome !== 'done') {
        run.status = answer.status
        break
      }
      const page = recordOf(dataOf(answer))
      run.pages += 1
      // An entry that `relayedMessageFrom` turns down becomes an empty list and drops out, so it
      // doesn't stop the rest of the page.
      const messages = listOf(page.messages).flatMap((value) => relayedMessageFrom(value, session_id, now()) ?? [])
      // Stored in the order in which they were written, as `unread` expects.
      for (const message of messages.toSorted((a, b) => a.timestamp - b.timestamp)) await take(message)
      cursor = textOrNull(page.next_cursor)
    } while (cursor && run.pages < HISTORY_MAX_PAGES)

    if (newest) showNotice(newest)
    // A cursor that is left after 40 pages also makes the sync incomplete, although no request
    // failed.
    if (run.status === null && !cursor && run.waiting_for_key === 0) return null
    warn('secure_chat_history_sync_incomplete', { session_id, ...run })
    // A missing key is named before a failed request: with 3 messages waiting and a failed second
    // page the gap is "no_key", unless the key itself couldn't be reached.
    return run.waiting_for_key > 0 && !keys.isUnreached(session_id) ? 'no_key' : 'unreachable'
  }

  async function runSync(sessionId: string): Promise<HistoryGap | null> {
    // Stands when there is no practice or when the sync throws, so neither passes for a complete
    // history.
    let gap: HistoryGap | null = 'unreachable'
    try {
      const practice = await deps.practice()
      if (practice) gap = await syncSecureChatHistory(practice, sessionId)
    } catch (failure) {
      warn('secure_chat_history_sync_failed', { session_id: sessionId, error: shortError(failure) })
    }
    // Compared before the new gap is saved. A first sync without a gap equals the null assumed for
    // an unknown chat and tells the screens nothing.
    if (gap !== (gaps.get(sessionId) ?? null)) changed(sessionId)
    gaps.set(sessionId, gap)
    return gap
  }

  /** Never rejects. Null when the whole history was read. */
  function sync(sessionId: string): Promise<HistoryGap | null> {
    const run = syncs.get(sessionId) ?? oneMoreRun(() => runSync(sessionId))
    syncs.set(sessionId, run)
    return run()
  }

  /** Resolves with the payload; the signal client then tells the screens. What fails here is left to the next sync. */
  async function handleIncomingMessage(frame: Record<string, unknown>): Promise<SecureChatPayload | null> {
    const session_id = textOf(frame.session_id)
    try {
      const practice = await deps.practice()
      // A push counts as unread whatever its frame says; read times come from the history or from
      // a read receipt.
      const message = relayedMessageFrom({ ...frame, read_at: null }, session_id, now())
      if (!practice || !session_id || !message) return null
      // The service pushes messages to the whole practice.
      if (await keys.dropIfLeft(practice, session_id)) return null
      const key = await keys.recoverSessionKey(practice, session_id)
      if (!key) {
        warn('secure_chat_decrypt_failed_no_key', { session_id })
        return null
      }
      const json = decryptPayload(key, message)
      // Unlike a sync, a push stores no placeholder. The message stays unknown, so the next sync
      // can still fetch and decrypt it.
      if (json === null) throw new Error('decrypt_failed')
      const decoded = { message, payload: decodeSecureChatPayload(json) }
      if (!(await storeDecodedMessage(practice, decoded))) settleOwnMessage(message)
      else if (message.direction === 'patient') showNotice(decoded)
      store.setLastActivity(session_id, message.timestamp)
      return decoded.payload
    } catch (failure) {
      error('secure_chat_decrypt_failed', { session_id, error: shortError(failure) })
      return null
    }
  }

  function handleReadReceipt({ session_id, message_ids, read_at }: Record<string, unknown>): void {
    store.markReadByClient(textOf(session_id), textsIn(message_ids), numberOrNull(read_at) ?? now())
  }

  return {
    sync,
    handleIncomingMessage,
    handleReadReceipt,
    /** As of the last sync. */
    gapOf: (sessionId: string) => gaps.get(sessionId) ?? null,
    clear: () => {
      syncs.clear()
      gaps.clear()
    },
  }
}
