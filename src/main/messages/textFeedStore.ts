import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { writeFromFeed } from '#main/lines/feed/feedStore.ts'
import { forgetSettled, isSettled, keepSettled, knownSince } from '#main/lines/feed/settledStore.ts'
import type { OpenOptOut, OptOutHint } from '#shared/messages/messages.ts'
import { FOUND_MS } from '#shared/messages/waiting.ts'

import { needsLook, readOptOut } from './optOutHints.ts'
import type { Standing, StoredStatus } from './textRules.ts'

/** A text as its copy on the feed gives it, sealed again for this computer. */
export interface FeedText extends StoredStatus {
  id: string
  conversationId: string
  lineId: string
  contactPhone: string
  contactPhoneNorm: string
  /** When the text came: a scheduled one moves later, its conversation doesn't. */
  arrivedAt: number
  /** Among texts with the same time, it comes before those that are stored already. */
  older: boolean
  bodyEnc: Buffer
  senderId: string | null
  attachmentsEnc: Buffer | null
  attachmentsCount: number
  telnyxMessageId: string | null
  /** The hint as JSON, on a client's text only. */
  optOut: string | null
  contactHash: string | null
}

export interface StoredText extends StoredStatus {
  id: string
  contact_phone: string
  opt_out: string | null
  /** Scheduled from here, and the response didn't give the id for cancelling it. */
  lacks_provider_id: 0 | 1
  /** Sent from here with files, of which only the upload addresses are stored. */
  files_pending: 0 | 1
}

/** A reply that may have cancelled a visit. */
export type CancelReply = Omit<OpenOptOut, 'waits'>

