/*
 * Keeps clients' conversations and texts in SQLite, handling bodies and files purely as sealed
 * buffers. A text sent from here is inserted as pending together with its conversation, then
 * settled to another status, and after a failure it can be renewed or withdrawn; scheduled texts
 * are cancelled or marked sent by their telnyx id. Each conversation carries an unread counter,
 * which is recounted from its messages when texts are marked read. The SQL fragments at the top
 * are shared by several queries, so a change to one reaches each query built on it.
 */
import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { forgetSettled, isSettled, keepSettled } from '#main/lines/feed/settledStore.ts'
import {
  SAID,
  type ConversationPreview,
  type ConversationRecord,
  type MessageStatus,
} from '#shared/messages/messages.ts'

import type { StoredStatus } from './textRules.ts'

/** A text as it is stored, with its words sealed. */
export interface MessageRow extends StoredStatus {
  id: string
  conversation_id: string
  /**
   * Sealed bytes that nothing here opens, so no query can search or sort by the words.
   */
  body_enc: Buffer
  sender_id: string | null
  sender_verified: number
  attachments_enc: Buffer | null
  /**
   * A stored number, unlike has_files in ThreadRow, which is worked out from whether the sealed
   * column is null.
   */
  attachments_count: number
  telnyx_message_id: string | null
  opt_out: string | null
}

/** A text from this computer, on its way or to be sent again. */
export interface OutgoingRow extends Pick<
  MessageRow,
  'id' | 'body_enc' | 'attachments_enc' | 'send_at' | 'created_at'
> {
  /**
   * This and the phone come from the joined conversation, not from the message row.
   */
  line_id: string
  contact_phone: string
}

/**
 * The property names double as the named parameters of both inserts in addPending, so renaming one
 * means changing the SQL as well.
 */
export interface NewText extends Pick<OutgoingRow, 'id' | 'line_id' | 'contact_phone' | 'created_at' | 'send_at'> {
  conversation_id: string
  contact_phone_norm: string
  body_enc: Buffer
  attachments_enc: Buffer | null
}

/**
 * One row per conversation: its own columns, some of its newest text, and two times found by
 * subqueries.
 */
type ListedRow = ConversationRecord &
  Omit<ConversationPreview, 'body'> & {
    /**
     * Null when the conversation has no text besides cancelled ones, because the newest text is
     * left joined.
     */
    body_enc: Buffer | null
    /**
     * Time of the oldest unread incoming text, or null when there is none.
     */
    unread_since: number | null
    /**
     * Time of the latest text whose status is in SAID, or null when there is none.
     */
    said_at: number | null
  }

/** A text without its files, which can run to megabytes. */
export type ThreadRow = Omit<MessageRow, 'attachments_enc' | 'telnyx_message_id'> & { has_files: 0 | 1 }

/**
 * typeof tells whether the column holds anything without handing the blob to JavaScript, and the
 * comparison gives the 0 or 1 that ThreadRow declares. The fragment stops after the table name, so
 * callers can append INDEXED BY as well as WHERE.
 */
const WITHOUT_FILES = `SELECT id, conversation_id, direction, body_enc, sender_id, sender_verified, status, created_at,
    send_at, automatic, opt_out, attachments_count, typeof(attachments_enc) <> 'null' AS has_files FROM messages`
/**
 * Quoted and joined with commas for use inside IN (...). The values are spliced in unescaped, so a
 * status containing an apostrophe would break the statement.
 */
const SAID_IN_SQL = SAID.map((status) => `'${status}'`).join()
/**
 * Works only inside a query that calls its conversations c. Cancelled texts are skipped, so a list
 * falls back to the text before; rowid decides between two texts of the same millisecond.
 */
const NEWEST_TEXT = `SELECT rowid FROM messages WHERE conversation_id = c.id AND status <> 'cancelled'
  ORDER BY created_at DESC, rowid DESC LIMIT 1`
/**
 * Also tied to an outer c. With a counter of 0 no row matches, so the min() around it gives null
 * whatever statuses the texts have.
 */
