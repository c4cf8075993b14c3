/*
 * Reads conversations and texts from the local store, decrypts them one practice at a time, and
 * gives them to the screens as plain records. A read first asks for the active session, whose
 * practice id selects the key; the rows then pass through `opened` or `previewOf` and end in
 * `shown` or in a change list. A body that can't be decrypted becomes a placeholder, so one
 * damaged text doesn't empty a whole page. Long reads yield to the event loop between steps, so
 * the session may end midway.
 */
import { setImmediate } from 'node:timers/promises'

import { linePath } from '#main/core/api/paths.ts'
import { quietly } from '#main/core/async/quietly.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { receivedFileName } from '#shared/files/receivedFileName.ts'
import {
  UNREADABLE_TEXT,
  type ConversationChanges,
  type ConversationCursor,
  type ConversationRecord,
  type DecryptedMessage,
  type ListedConversation,
  type MediaItem,
} from '#shared/messages/messages.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { ConversationChangesStore } from './conversationChangesStore.ts'
import { readOptOut } from './optOutHints.ts'
import type { ThreadRow, ThreadsStore } from './threadsStore.ts'

const PAGE_SIZE = 100
const CHANGES_AT_ONCE = 400
/** Reading and opening this many previews holds up the main process for a few milliseconds. */
const PREVIEWS_PER_STEP = 100
/** So many of a conversation's unread texts are listed with it. */
const UNREAD_LISTED = 10
/** A text can be scheduled for a week ahead. */
const LONGEST_AHEAD_MS = 8 * DAY_MS
const LARGEST_MEDIA = 25 * 1024 * 1024

export interface ThreadsDeps {
  store: ThreadsStore
  changes: Pick<ConversationChangesStore, 'changedSince'>
  fields: Pick<FieldEncryption, 'decryptField' | 'decryptFieldFor'>
  request: ApiRequest
  activeSession: () => Promise<ActiveSession | null>
  packaged: () => boolean
  now: () => number
  /** Replaces a damaged text with its copy from the feed. */
  repairText: (lineId: string, messageId: string) => void
  warn: LogEvent
}

export interface PageOptions {
  limit?: number | undefined
  offset?: number | undefined
}