const prepareStatements = (db: Database) => ({
  find: db.prepare<[string], StoredText>(
    `SELECT m.id, m.direction, m.status, m.created_at, m.send_at, m.automatic, m.opt_out, c.contact_phone,
       m.status = 'scheduled' AND m.telnyx_message_id IS NULL AS lacks_provider_id,
       m.attachments_count = 0 AND typeof(m.attachments_enc) <> 'null' AS files_pending
     FROM json_each(?) asked JOIN messages m ON m.id = asked.value JOIN conversations c ON c.id = m.conversation_id`,
  ),
  areStored: db
    .prepare<[string], string>('SELECT value FROM json_each(?) WHERE value IN (SELECT id FROM messages)')
    .pluck(),
  saveConversation: db
    .prepare<unknown[], string>(
      `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, last_message_at, unread_count, contact_hash)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (line_id, contact_phone_norm) DO UPDATE SET
         last_message_at = MAX(COALESCE(last_message_at, 0), excluded.last_message_at),
         unread_count = unread_count + excluded.unread_count,
         contact_hash = COALESCE(excluded.contact_hash, contact_hash)
       RETURNING id`,
    )
    .pluck(),
  // Threads sort by time and then by rowid, so a text from an older page takes a rowid below all others.
  saveMessage: db.prepare<unknown[]>(
    `INSERT INTO messages (rowid, id, conversation_id, direction, body_enc, sender_id, status, created_at, attachments_enc,
       attachments_count, send_at, telnyx_message_id, automatic, opt_out)
     VALUES (IIF(?, (SELECT MIN(rowid) - 1 FROM messages), NULL), ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ),
})

/** Replies that someone should look at are few among hundreds of thousands of texts. */
const OPT_OUT_INDEX = `CREATE INDEX IF NOT EXISTS idx_messages_opt_out ON messages (created_at)
  WHERE opt_out IS NOT NULL AND opt_out_handled_at IS NULL`

/** Clients’ texts as the feed brings them, one conversation for each line and number, and the opt-outs among them. */
export function createTextFeedStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)
  const indexed = perConnection(getDb, (db) => db.exec(OPT_OUT_INDEX))

  /** Those of the texts that are stored already, by their ids. */
  function storedTexts(ids: string[]): Map<string, StoredText> {
    const found = statements().find.all(JSON.stringify(ids))
    return new Map(found.map((text) => [text.id, text]))
  }

  /** What a new computer finds of past years is stored as read, so that no screen shows it as unread for a moment. */
  function store(text: FeedText, isFound: boolean): boolean {
    const { saveConversation, saveMessage } = statements()
    // Returns nothing while a wipe has closed the practice's tables.
    // Binding by name takes a third longer, and a new computer stores a hundred thousand texts.
    const conversation = saveConversation.get(
      text.conversationId,
      text.lineId,
      text.contactPhone,
      text.contactPhoneNorm,
      text.arrivedAt,
      text.status === 'new' && !isFound ? 1 : 0,
      text.contactHash,
    )
    if (conversation === undefined) return false
    const { changes } = saveMessage.run(
      text.older ? 1 : 0,
      text.id,
      conversation,
      text.direction,
      text.bodyEnc,
      text.senderId,
      isFound ? 'read' : text.status,
      text.created_at,
      text.attachmentsEnc,
      text.attachmentsCount,
      text.send_at,
      text.telnyxMessageId,
      text.automatic,
      text.optOut,
    )
    return changes > 0
  }

  function storeTogether(texts: FeedText[]): FeedText[] {
    const db = getDb()
    return writeFromFeed(
      db,
      db.transaction(() => {
        // One may have been sent from here since its copy was opened.
        const ids = texts.map((text) => text.id)
        const known = new Set(statements().areStored.all(JSON.stringify(ids)))
        const foundBefore = knownSince(db, texts[0]?.lineId ?? '') - FOUND_MS
        const isFound = ({ status, arrivedAt }: FeedText) => status === 'new' && arrivedAt < foundBefore
        return texts.filter((text) => !known.has(text.id) && store(text, isFound(text)))
      }),
    )
  }

  /** Of one line. Returns the texts that were new. One that can't be stored doesn't stop the others. */
  function storeSmsMessages(texts: FeedText[], failed: (text: FeedText, error: unknown) => void): FeedText[] {
    if (texts.length === 0) return []
    try {
      return storeTogether(texts)
    } catch {
      return texts.flatMap((text) => {
        try {
          return storeTogether([text])
        } catch (error) {
          failed(text, error)
          return []
        }
      })
    }
  }

  function setStanding(id: string, { status, created_at }: Standing, telnyxMessageId: string | null = null): void {
    getDb()
      .prepare(
        `UPDATE messages SET status = ?, created_at = ?, telnyx_message_id = COALESCE(?, telnyx_message_id) WHERE id = ?`,
      )
      .run(status, created_at, telnyxMessageId, id)
  }

  function replaceSealedFields(text: FeedText): void {
    getDb()
      .prepare<[FeedText]>(
        `UPDATE messages SET body_enc = @bodyEnc, attachments_enc = @attachmentsEnc, attachments_count = @attachmentsCount
         WHERE id = @id`,
      )
      .run(text)
  }

  function setOptOut(id: string, optOut: string): void {
    getDb().prepare('UPDATE messages SET opt_out = ? WHERE id = ?').run(optOut, id)
  }

  /** The newest replies that someone should review. */
  function listOpenOptOuts(limit = 50): CancelReply[] {
    const replies = indexed()
      .prepare<[], Omit<CancelReply, keyof OptOutHint> & { opt_out: string }>(
        `SELECT m.id AS message_id, m.conversation_id, c.line_id, c.contact_phone, m.created_at, m.opt_out
         FROM messages m JOIN conversations c ON c.id = m.conversation_id
         WHERE m.direction = 'inbound' AND m.opt_out IS NOT NULL AND m.opt_out_handled_at IS NULL
           AND NOT ${isSettled('handled', 'm.id')}
         ORDER BY m.created_at DESC`,
      )
      .iterate()
    const open: CancelReply[] = []
    for (const { opt_out, ...text } of replies) {
      const hint = readOptOut(opt_out)
      if (needsLook(hint)) open.push({ ...hint, ...text })
      if (open.length === limit) break
    }
    return open
  }

  /** Returns the number of texts changed. What was handled stays so after a sign-out. */
  function setOptOutHandled(messageIds: string[], handled: boolean, at: number): number {
    const db = getDb()
    const open = handled ? ' AND opt_out_handled_at IS NULL' : ''
    const update = db
      .prepare<[number | null, string], string>(
        `UPDATE messages SET opt_out_handled_at = ?
         WHERE id IN (SELECT value FROM json_each(?)) AND opt_out IS NOT NULL${open} RETURNING id`,
      )
      .pluck()
    return db.transaction(() => {
      const ids = update.all(handled ? at : null, JSON.stringify(messageIds))
      for (const id of ids) {
        if (handled) keepSettled(db, id, at, 'handled')
        else forgetSettled(db, id, 'handled')
      }
      return ids.length
    })()
  }

  return {
    storedTexts,
    storeSmsMessages,
    setStanding,
    replaceSealedFields,
    setOptOut,
    listOpenOptOuts,
    setOptOutHandled,
  }
}

export type TextFeedStore = ReturnType<typeof createTextFeedStore>
