/*
 * Keeps chats, messages and photos in the local SQLite database, and works out from them what is
 * unread, missed, unanswered or unsent. The SQL is in one set of prepared statements, and the
 * store's methods wrap them with defaults, transactions and marks for settled items. Columns
 * ending in _enc hold Buffers that the store neither seals nor opens. A photo's row and its bytes
 * are in two tables, so the methods that save or drop the bytes change both in one transaction.
 */
import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { isSettled, keepSettled, knownSince } from '#main/lines/feed/settledStore.ts'
import type {
  FinalImageState,
  SecureChatStatus,
  SecureDirection,
  SecureMessageStatus,
} from '#shared/messages/secureChat.ts'

export interface SessionRow {
  session_id: string
  line_id: string
  patient_phone_display: string
  status: SecureChatStatus
  created_at: number
  last_activity_at: number
  expires_at: number
  session_key_enc: Buffer | null
  /** Null on a computer that didn't send the invite, until it knows whose messages these are. */
  patient_phone_enc: Buffer | null
}

export interface MessageRow {
  message_id: string
  session_id: string
  direction: SecureDirection
  body_enc: Buffer
  timestamp: number
  read_at: number | null
  status: SecureMessageStatus
  kind: 'text' | 'image'
  meta_enc: Buffer | null
  /**
   * Null with meta_enc set means that the photo still has to be fetched. 'ready' goes with bytes
   * in secure_chat_images, and a final state with bytes that were given up and deleted.
   */
  image_state: 'ready' | FinalImageState | null
}

/** The practice's messages that the server isn't known to have. */
const UNSENT = `direction = 'provider' AND status IN ('sending', 'failed', 'unconfirmed')`
/**
 * Only these count as an answer, so a reply that failed leaves the client's messages unread. Say
 * the client wrote at 100 and 200, and a reply arrived at 150: one message is unread, the one of
 * 200. If the message of 100 was stored here after the reply, its rowid is higher, and it counts
 * as well, making two.
 */
const ARRIVED = `direction = 'provider' AND status IN ('sent', 'delivered', 'read')`

const newest = (column: string, which: string) =>
  `COALESCE((SELECT MAX(${column}) FROM secure_chat_messages WHERE session_id = @sessionId AND ${which}), 0)`

/**
 * Statements with pluck() return the bare first column instead of a row object. The page statement
 * compares timestamp and message_id as a pair and sorts by both, so messages that share a
 * timestamp are neither skipped nor repeated between pages: after (200, 'b') comes (200, 'a'),
 * then whatever is older than 200.
 */
