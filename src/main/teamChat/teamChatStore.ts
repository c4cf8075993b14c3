/*
 * Stores team messages and channels in SQLite. Only a message's payload is encrypted; the columns
 * beside it stay readable, so that threads can be sorted, filtered and counted without a key.
 * Lists and counts are kept to one practice, while has, save and remove go by the message id
 * alone. Channels are replaced as a whole list, messages one at a time.
 */
import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import type { TeamChannel, TeamChatMessage } from '#shared/team/teamChat.ts'

/** The columns that aren't encrypted. */
export interface MessageHead {
  id: string
  practice_id: string
  thread: string
  sender_id: string
  /**
   * 0 or 1, as SQLite has no boolean type; threadCounts adds them up.
   */
  mentions_me: number
  created_at: number
}

export type MessageRow = MessageHead & { payload_enc: Buffer }

/** What a thread holds, counted without opening a message. */
export interface ThreadCounts {
  thread: string
  unread: number
  /**
   * A part of unread, not an addition to it: 5 unread messages, 2 of them mentions, give 5 and 2.
   */
  mentions: number
  last_at: number
}

export const SAVE_CHANNEL = `INSERT OR REPLACE INTO team_channels
  (id, practice_id, name, line_id, visibility, created_by, created_at)
  VALUES (@id, @practiceId, @name, @line_id, @visibility, @created_by, @created_at)`

/**
 * Ends inside the WHERE clause, so callers append AND conditions and bind the practice id first.
 */
const ROWS = 'SELECT * FROM team_chat_messages WHERE practice_id = ?'

export type TeamChatStore = ReturnType<typeof createTeamChatStore>

export function createTeamChatStore(getDb: () => Database) {
  // Saving a known id again changes only its payload and mentions_me. The row is updated in place
  // and keeps its rowid, which newest uses to order messages of the same time.
  const statements = perConnection(getDb, (db) => ({
    has: db.prepare<[string], 1>('SELECT 1 FROM team_chat_messages WHERE id = ?').pluck(),
    save: db.prepare<[MessageRow]>(
      `INSERT INTO team_chat_messages (id, practice_id, thread, sender_id, mentions_me, payload_enc, created_at)
       VALUES (@id, @practice_id, @thread, @sender_id, @mentions_me, @payload_enc, @created_at)
       ON CONFLICT (id) DO UPDATE SET payload_enc = excluded.payload_enc, mentions_me = excluded.mentions_me`,
    ),
    remove: db.prepare<[string]>('DELETE FROM team_chat_messages WHERE id = ?'),
  }))

  /** Newest first. An empty thread or sender stands for all of them. */
  const newest = (practiceId: string, { thread = '', sender = '' }, limit: number): MessageRow[] =>
    getDb()
      .prepare<unknown[], MessageRow>(
        `${ROWS} ${thread && 'AND thread = ?'} ${sender && 'AND sender_id = ?'} ORDER BY created_at DESC, rowid DESC LIMIT ?`,
      )
      .all(practiceId, ...[thread, sender].filter(Boolean), limit)

  // Counts messages from others that are later than the thread's marker, or all of theirs if it
  // has none. The left joins keep threads with nothing new, at 0. With others' messages at 100,
  // 200 and 300 and a marker at 200, unread is 1 and last_at 300; if the member wrote the last
  // one, unread is 0 and last_at still 300.
  const threadCounts = (practiceId: string, me: string, readAt: Record<string, number>): ThreadCounts[] =>
    getDb()
      .prepare<[string, string, string, string], ThreadCounts>(
        // Through the index alone: the messages themselves take ten times as long to read.
        `WITH threads AS (
           SELECT thread, MAX(created_at) last_at FROM team_chat_messages WHERE practice_id = ? GROUP BY thread
         )
         SELECT threads.thread, last_at, COUNT(new.sender_id) unread, COALESCE(SUM(new.mentions_me), 0) mentions
         FROM threads LEFT JOIN json_each(?) read ON read.key = threads.thread
         LEFT JOIN team_chat_messages new ON new.practice_id = ? AND new.thread = threads.thread
           AND new.created_at > COALESCE(read.value, 0) AND new.sender_id <> ?
         GROUP BY threads.thread`,
      )
      .all(practiceId, JSON.stringify(readAt), practiceId, me)

  /** Messages since a time that aren't among the given ones: a line's, or all others. */
  function unlisted(
    { practiceId, thread, from }: { practiceId: string; thread?: string; from: number },
    ids: string[],
  ): Pick<MessageRow, 'id' | 'created_at'>[] {
    // The ids travel as one JSON value, so their number doesn't change the count of SQL
    // parameters. An empty list excludes nothing: every message of that scope from the given time
    // on is returned, the time itself included.
    return getDb()
      .prepare<unknown[], Pick<MessageRow, 'id' | 'created_at'>>(
        `SELECT id, created_at FROM team_chat_messages WHERE practice_id = ? AND created_at >= ?
         AND ${thread ? 'thread = ?' : "thread NOT LIKE 'line:%'"} AND id NOT IN (SELECT value FROM json_each(?))`,
      )
      .all(practiceId, from, ...(thread ? [thread] : []), JSON.stringify(ids))
  }

  const channels = (practiceId: string): TeamChannel[] =>
    getDb()
      .prepare<[string], TeamChannel & { created_at: number }>(
        `SELECT id, name, visibility, line_id, created_by, created_at FROM team_channels
         WHERE practice_id = ? ORDER BY created_at`,
      )
      .all(practiceId)
      .map((row) => ({ ...row, created_at: new Date(row.created_at).toISOString() }))

  /** The service's list replaces the stored one. */
  function saveChannels(practiceId: string, list: TeamChannel[]): void {
    const db = getDb()
    const insert = db.prepare(SAVE_CHANNEL)
    // One transaction, so a failing insert also brings back the deleted rows. An empty list leaves
    // the practice without channels.
    db.transaction(() => {
      db.prepare('DELETE FROM team_channels WHERE practice_id = ?').run(practiceId)
      // A missing or unreadable date is stored as 0, which puts the channel first in the order by
      // created_at.
      for (const channel of list)
        insert.run({ ...channel, practiceId, created_at: Date.parse(channel.created_at ?? '') || 0 })
    })()
  }

  return {
    has: (id: string) => statements().has.get(id) === 1,
    save: (row: MessageRow) => void statements().save.run(row),
    remove: (id: string) => void statements().remove.run(id),
    // Looks in the given practice only, so an id stored for another one gives null.
    get: (practiceId: string, id: string) =>
      getDb().prepare<[string, string], MessageRow>(`${ROWS} AND id = ?`).get(practiceId, id) ?? null,
    newest,
    threadCounts,
    unlisted,
    channels,
    saveChannels,
  }
}

/**
 * The readable half of a MessageRow; payload_enc has to be added before it can be saved.
 */
export const headOf = (message: TeamChatMessage, practice_id: string): MessageHead => ({
  id: message.id,
  practice_id,
  thread: message.thread,
  sender_id: message.sender_id,
  mentions_me: message.mentions_me ? 1 : 0,
  created_at: message.created_at,
})