const UNREAD = `c.unread_count > 0 AND conversation_id = c.id AND direction = 'inbound' AND status = 'new'`
/**
 * Leaves automatic texts out, so no query built on it offers one for sending again. It ends in an
 * open WHERE clause: callers add AND conditions and must prefix columns, since both tables have an
 * id. UNSETTLED begins with the bare column name so that "m." can be put directly before it.
 */
const OUTGOING = `SELECT m.id, m.body_enc, m.attachments_enc, m.send_at, m.created_at, c.line_id, c.contact_phone
  FROM messages m JOIN conversations c ON c.id = m.conversation_id
  WHERE m.direction = 'outbound' AND m.automatic IS NULL`
/** A status that another computer or the feed has settled meanwhile is kept. */
const UNSETTLED = `status IN ('pending', 'failed')`

/** Partial indexes for the few texts, among hundreds of thousands, that are queried constantly. */
const INDEXES = `
  CREATE INDEX IF NOT EXISTS idx_messages_failed ON messages (created_at) WHERE status = 'failed';
  CREATE INDEX IF NOT EXISTS idx_messages_pending ON messages (created_at) WHERE status = 'pending';
  CREATE INDEX IF NOT EXISTS idx_messages_scheduled ON messages (telnyx_message_id) WHERE telnyx_message_id IS NOT NULL`

