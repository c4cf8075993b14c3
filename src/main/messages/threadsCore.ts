import { setImmediate } from 'node:timers/promises'

import { linePath } from '#main/core/api/lineAnswers.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import {
  UNREADABLE_TEXT,
  type ConversationPreview,
  type ConversationRecord,
  type DecryptedMessage,
  type MediaItem,
} from '#shared/messages.ts'
import { listOf, numberOrNull, recordOf, textOrNull } from '#shared/read.ts'

import type { MessageRow, MessagesStore } from './messagesStore.ts'
import { readOptOut } from './optOutHints.ts'

const PAGE_SIZE = 100
const LARGEST_MEDIA = 25 * 1024 * 1024

export interface ThreadsDeps {
  store: MessagesStore
  fields: Pick<FieldEncryption, 'decryptField' | 'decryptFieldFor'>
  request: ApiRequest
  activeSession: () => Promise<ActiveSession | null>
  packaged: () => boolean
  warn: LogEvent
}

export interface PageOptions {
  limit?: number | undefined
  offset?: number | undefined
}

/** The conversations as the screens read them, opened one at a time. */
export function createThreads({ store, fields, request, activeSession, packaged, warn }: ThreadsDeps) {
  const practice = async () => (await activeSession().catch(() => null))?.practiceId ?? null

  async function listAllConversations(): Promise<ConversationRecord[]> {
    const practiceId = await practice()
    return practiceId ? store.conversationsOfPractice(practiceId) : []
  }

  async function conversationPreviews(): Promise<Record<string, ConversationPreview>> {
    const practiceId = await practice()
    if (!practiceId) return {}
    const previews: Record<string, ConversationPreview> = {}
    for (const { conversation_id, body_enc, ...shown } of store.previews(practiceId)) {
      const body = await bodyOf(practiceId, body_enc).catch(() => UNREADABLE_TEXT)
      previews[conversation_id] = { body, ...shown }
    }
    return previews
  }

  async function listDecryptedMessages(conversationId: string, options?: PageOptions): Promise<DecryptedMessage[]> {
    const practiceId = await practice()
    if (!practiceId && packaged()) throw new Error('No active session — cannot decrypt messages')
    const messages: DecryptedMessage[] = []
    for (const row of store.newest(conversationId, ...pageOf(options))) {
      // Without a session, a development build shows its made-up texts, which are stored as they are.
      messages.push(practiceId ? await opened(practiceId, row) : shown(row, row.body_enc.toString()))
      // Pictures take long to open. Calls are answered in between.
      if (row.attachments_count > 0) await setImmediate()
    }
    return messages
  }

  const bodyOf = async (practiceId: string, sealed: Buffer): Promise<string> =>
    sealed.length > 0 ? (await fields.decryptField(practiceId, sealed)).toString() : ''

  async function opened(practiceId: string, row: MessageRow): Promise<DecryptedMessage> {
    const { id: message_id, conversation_id } = row
    const body = await bodyOf(practiceId, row.body_enc).catch(() => {
      warn('message_decrypt_failed', { message_id, conversation_id })
      return UNREADABLE_TEXT
    })
    const attachments = row.attachments_enc && row.attachments_count > 0 ? await mediaOf(practiceId, row) : []
    return { ...shown(row, body), ...(attachments.length > 0 ? { attachments } : {}) }
  }

  async function mediaOf(practiceId: string, { id, attachments_enc }: MessageRow): Promise<MediaItem[]> {
    try {
      const media = await fields.decryptFieldFor(practiceId, 'attachments', attachments_enc ?? Buffer.alloc(0))
      return listOf(JSON.parse(media.toString())).filter(isMedia)
    } catch {
      warn('attachment_decrypt_failed', { message_id: id })
      return []
    }
  }

  /** The receipt goes out by itself; the screens may reload at once. */
  function markConversationRead(conversationId: string): void {
    const { ids, lineId } = store.markRead(conversationId)
    if (ids.length === 0 || !lineId) return
    const call = { method: 'POST', body: { envelope_ids: ids } }
    request(linePath(lineId, '/messages/mark-read'), call).catch(() => {})
  }

  async function getTotalUnread(): Promise<number> {
    const practiceId = await practice()
    return practiceId ? store.unreadOfPractice(practiceId) : 0
  }

  return {
    listConversations: store.conversationsOfLine,
    listAllConversations,
    getConversation: store.conversation,
    conversationPreviews,
    listMessages: (conversationId: string, options?: PageOptions) => store.list(conversationId, ...pageOf(options)),
    listDecryptedMessages,
    countMessages: store.count,
    markConversationRead,
    getTotalUnread,
    getLineUnread: store.unreadOfLine,
  }
}

const wholeOr = (value: unknown, otherwise: number) => Math.max(0, Math.trunc(numberOrNull(value) ?? otherwise))

const pageOf = ({ limit, offset }: PageOptions = {}): [limit: number, offset: number] => [
  wholeOr(limit, PAGE_SIZE),
  wholeOr(offset, 0),
]

function shown(row: MessageRow, body: string): DecryptedMessage {
  const { id, conversation_id, direction, sender_id, sender_verified, status, created_at, send_at, automatic } = row
  const opt_out = direction === 'inbound' ? readOptOut(row.opt_out) : null
  return {
    id,
    conversation_id,
    direction,
    body,
    sender_id,
    sender_verified,
    status,
    created_at,
    send_at,
    automatic,
    opt_out,
  }
}

function isMedia(value: unknown): value is MediaItem {
  const { mime, size, data_b64 } = recordOf(value)
  const bytes = numberOrNull(size) ?? -1
  return textOrNull(mime) !== null && bytes >= 0 && bytes <= LARGEST_MEDIA && typeof data_b64 === 'string'
}
