import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { forgetSettled, isSettled, keepSettled, settledAt, settledIds } from '#main/lines/feed/settledStore.ts'
import { wentOutLater } from '#main/lines/textIds.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** The sender of a text that the service sent by itself. A text that was written on this computer has none. */
export const SERVICE = ''

const IS_WRITTEN = (text: string) =>
  `${text}.direction = 'outbound' AND ${text}.automatic IS NULL AND ${text}.sender_id IS NOT '${SERVICE}'
     AND ${text}.status IN ('sent', 'delivered', 'read')`

/**
 * Whether a row of `messages` went out, and a person had written it after reading what the client wrote. Others were written
 * offline, or outside the conversation.
 */
export const isReply = (text: string): string =>
  `${IS_WRITTEN(text)} AND ${text}.send_at IS NULL AND NOT ${wentOutLater(text)}`

/** Texts from one person to several clients within this time may be a group text. */
export const GROUP_TEXT_MS = 10_000
/** Nobody reads a text and writes an answer to it faster: the two crossed. */
const READING_MS = 10_000

/** A client's text. */
export interface ClientText {
  id: string
  row: number
  conversation_id: string
  line_id: string
  phone: string
  at: number
}

/** One of the practice's own. */
export interface WrittenText {
  id: string
  conversation_id: string
  line_id: string
  sender_id: string | null
  at: number
  body_enc: Buffer
}

const CLIENT_TEXT = `SELECT m.id, m.rowid AS row, m.conversation_id, c.line_id, c.contact_phone AS phone, m.created_at AS at
  FROM conversations c CROSS JOIN messages m ON m.conversation_id = c.id`
const WRITTEN_TEXT = `SELECT answer.id, answer.conversation_id, c.line_id, answer.sender_id, answer.created_at AS at,
    answer.body_enc
  FROM messages answer JOIN conversations c ON c.id = answer.conversation_id`
const UNREAD = `c.unread_count > 0 AND m.direction = 'inbound' AND m.status = 'new'`

