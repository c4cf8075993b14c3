/*
 * Sends text messages and serves a chat to the screens from the local store. A send finds or
 * creates its row, then hands it to the delivery, which posts it and settles its status. A listing
 * starts a history sync and reads the rows page by page, decrypting each one as it is shown. A
 * body that can't be read is emptied, which makes the next sync fetch it again.
 */
import type { SecureChatMessage, SecureChatPage, SecureTextSent } from '#shared/messages/secureChat.ts'

import { requirePractice, type Practice, type SecureChatContext } from './secureChatContext.ts'
import type { MessageRow } from './secureChatStore.ts'
import type { SecureDelivery } from './secureDeliveryCore.ts'
import type { SecureHistory } from './secureHistoryCore.ts'
import type { SessionKeys } from './sessionKeysCore.ts'

const LOCAL_MESSAGE_PAGE = 500

interface Parts {
  keys: SessionKeys
  history: SecureHistory
  delivery: SecureDelivery
  prefetchImages: (sessionId: string) => Promise<void>
}

export function createSecureMessages(context: SecureChatContext, { keys, history, delivery, prefetchImages }: Parts) {
  const { store, now, newId } = context

  /** The same words sent again are a retry. It keeps its id, so the client gets it once even if the first try arrived. */
  async function unsentCopyOf(practice: Practice, sessionId: string, body: string): Promise<MessageRow | null> {
    for (const row of store.unsentTexts(sessionId)) if ((await practice.readText(row.body_enc)) === body) return row
    return null
  }

  async function sendMessage(session_id: string, body: string): Promise<SecureTextSent> {
    const practice = await requirePractice(context)
    const key = await keys.recoverSessionKey(practice, session_id)
    if (!key) throw new Error('Session key not available')
    const head = { session_id, direction: 'provider', timestamp: now(), read_at: null, status: 'sending' } as const
    // For a retry this is the old row with its old status, which the delivery needs: a retry of an
    // unconfirmed message that fails stays unconfirmed.
    const row =
      (await unsentCopyOf(practice, session_id, body)) ??
      (await practice.messageRow({ ...head, message_id: newId() }, { body }))
    const { message_id } = row

    return delivery.once(message_id, async () => {
      practice.assertCurrent()
      // False means that the row exists, as on a retry. It goes back to "sending" with the time of
      // this attempt.
      if (!store.insertMessage(row)) store.setSendStatus(message_id, 'sending', head.timestamp)
      const { status, timestamp } = await delivery.post(practice, key, row, { type: 'text', body })
      return { message_id, timestamp, status }
    })
  }

  async function shownMessage(practice: Practice, row: MessageRow): Promise<SecureChatMessage> {
    const { message_id, session_id, direction, timestamp, read_at } = row
    const status = delivery.shownStatus(row)
    const damaged = () => {
      // A body that is already empty starts no further sync, so listing the chat again doesn't
      // repeat the request. After a change of practice the stored body is left alone.
      if (row.body_enc.length === 0 || !practice.isCurrent()) return
      store.setBody(message_id, Buffer.alloc(0))
      void history.sync(session_id)
    }
    const body = (await practice.readText(row.body_enc, damaged)) ?? '[Message cannot be decrypted]'
    const message = { message_id, session_id, direction, body, timestamp, read_at, status }
    const meta = await practice.readMeta(row)
    if (!meta) return message
    const { name, mime, size, width, height } = meta
    return { ...message, image: { name, mime, size, width, height, state: row.image_state ?? 'pending' } }
  }

  /** What is stored shows at once while the history syncs behind it; only an empty chat waits for the server. */
  async function listMessages(sessionId: string, cursor = ''): Promise<SecureChatPage> {
    const practice = await requirePractice(context)
    // A cursor such as "1700000000000:abc" asks for rows before that time and id; the id tells
    // apart messages of the same millisecond. An empty or malformed cursor starts at the newest
    // message.
    const [, before = Number.MAX_SAFE_INTEGER, beforeId = ''] = /^(\d+):(.+)$/.exec(cursor) ?? []
    const readRows = (limit: number) => store.messagesBefore(sessionId, Number(before), beforeId, limit)

    const synced = history.sync(sessionId)
    void synced.then(() => prefetchImages(sessionId))
    if (readRows(1).length === 0) await synced
    practice.assertCurrent()

    // One row more than a page shows whether older ones exist. Of 501 rows the newest 500 are
    // shown, oldest first, and the first of them becomes the next cursor; with 500 rows there is
    // none.
    const rows = readRows(LOCAL_MESSAGE_PAGE + 1)
    const page = rows.slice(0, LOCAL_MESSAGE_PAGE).reverse()
    const oldest = rows.length > LOCAL_MESSAGE_PAGE ? page[0] : undefined
    return {
      messages: await Promise.all(page.map((row) => shownMessage(practice, row))),
      next_cursor: oldest ? `${oldest.timestamp}:${oldest.message_id}` : null,
      gap: history.gapOf(sessionId),
    }
  }

  /** On this computer only: the server isn't told. */
  function markRead(sessionId: string, until = Infinity): number {
    const read = store.markRead(sessionId, until, now())
    const hasEnded = store.session(sessionId)?.status === 'closed'
    // Only a closed chat has its missed messages settled here; for an open one this adds 0.
    return read + Number(hasEnded && store.settleMissed(sessionId, now(), false))
  }

  return { sendMessage, listMessages, markRead }
}