const prepareStatements = (db: Database) => ({
  session: db.prepare<[string], SessionRow>('SELECT * FROM secure_chat_sessions WHERE session_id = ?'),
  sessionsOfLine: db.prepare<[string], SessionRow>('SELECT * FROM secure_chat_sessions WHERE line_id = ?'),
  saveSession: db.prepare<[SessionRow]>(
    `INSERT INTO secure_chat_sessions
       (session_id, line_id, patient_phone_display, status, created_at, last_activity_at, expires_at, session_key_enc,
        patient_phone_enc)
     VALUES (@session_id, @line_id, @patient_phone_display, @status, @created_at, @last_activity_at, @expires_at, @session_key_enc,
       @patient_phone_enc)
     ON CONFLICT (session_id) DO UPDATE SET session_key_enc = excluded.session_key_enc`,
  ),
  phonesByHash: db.prepare<[string], { contact_hash: string; contact_phone: string }>(
    'SELECT contact_hash, contact_phone FROM conversations WHERE contact_hash IN (SELECT value FROM json_each(?))',
  ),
  keepPhone: db.prepare<[Buffer, string]>(
    `UPDATE secure_chat_sessions SET patient_phone_enc = ?
     WHERE session_id = ? AND EXISTS (SELECT 1 FROM secure_chat_messages AS sent WHERE sent.session_id = secure_chat_sessions.session_id)`,
  ),
  close: db.prepare<[string]>(`UPDATE secure_chat_sessions SET status = 'closed' WHERE session_id = ?`),
  touch: db.prepare<[number, string]>('UPDATE secure_chat_sessions SET last_activity_at = ? WHERE session_id = ?'),
  // What was written here before a client's message was stored doesn't answer it, even if it was sent later, as a photo is.
  unread: db
    .prepare<[{ sessionId: string }], number>(
      `SELECT COUNT(*) FROM secure_chat_messages WHERE session_id = @sessionId AND direction = 'patient' AND read_at IS NULL
         AND timestamp > ${newest('timestamp', 'message_id IN (SELECT id FROM settled_items)')}
         AND (timestamp > ${newest('timestamp', ARRIVED)} OR rowid > ${newest('rowid', ARRIVED)})`,
    )
    .pluck(),
  /** The newest message, if it is the practice's, and the client hasn't read it. */
  missed: db.prepare<[string], MessageRow>(
    `SELECT * FROM (SELECT * FROM secure_chat_messages WHERE session_id = ? ORDER BY timestamp DESC LIMIT 1)
     WHERE direction = 'provider' AND status <> 'read' AND message_id NOT IN (SELECT id FROM settled_items)
       AND NOT ${isSettled('handled', 'message_id')}`,
  ),
  /** What the client wrote after the practice's last message, newest first, if somebody has read it and wasn't done with it. */
  unanswered: db.prepare<[{ sessionId: string }], MessageRow & { read_at: number }>(
    `SELECT * FROM secure_chat_messages WHERE session_id = @sessionId AND direction = 'patient' AND read_at IS NOT NULL
       AND timestamp > ${newest('timestamp', ARRIVED)}
       AND timestamp > ${newest('timestamp', `(${isSettled('handled', 'message_id')} OR ${isSettled('item', 'message_id')})`)}
     ORDER BY timestamp DESC LIMIT 20`,
  ),
  /** Invited from this computer, and neither side has written. */
  unused: db
    .prepare<[string], string>(
      `SELECT session_id FROM secure_chat_sessions AS chat WHERE session_id = ? AND patient_phone_enc IS NOT NULL
         AND session_id NOT IN (SELECT id FROM settled_items)
         AND NOT EXISTS (SELECT 1 FROM secure_chat_messages WHERE session_id = chat.session_id)`,
    )
    .pluck(),
  countUnsent: db
    .prepare<[number], number>(
      `SELECT COUNT(*) FROM secure_chat_messages WHERE ${UNSENT} AND timestamp > ?
         AND session_id NOT IN (SELECT session_id FROM secure_chat_sessions WHERE status = 'closed')`,
    )
    .pluck(),
  markRead: db
    .prepare<[number, string, number], string>(
      `UPDATE secure_chat_messages SET read_at = ?
       WHERE session_id = ? AND direction = 'patient' AND read_at IS NULL AND timestamp <= ? RETURNING message_id`,
    )
    .pluck(),
  markReadByClient: db.prepare<[number, string, string]>(
    `UPDATE secure_chat_messages SET read_at = ?, status = 'read'
     WHERE session_id = ? AND direction = 'provider' AND status != 'read' AND message_id IN (SELECT value FROM json_each(?))`,
  ),
  message: db.prepare<[string, string], MessageRow>(
    'SELECT * FROM secure_chat_messages WHERE session_id = ? AND message_id = ?',
  ),
  insert: db.prepare<[MessageRow]>(
    `INSERT OR IGNORE INTO secure_chat_messages
       (message_id, session_id, direction, body_enc, timestamp, read_at, status, kind, meta_enc, image_state)
     VALUES (@message_id, @session_id, @direction, @body_enc, @timestamp, @read_at, @status, @kind, @meta_enc, @image_state)`,
  ),
  page: db.prepare<[string, number, string, number], MessageRow>(
    `SELECT * FROM secure_chat_messages WHERE session_id = ? AND (timestamp, message_id) < (?, ?)
     ORDER BY timestamp DESC, message_id DESC LIMIT ?`,
  ),
  setBody: db.prepare<[Buffer, string]>('UPDATE secure_chat_messages SET body_enc = ? WHERE message_id = ?'),
  unsentTexts: db.prepare<[string], MessageRow>(
    `SELECT * FROM secure_chat_messages WHERE session_id = ? AND kind = 'text' AND ${UNSENT} ORDER BY timestamp DESC`,
  ),
  setUnsent: db.prepare<[SecureMessageStatus, number | null, string]>(
    `UPDATE secure_chat_messages SET status = ?, timestamp = COALESCE(?, timestamp) WHERE message_id = ? AND ${UNSENT}`,
  ),
  setImageState: db.prepare<[MessageRow['image_state'], string]>(
    'UPDATE secure_chat_messages SET image_state = ? WHERE message_id = ?',
  ),
  setMeta: db.prepare<[Buffer, string]>('UPDATE secure_chat_messages SET meta_enc = ? WHERE message_id = ?'),
  unfetchedImages: db
    .prepare<[string, number], string>(
      `SELECT message_id FROM secure_chat_messages
       WHERE session_id = ? AND kind = 'image' AND image_state IS NULL AND meta_enc IS NOT NULL
       ORDER BY timestamp DESC LIMIT ?`,
    )
    .pluck(),
  image: db.prepare<[string], { image_enc: Buffer; rebuilt: 0 | 1 }>(
    'SELECT image_enc, rebuilt FROM secure_chat_images WHERE message_id = ?',
  ),
  countReceivedImages: db
    .prepare<[], number>(
      `SELECT COUNT(*) FROM secure_chat_images JOIN secure_chat_messages USING (message_id) WHERE direction = 'patient'`,
    )
    .pluck(),
  saveImage: db.prepare<[string, Buffer, number]>(
    'INSERT OR REPLACE INTO secure_chat_images (message_id, image_enc, stored_at, rebuilt) VALUES (?, ?, ?, 1)',
  ),
  deleteImage: db.prepare<[string]>('DELETE FROM secure_chat_images WHERE message_id = ?'),
})

