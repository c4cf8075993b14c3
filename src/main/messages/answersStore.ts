import type { Database } from 'better-sqlite3'

import { isWritten, WRITTEN_TEXT, type WrittenText } from '#main/calls/waiting/repliesStore.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import {
  forgetSettled,
  isSettled,
  keepSettled,
  settledAmong,
  settledIds,
  settledSince,
} from '#main/lines/feed/settledStore.ts'

/** A client's text. */
export interface ClientText {
  id: string
  row: number
  conversation_id: string
  line_id: string
  phone: string
  at: number
  /** What the service says of a reply that opted out of texts, as JSON. */
  opt_out: string | null
  /** Somebody was done with it, perhaps before a sign-out. */
  is_done: 0 | 1
}

/** One of the practice's own, with its sealed words. */
type WrittenWords = WrittenText & { body_enc: Buffer }

const CLIENT_TEXT = `SELECT m.id, m.rowid AS row, m.conversation_id, c.line_id, c.contact_phone AS phone, m.created_at AS at,
    m.opt_out, ${isSettled('handled', 'm.id')} AS is_done`
const UNREAD = `c.unread_count > 0 AND m.direction = 'inbound' AND m.status = 'new'`
const WRITTEN_WORDS = `${WRITTEN_TEXT}, answer.body_enc`

const prepareStatements = (db: Database) => ({
  unread: db.prepare<[], ClientText>(
    `${CLIENT_TEXT} FROM conversations c CROSS JOIN messages m ON m.conversation_id = c.id WHERE ${UNREAD}`,
  ),
  // The marks lead to the texts: these are few among hundreds of thousands.
  read: db.prepare<[{ since: number }], ClientText & { body_enc: Buffer; opened_at: number }>(
    `${CLIENT_TEXT}, m.body_enc, mark.settled_at AS opened_at FROM (${settledSince('opened')}) AS mark CROSS JOIN messages m ON m.id = mark.item
       JOIN conversations c ON c.id = m.conversation_id
     WHERE m.direction = 'inbound' AND m.status = 'read'
       AND NOT ${isSettled('item', 'm.id')} AND NOT ${isSettled('handled', 'm.id')} ORDER BY m.created_at`,
  ),
  known: db.prepare<[string], ClientText & { status: string }>(
    `${CLIENT_TEXT}, m.status FROM messages m JOIN conversations c ON c.id = m.conversation_id WHERE m.id = ?`,
  ),
  readBefore: db
    .prepare<[string, number, number], string>(
      `SELECT m.id FROM conversations c CROSS JOIN messages m ON m.conversation_id = c.id
     WHERE c.line_id = ? AND ${UNREAD} AND (m.created_at < ? OR EXISTS (
       SELECT 1 FROM messages seen WHERE seen.conversation_id = c.id AND seen.created_at >= m.created_at
         AND seen.direction = 'inbound'
         AND (${isSettled('item', 'seen.id')} OR m.created_at < ? AND ${isSettled('opened', 'seen.id')})))`,
    )
    .pluck(),
  writtenTo: db.prepare<[string, number], WrittenWords>(
    `${WRITTEN_WORDS} FROM conversations c CROSS JOIN messages answer ON answer.conversation_id = c.id
     WHERE c.id = ? AND answer.created_at > ? AND ${isWritten('answer')} ORDER BY answer.created_at DESC`,
  ),
  writtenBefore: db.prepare<[string, number], WrittenWords>(
    `${WRITTEN_WORDS} FROM conversations c CROSS JOIN messages answer ON answer.conversation_id = c.id
     WHERE c.id = ? AND answer.created_at < ? AND ${isWritten('answer')} ORDER BY answer.created_at DESC LIMIT 1`,
  ),
  written: db.prepare<[string], WrittenText>(
    `${WRITTEN_TEXT} FROM messages answer JOIN conversations c ON c.id = answer.conversation_id WHERE answer.id = ?`,
  ),
  refused: db.prepare<
    [{ since: number; unsentBefore: number; releasedLines: string }],
    WrittenWords & { phone: string }
  >(
    `${WRITTEN_WORDS}, c.contact_phone AS phone
     FROM messages answer INDEXED BY idx_messages_unsent JOIN conversations c ON c.id = answer.conversation_id
     WHERE answer.status IN ('rejected', 'failed', 'scheduled') AND answer.created_at > @since
       AND answer.direction = 'outbound' AND answer.automatic IS NULL
       AND (answer.status = 'rejected' OR answer.status = 'failed' AND answer.created_at < @unsentBefore
         OR answer.status = 'scheduled' AND c.line_id IN (SELECT value FROM json_each(@releasedLines)))
       AND NOT ${isSettled('handled', 'answer.id')}
     ORDER BY at`,
  ),
  triedAfter: db
    .prepare<[string, number], Buffer>(
      `SELECT body_enc FROM messages WHERE conversation_id = ? AND created_at > ?
         AND direction = 'outbound' AND automatic IS NULL AND status <> 'cancelled'`,
    )
    .pluck(),
  conversationsWith: db
    .prepare<[string], string>(
      'SELECT c.id FROM lines l CROSS JOIN conversations c ON c.line_id = l.id AND c.contact_phone_norm = ?',
    )
    .pluck(),
  setStatus: db.prepare<['new' | 'read', string]>(
    `UPDATE messages SET status = ? WHERE id IN (SELECT value FROM json_each(?))`,
  ),
  countUnread: db
    .prepare<[string], string>(
      `UPDATE conversations SET unread_count = (
       SELECT COUNT(*) FROM messages WHERE conversation_id = conversations.id AND direction = 'inbound' AND status = 'new')
     WHERE id IN (SELECT conversation_id FROM messages WHERE id IN (SELECT value FROM json_each(?)))
     RETURNING line_id`,
    )
    .pluck(),
})