/** The conversations as the screens read them, opened one at a time. */
export function createThreads({
  store,
  changes,
  fields,
  request,
  activeSession,
  packaged,
  now,
  repairText,
  warn,
}: ThreadsDeps) {
  // A session lookup that fails counts as having no session. Callers then choose: lists and totals
  // come back empty or zero, while `requirePractice` turns the null into an error.
  const practice = async () => (await activeSession().catch(() => null))?.practiceId ?? null

  async function requirePractice(): Promise<string> {
    const practiceId = await practice()
    if (!practiceId) throw new Error('No active session')
    return practiceId
  }

  async function listAllConversations(): Promise<ConversationRecord[]> {
    const practiceId = await practice()
    return practiceId ? store.conversationsOfPractice(practiceId) : []
  }

  // Gives what changed after the cursor, together with the position from which the next call goes
  // on. It throws without a session instead of returning an empty list, which would look as if
  // nothing had changed.
  async function conversationChanges(cursor: ConversationCursor | null): Promise<ConversationChanges> {
    const practiceId = await requirePractice()
    const { ids, ...position } = changes.changedSince(practiceId, cursor, CHANGES_AT_ONCE)
    const changed: ListedConversation[] = []
    // 400 changed ids make four steps, with a pause before the second, third and fourth, so a
    // short list never waits.
    for (let from = 0; from < ids.length; from += PREVIEWS_PER_STEP) {
      if (from > 0) await setImmediate()
      const step = ids.slice(from, from + PREVIEWS_PER_STEP)
      for (const row of store.listed(practiceId, step)) {
        // The sealed body is taken out here, so that only its opened preview goes into the record.
        // A conversation without a last text has a null `body_enc`, and so a null preview.
        const { body_enc, direction, status, automatic, ...conversation } = row
        const unread = conversation.unread_count > 0 ? store.unreadTexts(row.id, UNREAD_LISTED) : []
        changed.push({
          ...conversation,
          preview: body_enc && { body: await previewOf(practiceId, body_enc), direction, status, automatic },
          unread_texts: await Promise.all(
            unread.map(async ({ body_enc, at }) => ({ body: await previewOf(practiceId, body_enc), at })),
          ),
        })
      }
    }
    // Once the keys are gone, every preview looks unreadable.
    if ((await practice()) !== practiceId) throw new Error('No active session')
    // An id that the store named as changed but has no row for is reported as removed. With ids a,
    // b and c and rows for a and c, `removed` is b.
    const present = new Set(changed.map(({ id }) => id))
    return { ...position, changed, removed: ids.filter((id) => !present.has(id)) }
  }

  async function listDecryptedMessages(
    conversationId: string,
    options?: PageOptions & { withoutFiles?: boolean | undefined },
  ): Promise<DecryptedMessage[]> {
    const practiceId = await practice()
    if (!practiceId && packaged()) throw new Error('No active session — cannot decrypt messages')
    const messages: DecryptedMessage[] = []
    for (const row of store.newest(conversationId, ...pageOf(options))) {
      // Without a session, a development build shows its made-up texts, which are stored as they are.
      const message = practiceId ? await opened(practiceId, row) : shown(row, row.body_enc.toString())
      messages.push(message)
      if (!practiceId || row.attachments_count === 0 || options?.withoutFiles) continue
      // A failure here costs the text only its files: the message stays in the page without
      // `attachments`, while its `attachments_count` still tells that there are some.
      const attachments = await attachmentsOf(row.id).catch(() => [])
      if (attachments.length > 0) message.attachments = attachments
      // Pictures are slow to decrypt, so yield between them.
      await setImmediate()
    }
    return messages
  }

  // An empty body, as of a text with only pictures, is never given to decryption, and reads as an
  // empty string.
  const bodyOf = async (practiceId: string, sealed: Buffer): Promise<string> =>
    sealed.length > 0 ? (await fields.decryptField(practiceId, sealed)).toString() : ''

  // Unlike `opened`, this neither warns nor asks for a repair when a body can't be read.
  const previewOf = (practiceId: string, sealed: Buffer): Promise<string> =>
    bodyOf(practiceId, sealed).catch(() => UNREADABLE_TEXT)

  async function opened(practiceId: string, row: ThreadRow): Promise<DecryptedMessage> {
    const { id: message_id, conversation_id } = row
    const body = await bodyOf(practiceId, row.body_enc).catch((error: unknown) => {
      warn('message_decrypt_failed', { message_id, conversation_id })
      repairIfDamaged(message_id, error)
      return UNREADABLE_TEXT
    })
    return shown(row, body)
  }

  async function listScheduled(): Promise<DecryptedMessage[]> {
    const practiceId = await requirePractice()
    // Asks for eight days back, a day more than a text can be scheduled ahead, so that one at the
    // very limit is still found.
    const rows = store.scheduledSince(practiceId, now() - LONGEST_AHEAD_MS)
    return Promise.all(rows.map((row) => opened(practiceId, row)))
  }

  async function attachmentsOf(messageId: string): Promise<MediaItem[]> {
    const practiceId = await requirePractice()
    const sealed = store.sealedFiles(messageId)
    if (!sealed) return []
    // A large picture takes several milliseconds to read, to decrypt and to send, so other work comes in between.
    await setImmediate()
    // Parsing is inside the `try` too, so broken JSON is also logged and thrown again, but it
    // leads to no repair, as it isn't a `FieldUnreadableError`.
    try {
      const media = await fields.decryptFieldFor(practiceId, 'attachments', sealed)
      await setImmediate()
      // Entries that fail `isMedia` are dropped without an error, so the list can be shorter than
      // the stored count.
      return listOf(JSON.parse(media.toString()))
        .filter(isMedia)
        .map((file) => ({ ...file, filename: receivedFileName(textOf(file.filename)) }))
    } catch (error) {
      warn('attachment_decrypt_failed', { message_id: messageId })
      repairIfDamaged(messageId, error)
      throw error
    }
  }

  // Only a `FieldUnreadableError` asks for a new copy. Other errors, such as a missing session,
  // say nothing about the stored text.
  function repairIfDamaged(messageId: string, error: unknown): void {
    const lineId = error instanceof FieldUnreadableError && store.lineOf(messageId)
    if (lineId) quietly(() => repairText(lineId, messageId))
  }

  /** Up to a text that was shown: one may have come since. Returns how many were unread. The receipt goes out by itself. */
  function markConversationRead(conversationId: string, until = Infinity, isDone = false): number {
    // The store is changed first, and the count comes from it, so the result neither waits for the
    // request nor depends on its success.
    const { ids, lineId } = store.markRead(conversationId, until, now(), isDone)
    if (ids.length === 0 || !lineId) return 0
    const call = { method: 'POST', body: { envelope_ids: ids } }
    request(linePath(lineId, '/messages/mark-read'), call).catch(() => {})
    return ids.length
  }

  async function getTotalUnread(): Promise<number> {
    const practiceId = await practice()
    return practiceId ? store.unreadOfPractice(practiceId) : 0
  }

  // Some store functions are handed on without their object, so they must not rely on `this`. They
  // also run without a session check here.
  return {
    listConversations: store.conversationsOfLine,
    listAllConversations,
    getConversation: store.conversation,
    conversationChanges,
    attachmentsOf,
    listMessages: (conversationId: string, options?: PageOptions) => store.list(conversationId, ...pageOf(options)),
    listDecryptedMessages,
    listScheduled,
    countMessages: store.count,
    markConversationRead,
    getTotalUnread,
    getLineUnread: store.unreadOfLine,
  }
}

/**
 * Keeps paging values whole and not negative: 20.7 becomes 20 and -3 becomes 0. A given 0 stays 0,
 * since only null takes the default.
 */
const wholeOr = (value: unknown, otherwise: number) => Math.max(0, Math.trunc(numberOrNull(value) ?? otherwise))

const pageOf = ({ limit, offset }: PageOptions = {}): [limit: number, offset: number] => [
  wholeOr(limit, PAGE_SIZE),
  wholeOr(offset, 0),
]

function shown(row: ThreadRow, body: string): DecryptedMessage {
  const { id, conversation_id, direction, sender_id, sender_verified, status, created_at, send_at, automatic } = row
  // Hints are read only for clients' texts, whatever the column holds on others.
  const opt_out = direction === 'inbound' ? readOptOut(row.opt_out) : null
  return {
    id,
    conversation_id,
    direction,
    body,
    attachments_count: row.attachments_count,
    files_pending: row.has_files === 1 && row.attachments_count === 0,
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
  // A missing size becomes -1 and so fails the range check, while an empty file with size 0
  // passes.
  const bytes = numberOrNull(size) ?? -1
  return textOrNull(mime) !== null && bytes >= 0 && bytes <= LARGEST_MEDIA && typeof data_b64 === 'string'
}