/** Clients’ texts as the screens ask for them, and what becomes of those that are sent from here. */
export function createThreadsStore(getDb: () => Database) {
  // Connection for the queries that look for pending or failed texts, or find one by its telnyx
  // id. Running the script again changes nothing, as each statement says IF NOT EXISTS.
  const indexed = perConnection(getDb, (db) => db.exec(INDEXES))

  // The condition is pasted into the SQL and must hold exactly one placeholder, so pass fixed text
  // there and the id as value. The left join keeps conversations whose line has no row: they are
  // found by line or by their own id, but not by practice, since l.practice_id is then null.
  const conversationsWhere = (condition: string, value: string): ConversationRecord[] =>
    getDb()
      .prepare<[string], ConversationRecord>(
        `SELECT c.* FROM conversations c LEFT JOIN lines l ON l.id = c.line_id
         WHERE ${condition} ORDER BY c.last_message_at DESC`,
      )
      .all(value)

  /** Those of the given conversations that are the practice's, with the texts that a list shows of them. */
  const listed = (practiceId: string, ids: string[]): ListedRow[] =>
    getDb()
      .prepare<[string, string], ListedRow>(
        `SELECT c.*, m.body_enc, m.direction, m.status, m.automatic,
           (SELECT min(created_at) FROM messages WHERE ${UNREAD}) AS unread_since,
           (SELECT created_at FROM messages WHERE conversation_id = c.id AND status IN (${SAID_IN_SQL})
             ORDER BY created_at DESC LIMIT 1) AS said_at
         FROM json_each(?) asked CROSS JOIN conversations c ON c.id = asked.value CROSS JOIN lines l ON l.id = c.line_id
         LEFT JOIN messages m ON m.rowid = (${NEWEST_TEXT})
         WHERE l.practice_id = ?`,
      )
      .all(JSON.stringify(ids), practiceId)

  /** The newest last. */
  const unreadTexts = (conversationId: string, limit: number) =>
    getDb()
      .prepare<[string, number], { body_enc: Buffer; at: number }>(
        `SELECT body_enc, created_at AS at FROM messages
         WHERE conversation_id = ? AND direction = 'inbound' AND status = 'new'
         ORDER BY created_at DESC, rowid DESC LIMIT ?`,
      )
      .all(conversationId, limit)
      .toReversed()

  /** Oldest first, counted from the oldest. */
  const list = (conversationId: string, limit: number, offset: number): MessageRow[] =>
    getDb()
      .prepare<[string, number, number], MessageRow>(
        'SELECT * FROM messages WHERE conversation_id = ? ORDER BY created_at, rowid LIMIT ? OFFSET ?',
      )
      .all(conversationId, limit, offset)

  /** Oldest first, counted from the newest, without the cancelled ones. */
  const newest = (conversationId: string, limit: number, offset: number): ThreadRow[] =>
    getDb()
      .prepare<[string, number, number], ThreadRow>(
        `${WITHOUT_FILES} WHERE conversation_id = ? AND status <> 'cancelled'
         ORDER BY created_at DESC, rowid DESC LIMIT ? OFFSET ?`,
      )
      .all(conversationId, limit, offset)
      .toReversed()

  /** Returns the conversation's line. */
  const countUnread = (conversationId: string): string | null =>
    getDb()
      .prepare<[string], string>(
        `UPDATE conversations SET unread_count = (SELECT COUNT(*) FROM messages
           WHERE conversation_id = conversations.id AND direction = 'inbound' AND status = 'new')
         WHERE id = ? RETURNING line_id`,
      )
      .pluck()
      .get(conversationId) ?? null

  /** Marks the texts up to a time, also those of a blocked number. Returns the ids of all that nobody had read, and their line. */
  function markRead(conversationId: string, until: number, now: number, isDone: boolean) {
    // Statuses, notes and counter change in one transaction, so a failure halfway can't leave
    // texts read under an old count.
    const db = getDb()
    return db.transaction(() => {
      // RETURNING yields just the ids changed by this call: a text read earlier, with no blocked
      // note, matches neither condition and isn't reported again. The time is inclusive.
      const ids = db
        .prepare<[string, number], string>(
          `UPDATE messages SET status = 'read' WHERE conversation_id = ? AND direction = 'inbound'
             AND (status = 'new' OR ${isSettled('blocked', 'messages.id')}) AND created_at <= ? RETURNING id`,
        )
        .pluck()
        .all(conversationId, until)
      // Each text is noted as dealt with or merely opened, and loses its blocked note, which may
      // be what made it match above.
      for (const id of ids) {
        keepSettled(db, id, now, isDone ? 'item' : 'opened')
        forgetSettled(db, id, 'blocked')
      }
      // Must follow the update, as it counts what is still new: of five new texts with three up to
      // the given time, 2 remain. It also runs when no id was returned, and lineId is null for an
      // unknown conversation.
      return { ids, lineId: countUnread(conversationId) }
    })()
  }

  // Adds up the stored counters instead of counting messages, so it is right only while those are.
  // SUM over no rows is null, which COALESCE turns into 0.
  const unread = (condition: string, value: string): number =>
    getDb()
      .prepare<[string], number>(
        `SELECT COALESCE(SUM(c.unread_count), 0) FROM conversations c LEFT JOIN lines l ON l.id = c.line_id WHERE ${condition}`,
      )
      .pluck()
      .get(value) ?? 0

  // Both rows are written or neither, so no text can be left without its conversation.
  function addPending(text: NewText): void {
    const db = getDb()
    db.transaction(() => {
      // Line and normalised number identify a conversation. If the pair exists, the row keeps its
      // id and phone, and its time can only rise: 500 stays 500 when a text of 400 is added, and
      // null counts as 0.
      db.prepare<[NewText]>(
        `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, last_message_at)
         VALUES (@conversation_id, @line_id, @contact_phone, @contact_phone_norm, @created_at)
         ON CONFLICT (line_id, contact_phone_norm) DO UPDATE SET
           last_message_at = MAX(COALESCE(last_message_at, 0), excluded.last_message_at)`,
      ).run(text)
      // Uses the conversation_id it was given, not that of a row met in the conflict above. The
      // caller must therefore pass the existing conversation's id when there is one.
      db.prepare<[NewText]>(
        `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, attachments_enc, send_at)
         VALUES (@id, @conversation_id, 'outbound', @body_enc, 'pending', @created_at, @attachments_enc, @send_at)`,
      ).run(text)
    })()
  }

  /** The same text is on its way once more. */
  function renew(id: string, now: number): void {
    // The text keeps its id but takes the new time, which moves it to the end of its conversation.
    const db = getDb()
    db.transaction(() => {
      // Undefined when the text is gone or no longer pending or failed; such a text is left as it
      // is.
      const conversation = db
        .prepare<[number, string], string>(
          `UPDATE messages SET status = 'pending', created_at = ? WHERE id = ? AND ${UNSETTLED} RETURNING conversation_id`,
        )
        .pluck()
        .get(now, id)
      // No id equals null in SQL, so this touches nothing when the update above found no text.
      db.prepare('UPDATE conversations SET last_message_at = MAX(COALESCE(last_message_at, 0), ?) WHERE id = ?').run(
        now,
        conversation ?? null,
      )
    })()
  }

  /** Texts from here to one client of which nobody knows yet whether they went out. */
  const unsettledTo = (conversationId: string, since: number): OutgoingRow[] =>
    getDb()
      .prepare<[string, number], OutgoingRow>(
        `${OUTGOING} AND m.${UNSETTLED} AND m.conversation_id = ? AND m.created_at > ? ORDER BY m.created_at`,
      )
      .all(conversationId, since)

  // Oldest first, so the limit leaves out the newest. The status is written as a literal that
  // matches the partial index's own WHERE clause.
  const failed = (since: number, limit: number): OutgoingRow[] =>
    indexed()
      .prepare<[number, number], OutgoingRow>(
        `${OUTGOING} AND m.status = 'failed' AND m.created_at > ? ORDER BY m.created_at LIMIT ?`,
      )
      .all(since, limit)

  // Has no limit, and the rows include the sealed files, so a long queue is loaded whole.
  const pending = (): OutgoingRow[] =>
    indexed().prepare<[], OutgoingRow>(`${OUTGOING} AND m.status = 'pending' ORDER BY m.created_at`).all()

  // Undefined also for an automatic text or one in another status, not just for an unknown id.
  const failedOne = (id: string): OutgoingRow | undefined =>
    getDb().prepare<[string], OutgoingRow>(`${OUTGOING} AND m.status = 'failed' AND m.id = ?`).get(id)

  /** Returns the text's status; null when it no longer exists. */
  function settle(id: string, status: MessageStatus, telnyxMessageId: string | null = null): MessageStatus | null {
    // The status is read back because the update may not apply: settling a text as failed when it
    // is already delivered changes nothing and returns delivered.
    const db = getDb()
    // COALESCE keeps a telnyx id that was stored before when the caller brings none.
    db.prepare(
      `UPDATE messages SET status = ?, telnyx_message_id = COALESCE(?, telnyx_message_id) WHERE id = ? AND ${UNSETTLED}`,
    ).run(status, telnyxMessageId, id)
    return db.prepare<[string], MessageStatus>('SELECT status FROM messages WHERE id = ?').pluck().get(id) ?? null
  }

  /** A failed text that is no longer to be sent. */
  const withdraw = (id: string): boolean =>
    getDb().prepare(`UPDATE messages SET status = 'cancelled' WHERE id = ? AND status = 'failed'`).run(id).changes > 0

  return {
    conversationsOfLine: (lineId: string) => conversationsWhere('c.line_id = ?', lineId),
    conversationsOfPractice: (practiceId: string) => conversationsWhere('l.practice_id = ?', practiceId),
    conversation: (id: string): ConversationRecord | null => conversationsWhere('c.id = ?', id)[0] ?? null,
    listed,
    unreadTexts,
    // Fetches the blob for one text at a time, since newest reports only whether there is one.
    sealedFiles: (id: string): Buffer | undefined =>
      getDb()
        .prepare<[string], Buffer>('SELECT attachments_enc FROM messages WHERE id = ? AND attachments_count > 0')
        .pluck()
        .get(id),
    list,
    newest,
    // Includes cancelled texts, so the number fits the offsets of list and not those of newest.
    count: (conversationId: string): number =>
      getDb()
        .prepare<[string], number>('SELECT COUNT(*) FROM messages WHERE conversation_id = ?')
        .pluck()
        .get(conversationId) ?? 0,
    lineOf: (messageId: string): string | undefined =>
      getDb()
        .prepare<[string], string>(
          'SELECT c.line_id FROM messages m JOIN conversations c ON c.id = m.conversation_id WHERE m.id = ?',
        )
        .pluck()
        .get(messageId),
    markRead,
    unreadOfLine: (lineId: string) => unread('c.line_id = ?', lineId),
    unreadOfPractice: (practiceId: string) => unread('l.practice_id = ?', practiceId),
    addPending,
    renew,
    unsettledTo,
    pending,
    failed,
    failedOne,
    /** Whether the client or the practice has written in its conversation since. */
    isOvertaken: (id: string): boolean =>
      getDb()
        .prepare(
          `SELECT 1 FROM messages text JOIN messages later ON later.conversation_id = text.conversation_id
           WHERE text.id = ? AND later.created_at > text.created_at AND later.automatic IS NULL
             AND later.status IN ('new', 'read', 'sent', 'delivered')`,
        )
        .get(id) !== undefined,
    /** False when this was noted before. */
    noteUnsent: (id: string, at: number): boolean => keepSettled(getDb(), id, at, 'unsent'),
    settle,
    withdraw,
    // Finds the text in whatever status it has; the caller must look at status before treating it
    // as scheduled.
    scheduled: (id: string) =>
      getDb()
        .prepare<
          [string],
          { status: MessageStatus; send_at: number | null; telnyx_message_id: string | null; line_id: string }
        >(
          `SELECT m.status, m.send_at, m.telnyx_message_id, c.line_id
           FROM messages m JOIN conversations c ON c.id = m.conversation_id WHERE m.id = ?`,
        )
        .get(id),
    /** What people wrote since then to go out later. */
    scheduledSince: (practiceId: string, since: number): ThreadRow[] =>
      getDb()
        .prepare<[number, string], ThreadRow>(
          `${WITHOUT_FILES} INDEXED BY idx_messages_personal
           WHERE direction = 'outbound' AND automatic IS NULL AND created_at > ? AND status = 'scheduled'
             AND conversation_id IN (SELECT c.id FROM conversations c JOIN lines l ON l.id = c.line_id WHERE l.practice_id = ?)
           ORDER BY send_at`,
        )
        .all(since, practiceId),
    // Counts automatic texts too, unlike scheduledSince.
    countScheduled: (lineId: string): number =>
      getDb()
        .prepare<[string], { count: number }>(
          `SELECT COUNT(*) AS count FROM messages m JOIN conversations c ON c.id = m.conversation_id
           WHERE c.line_id = ? AND m.status = 'scheduled'`,
        )
        .get(lineId)?.count ?? 0,
    /** By the id under which the service sends it; its copy may not have arrived yet. */
    cancel: (telnyxMessageId: string): void => {
      // Changes nothing when no row has this id yet, or when leave has already marked the text as
      // sent.
      indexed()
        .prepare(`UPDATE messages SET status = 'cancelled' WHERE telnyx_message_id = ? AND status = 'scheduled'`)
        .run(telnyxMessageId)
    },
    /** A scheduled text has gone out, at the time it was scheduled for. */
    leave: (telnyxMessageId: string): Pick<OutgoingRow, 'contact_phone' | 'created_at'> | undefined =>
      indexed()
        .prepare<[string], Pick<OutgoingRow, 'contact_phone' | 'created_at'>>(
          `UPDATE messages SET status = 'sent', created_at = COALESCE(send_at, created_at)
           WHERE telnyx_message_id = ? AND status = 'scheduled'
           RETURNING created_at, (SELECT contact_phone FROM conversations WHERE id = conversation_id) AS contact_phone`,
        )
        .get(telnyxMessageId),
  }
}

export type ThreadsStore = ReturnType<typeof createThreadsStore>
