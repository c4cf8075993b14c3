import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { readUpTo, tellsWhenWritten, wentOutLater } from '#main/lines/textIds.ts'
import { senderKey, toE164Number } from '#shared/clients/phone.ts'

/** The sender of a text that the service sent by itself. A text that was written on this computer has none. */
export const SERVICE = ''

/** Texts from one person to several clients within this time may be a group text. */
export const GROUP_TEXT_MS = 10_000

/** Whether a row of `messages` went out, and a person had written it. */
export const isWritten = (text: string): string =>
  `${text}.direction = 'outbound' AND ${text}.automatic IS NULL AND ${text}.sender_id IS NOT '${SERVICE}'
     AND ${text}.status IN ('sent', 'delivered', 'read')`

/** One that answers the client: written in their conversation, and sent at once or scheduled. */
const isReply = (text: string): string => `${isWritten(text)} AND (${text}.send_at IS NOT NULL) = ${wentOutLater(text)}`

/** A text of the practice's own. */
export interface WrittenText {
  id: string
  row: number
  conversation_id: string
  line_id: string
  sender_id: string | null
  at: number
}

export const WRITTEN_TEXT = `SELECT answer.id, answer.rowid AS row, answer.conversation_id, c.line_id, answer.sender_id,
    answer.created_at AS at`

const prepareStatements = (db: Database) => ({
  repliesTo: db.prepare<[string, string, number], WrittenText>(
    `${WRITTEN_TEXT} FROM conversations c CROSS JOIN messages answer ON answer.conversation_id = c.id
     WHERE c.line_id = ? AND c.contact_phone_norm = ? AND answer.created_at > ? AND ${isReply('answer')}`,
  ),
  besides: db
    .prepare<[WrittenText], number>(
      `SELECT EXISTS (SELECT 1 FROM messages answer INDEXED BY idx_messages_personal
         JOIN conversations c ON c.id = answer.conversation_id
       WHERE answer.direction = 'outbound' AND answer.automatic IS NULL
         AND answer.created_at BETWEEN @at - ${GROUP_TEXT_MS} AND @at + ${GROUP_TEXT_MS}
         AND answer.sender_id IS @sender_id AND c.id <> @conversation_id AND c.line_id = @line_id)`,
    )
    .pluck(),
})

/** The texts with which people at the practice answer clients. */
export function createRepliesStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)

  /** A text whose id tells when it was written went to one client alone. */
  const isGroupText = (text: WrittenText): boolean => !tellsWhenWritten(text) && statements().besides.get(text) === 1

  return {
    isGroupText,
    /** What was written to a number on that line after reading what had come up to then. */
    repliesTo: (lineId: string, phone: string, since: number): WrittenText[] =>
      statements()
        .repliesTo.all(lineId, senderKey(toE164Number(phone) ?? phone), since)
        .filter((text) => readUpTo(text) > since && !isGroupText(text)),
  }
}

export type RepliesStore = ReturnType<typeof createRepliesStore>