export type SecureChatStore = ReturnType<typeof createSecureChatStore>

export function createSecureChatStore(getDb: () => Database) {
  // Statements belong to the connection that prepared them, so the methods call sql() each time
  // instead of holding on to its result.
  const sql = perConnection(getDb, prepareStatements)
  // Transactions of better-sqlite3 are synchronous: the work must not await anything, and if it
  // throws, all its writes are rolled back.
  const inTransaction = (work: () => void) => getDb().transaction(work)()

  return {
    session: (sessionId: string) => sql().session.get(sessionId),
    sessionsOfLine: (lineId: string) => sql().sessionsOfLine.all(lineId),
    /** The numbers of clients who have texted, by the service's hashes of them. */
    phonesByHash: (hashes: string[]): Map<string, string> =>
      new Map(
        sql()
          .phonesByHash.all(JSON.stringify(hashes))
          .map((row) => [row.contact_hash, row.contact_phone]),
      ),
    /** Of a session that exists, only the key is replaced. */
    saveSession: (row: SessionRow) => void sql().saveSession.run(row),
    /** Of a chat in which somebody wrote. */
    keepPhone: (sessionId: string, phone: Buffer) => void sql().keepPhone.run(phone, sessionId),
    // Only the status changes. Messages and key stay, but countUnsent passes over the chat from
    // then on.
    closeSession: (sessionId: string) => void sql().close.run(sessionId),
    // Writes the time as given, without comparing it to the stored one.
    setLastActivity: (sessionId: string, at: number) => void sql().touch.run(at, sessionId),
    /** Of what the client wrote, and nobody has answered. */
    unreadCount: (sessionId: string) => sql().unread.get({ sessionId }) ?? 0,
    /** The practice's newest message, if the client hasn't read it, and nobody here knows that. */
    missedByClient: (sessionId: string) => sql().missed.get(sessionId),
    // At most 20. Settling one message also covers the older ones: with messages read at 100, 200
    // and 300, and the one of 200 handled, only the one of 300 is left.
    unanswered: (sessionId: string) => sql().unanswered.all({ sessionId }),
    // Turns false as soon as a message of either side is stored, or the session's id is among the
    // settled items.
    isUnused: (sessionId: string) => sql().unused.get(sessionId) !== undefined,
    /** When this computer first read the line; 0 if it hasn't. */
    knownSince: (lineId: string) => knownSince(getDb(), lineId),
    // Texts and photos of all chats that aren't closed, strictly newer than the given time.
    countUnsent: (since: number) => sql().countUnsent.get(since) ?? 0,
    /** Somebody here knows that the client never read it, or never used the chat. */
    settleMissed(sessionId: string, at: number, isDone: boolean): boolean {
      // A missed message is settled by its own id, and an unused chat by the session's, as it has
      // no message. Unused requires an empty chat, so the two can't both apply.
      const missed = sql().missed.get(sessionId)?.message_id ?? sql().unused.get(sessionId)
      // Done settles the message or chat itself. Otherwise only an 'opened' mark is kept under the
      // session's id, and a missed message stays unsettled.
      if (missed && isDone) keepSettled(getDb(), missed, at)
      else if (missed) keepSettled(getDb(), sessionId, at, 'opened')
      return missed !== undefined
    },
    /** Up to a message that was shown. */
    markRead(sessionId: string, until: number, at: number): number {
      // The limit is inclusive, and only rows changed by this call come back: with unread messages
      // at 100, 200 and 300, until 200 marks two. The same call again marks none and returns 0.
      const ids = sql().markRead.all(at, sessionId, until)
      for (const id of ids) keepSettled(getDb(), id, at, 'opened')
      return ids.length
    },
    // The ids travel as one JSON array, so a single prepared statement serves lists of any length.
    // Messages already read keep their first read_at, and a repeated receipt therefore gives
    // false.
    markReadByClient: (sessionId: string, messageIds: string[], at: number) =>
      sql().markReadByClient.run(at, sessionId, JSON.stringify(messageIds)).changes > 0,

    message: (sessionId: string, messageId: string) => sql().message.get(sessionId, messageId),
    /** False when the message is there already. */
    insertMessage: (row: MessageRow) => sql().insert.run(row).changes > 0,
    /** Newest first. */
    messagesBefore: (sessionId: string, timestamp: number, messageId: string, limit: number) =>
      sql().page.all(sessionId, timestamp, messageId, limit),
    /** Empty for one that no longer decrypts, until the chat's history has brought it again. */
    setBody: (messageId: string, bodyEnc: Buffer) => void sql().setBody.run(bodyEnc, messageId),
    // Newest first, and without photos, which are queued and sent by their own route.
    unsentTexts: (sessionId: string) => sql().unsentTexts.all(sessionId),
    /** Leaves a message alone once it has been sent: the server's copy or a read receipt may overtake the response. */
    setSendStatus: (messageId: string, status: SecureMessageStatus, timestamp: number | null = null) =>
      sql().setUnsent.run(status, timestamp, messageId).changes > 0,

    // Newest first. Saving or giving up a photo sets its image_state, which takes it out of this
    // list.
    unfetchedImages: (sessionId: string, limit: number) => sql().unfetchedImages.all(sessionId, limit),
    // Undefined if no bytes are stored. Whatever this store saves has rebuilt set to 1.
    image: (messageId: string) => sql().image.get(messageId),
    // Photos queued here are in the same table, so the join is needed to leave them out.
    countReceivedImages: () => sql().countReceivedImages.get() ?? 0,
    setImageMeta: (messageId: string, metaEnc: Buffer) => void sql().setMeta.run(metaEnc, messageId),
    // The id must be new: the insert ignores one that exists, while saveImage would replace that
    // message's bytes.
    queueImage: (row: MessageRow, imageEnc: Buffer) =>
      inTransaction(() => {
        // The bytes are here from the start, so the state is 'ready' whatever the row says, and
        // unfetchedImages doesn't pick up an outgoing photo.
        sql().insert.run({ ...row, image_state: 'ready' })
        sql().saveImage.run(row.message_id, imageEnc, row.timestamp)
      }),
    // Bytes, metadata and state change together. If only the bytes were written, the photo would
    // be fetched again, and its metadata might describe a different image.
    saveRebuiltImage: (messageId: string, imageEnc: Buffer, metaEnc: Buffer, at: number) =>
      inTransaction(() => {
        sql().saveImage.run(messageId, imageEnc, at)
        sql().setMeta.run(metaEnc, messageId)
        sql().setImageState.run('ready', messageId)
      }),
    // The state is no longer null afterwards, so unfetchedImages doesn't offer the photo again.
    // Deleting does nothing if no bytes were ever stored.
    giveUpImage: (messageId: string, state: FinalImageState) =>
      inTransaction(() => {
        sql().deleteImage.run(messageId)
        sql().setImageState.run(state, messageId)
      }),
  }
}