/** What clients wrote, and what people at the practice wrote to them. Whether one answers the other is decided in `answersCore`. */
export function createAnswersStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)

  /** Returns the lines of these texts. */
  const setStatus = (status: 'new' | 'read', ids: string[]): string[] =>
    getDb().transaction(() => {
      const given = JSON.stringify(ids)
      statements().setStatus.run(status, given)
      return [...new Set(statements().countUnread.all(given))]
    })()

  return {
    unread: () => statements().unread.all(),
    /** What somebody has opened on this computer since then and wasn't done with. Oldest first. */
    readSince: (since: number) => statements().read.all({ since }),
    unreadText: (id: string): ClientText | null => {
      const text = statements().known.get(id)
      return text?.status === 'new' ? text : null
    },
    noteBlocked: (id: string, at: number): void => void keepSettled(getDb(), id, at, 'blocked'),
    /** Texts that wait for nobody only because their numbers are blocked. */
    ofBlocked: (): ClientText[] => settledIds(getDb(), 'blocked').flatMap((id) => statements().known.get(id) ?? []),
    /** They wait again, but for those that somebody has opened. Returns their lines. */
    unblock(ids: string[]): string[] {
      const db = getDb()
      for (const id of ids) forgetSettled(db, id, 'blocked')
      const seen = new Set([...settledAmong(db, ids, 'opened'), ...settledAmong(db, ids)])
      return setStatus(
        'new',
        ids.filter((id) => !seen.has(id)),
      )
    },
    /**
     * Unread texts of a line that are older than a time, or than one that was done before a sign-out. From before `openedBefore`,
     * it is enough that somebody opened a later one; a newer text may have arrived only after that.
     */
    readBefore: (lineId: string, time: number, openedBefore: number) =>
      statements().readBefore.all(lineId, time, openedBefore),
    markRead: (ids: string[]) => setStatus('read', ids),
    /** Newest first. */
    writtenTo: (conversationId: string, since: number) => statements().writtenTo.all(conversationId, since),
    /** The practice's last text before that. */
    writtenBefore: ({ conversation_id, at }: ClientText) => statements().writtenBefore.get(conversation_id, at) ?? null,
    written: (id: string) => statements().written.get(id) ?? null,
    /**
     * Texts that the service or a carrier refused, that have waited for a connection since before `unsentBefore`, or that were
     * to go out from a line that the practice has given up. Oldest first, without those that somebody dealt with here.
     */
    refused: (since: number, unsentBefore: number, releasedLines: string[]) =>
      statements().refused.all({ since, unsentBefore, releasedLines: JSON.stringify(releasedLines) }),
    /** The words of the practice's later texts in a conversation, whether or not they arrived. */
    triedAfter: (conversationId: string, at: number) => statements().triedAfter.all(conversationId, at),
    markHandled: (ids: string[], at: number): void => {
      for (const id of ids) keepSettled(getDb(), id, at, 'handled')
    },
    conversationsWith: (phone: string) => statements().conversationsWith.all(phone),
  }
}

export type AnswersStore = ReturnType<typeof createAnswersStore>