const prepareStatements = (db: Database) => ({
  // Whoever marked a text as unread knew what had come before.
  unread: db.prepare<[], ClientText>(
    `SELECT id, row, conversation_id, line_id, phone, max(at, ifnull(${settledAt('keptUnread', 'text.id')}, 0)) AS at
     FROM (${CLIENT_TEXT} WHERE ${UNREAD}) AS text`,
  ),
  // Only the newest text can wait again. An older one was opened before the call for good.
  opened: db.prepare<[{ since: number; openedSince: number }], ClientText & { openedAt: number; isDone: number }>(
    `SELECT * FROM (SELECT text.*, ${isSettled('item', 'text.id')} AS isDone,
       ifnull(${settledAt('opened', 'text.id')}, ${settledAt('item', 'text.id')}) AS openedAt FROM (${CLIENT_TEXT}
       WHERE c.unread_count = 0 AND c.last_message_at > @since AND m.created_at > @since AND m.rowid = (
         SELECT rowid FROM messages WHERE conversation_id = c.id AND direction = 'inbound'
         ORDER BY created_at DESC, rowid DESC LIMIT 1)) AS text
       WHERE NOT ${isSettled('handled', 'text.id')}) WHERE openedAt > @openedSince`,
  ),
  upTo: db.prepare<
    [Omit<ClientText, 'id' | 'row'> & { since: number }],
    ClientText & { body_enc: Buffer; isHandled: number; isDone: number; openedAt: number | null }
  >(
    `SELECT m.id, m.rowid AS row, m.conversation_id, @line_id AS line_id, @phone AS phone, m.created_at AS at, m.body_enc,
       ${isSettled('handled', 'm.id')} AS isHandled, ${isSettled('item', 'm.id')} AS isDone,
       ${settledAt('opened', 'm.id')} AS openedAt
     FROM messages m WHERE m.conversation_id = @conversation_id AND m.direction = 'inbound'
       AND m.created_at BETWEEN min(@since, @at - ${DAY_MS}) AND @at ORDER BY m.created_at DESC`,
  ),
  text: db.prepare<[string], ClientText>(`${CLIENT_TEXT} WHERE m.id = ? AND m.status = 'new'`),
  known: db.prepare<[string], ClientText>(
    `SELECT m.id, m.rowid AS row, m.conversation_id, c.line_id, c.contact_phone AS phone, m.created_at AS at
     FROM messages m JOIN conversations c ON c.id = m.conversation_id WHERE m.id = ?`,
  ),
  readBefore: db
    .prepare<[string, number, number], string>(
      `SELECT m.id FROM conversations c CROSS JOIN messages m ON m.conversation_id = c.id
     WHERE c.line_id = ? AND ${UNREAD} AND NOT ${isSettled('keptUnread', 'm.id')} AND (m.created_at < ? OR EXISTS (
       SELECT 1 FROM messages seen WHERE seen.conversation_id = c.id AND seen.created_at >= m.created_at
         AND seen.direction = 'inbound'
         AND (${isSettled('item', 'seen.id')}
           OR m.created_at < min(?, seen.created_at) AND ${isSettled('opened', 'seen.id')})))`,
    )
    .pluck(),
  // What was written here before the text arrived, as while this computer was offline, doesn't answer it. The feed gives
  // the sender of the others.
  repliesTo: db.prepare<[ClientText & { since: number }], WrittenText>(
    `${WRITTEN_TEXT} WHERE answer.conversation_id = @conversation_id AND answer.created_at > @since
       AND (answer.rowid > @row OR answer.sender_id IS NOT NULL) AND (${isReply('answer')}
         OR ${IS_WRITTEN('answer')} AND answer.send_at IS NOT NULL AND ${wentOutLater('answer', '@since')})
     ORDER BY answer.created_at`,
  ),
  writtenTo: db.prepare<[string, number], WrittenText>(
    `${WRITTEN_TEXT} WHERE c.id = ? AND answer.created_at > ? AND ${IS_WRITTEN('answer')} ORDER BY answer.created_at DESC`,
  ),
  answersTo: db.prepare<[string, number], WrittenText>(
    `${WRITTEN_TEXT} WHERE c.id = ? AND answer.created_at > ? AND ${IS_WRITTEN('answer')}
       AND (answer.send_at IS NOT NULL) = ${wentOutLater('answer')}`,
  ),
  writtenBack: db
    .prepare<[WrittenText], number>(
      `SELECT EXISTS (SELECT 1 FROM messages
         WHERE conversation_id = @conversation_id AND created_at > @at AND direction = 'inbound')`,
    )
    .pluck(),
  written: db.prepare<[string], WrittenText>(`${WRITTEN_TEXT} WHERE answer.id = ?`),
  refused: db.prepare<
    [{ since: number; unsentBefore: number; releasedLines: string }],
    WrittenText & { phone: string }
  >(
    `SELECT answer.id, answer.conversation_id, c.line_id, answer.sender_id, answer.created_at AS at, answer.body_enc,
       c.contact_phone AS phone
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
  besides: db.prepare<[WrittenText], WrittenText>(
    `SELECT answer.id, answer.conversation_id, c.line_id, answer.sender_id, answer.created_at AS at, answer.body_enc
     FROM messages answer INDEXED BY idx_messages_personal JOIN conversations c ON c.id = answer.conversation_id
     WHERE answer.direction = 'outbound' AND answer.automatic IS NULL
       AND answer.created_at BETWEEN @at - ${GROUP_TEXT_MS} AND @at + ${GROUP_TEXT_MS}
       AND answer.sender_id IS @sender_id AND c.id <> @conversation_id AND c.line_id = @line_id LIMIT 5`,
  ),
  conversationsWith: db
    .prepare<[{ phone: string; lineId: string | null }], string>(
      `SELECT c.id FROM lines l CROSS JOIN conversations c ON c.line_id = l.id AND c.contact_phone_norm = @phone
       WHERE l.id = ifnull(@lineId, l.id) OR EXISTS (SELECT 1 FROM lines WHERE id = @lineId AND sms_enabled = 0)`,
    )
    .pluck(),
  markRead: db.prepare<[string]>(`UPDATE messages SET status = 'read' WHERE id IN (SELECT value FROM json_each(?))`),
  countUnread: db
    .prepare<[string], string>(
      `UPDATE conversations SET unread_count = (
       SELECT COUNT(*) FROM messages WHERE conversation_id = conversations.id AND direction = 'inbound' AND status = 'new')
     WHERE unread_count > 0 AND id IN (SELECT conversation_id FROM messages WHERE id IN (SELECT value FROM json_each(?)))
     RETURNING line_id`,
    )
    .pluck(),
})

/** Which texts may answer which. Whether one does is decided in `answersCore`. */
export function createAnswersStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)
  return {
    unread: () => statements().unread.all(),
    /**
     * Each client's newest text since then, if somebody opened it on this computer after `openedSince`, or was done with it there,
     * and it doesn't wait any more. Without those that were done under "Still open".
     */
    opened: (since: number, openedSince: number) => statements().opened.all({ since, openedSince }),
    /** This text, and what the same client wrote since that time, or in the day before it. Newest first. */
    upTo: (text: Omit<ClientText, 'id' | 'row'>, since: number) => statements().upTo.all({ ...text, since }),
    unreadText: (id: string) => statements().text.get(id) ?? null,
    /** Texts that wait for nobody only because their numbers are blocked, the newest first. */
    ofBlocked: (): ClientText[] =>
      settledIds(getDb(), 'blocked')
        .flatMap((id) => statements().known.get(id) ?? [])
        .toSorted((one, other) => other.at - one.at),
    noteBlocked: (id: string, at: number): void => void keepSettled(getDb(), id, at, 'blocked'),
    forgetBlocked: (id: string): void => forgetSettled(getDb(), id, 'blocked'),
    /**
     * Unread texts of a line that are older than a time, or than one that was done before a sign-out. For those from before
     * `openedSince`, it is enough that somebody opened a later one: whatever ended their wait may not be known here.
     */
    readBefore: (lineId: string, time: number, openedSince: number) =>
      statements().readBefore.all(lineId, time, openedSince),
    repliesTo: (text: ClientText) => statements().repliesTo.all({ ...text, since: text.at + READING_MS }),
    writtenTo: (conversationId: string, since: number) => statements().writtenTo.all(conversationId, since),
    /** Of those, what was written in the conversation while online, at once or for later. In no order. */
    answersTo: (conversationId: string, since: number) => statements().answersTo.all(conversationId, since),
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
    /** Whether the client has written since. */
    isWrittenBack: (text: WrittenText): boolean => statements().writtenBack.get(text) === 1,
    written: (id: string) => statements().written.get(id) ?? null,
    /** What the same person sent to others at about the same time, from the same line. */
    besides: (text: WrittenText) => statements().besides.all(text),
    conversationsWith: (phone: string, lineId: string | null) => statements().conversationsWith.all({ phone, lineId }),
    /** Returns the lines of these texts. */
    markRead: (ids: string[]): string[] =>
      getDb().transaction(() => {
        const given = JSON.stringify(ids)
        statements().markRead.run(given)
        return [...new Set(statements().countUnread.all(given))]
      })(),
  }
}

export type AnswersStore = ReturnType<typeof createAnswersStore>
