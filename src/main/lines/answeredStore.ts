import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { bareNumber } from '#shared/phone.ts'

import { answersNobody } from './textIds.ts'

/** Texts from a line to several clients within this time are a group text, which answers nobody. */
export const GROUP_TEXT_MS = 10_000

/** Nobody reads a text and writes an answer to it faster: the two crossed. */
export const READING_MS = 10_000

/**
 * Whether a person wrote one of the practice's texts, and had read the client's: the service sends some under a name of its
 * own, such as the confirmation of a visit, and others were written offline or outside the conversation.
 */
export const isReply = (text: string) =>
  `(${text}.sender_id IS NULL OR ${text}.sender_id IN (SELECT user_id FROM line_members)) AND NOT ${answersNobody(text)}`

/** Whether a row of `messages answer` isn't part of a group text. */
export const TO_ONE_CLIENT = `NOT EXISTS (
    SELECT 1 FROM messages other INDEXED BY idx_messages_personal
    JOIN conversations elsewhere ON elsewhere.id = other.conversation_id
    WHERE other.direction = 'outbound' AND other.automatic IS NULL
      AND other.created_at BETWEEN answer.created_at - ${GROUP_TEXT_MS} AND answer.created_at + ${GROUP_TEXT_MS}
      AND elsewhere.id <> answer.conversation_id AND elsewhere.line_id = @lineId)`

/** Whether a row of `messages answer` went out, and somebody at the practice had written it to this client alone. */
export const PERSONAL = `answer.direction = 'outbound' AND answer.automatic IS NULL AND answer.send_at IS NULL
  AND answer.status IN ('sent', 'delivered', 'read')
  AND ${isReply('answer')} AND ${TO_ONE_CLIENT}`

/**
 * Whether a row of `messages answer` can be the answer to a client's text, a row of `messages` under the given name. What
 * was written here before the text arrived, as while this computer was offline, isn't. The feed gives the sender of the
 * others.
 */
export const answersText = (text: string) => `answer.created_at > ${text}.created_at + ${READING_MS}
  AND (answer.rowid > ${text}.rowid OR answer.sender_id IS NOT NULL) AND ${PERSONAL}`

/**
 * Whether a person at the practice has dealt with a client's text since, as far as this computer knows: by a text that
 * somebody wrote, or by a call that was taken. Automatic, scheduled and group texts don't count, nor calls that nobody
 * picked up.
 */
export function createAnsweredStore(getDb: () => Database) {
  const statements = perConnection(getDb, (db) =>
    db
      .prepare<{ id: string; lineId: string; phone: string }, 0 | 1>(
        `SELECT EXISTS (SELECT 1 FROM messages answer WHERE conversation_id = one.conversation_id AND ${answersText('one')})
           OR EXISTS (SELECT 1 FROM calls WHERE line_id = @lineId AND outcome = 'answered'
             AND IIF(direction = 'outbound', to_number, from_number) = @phone AND calls.created_at > one.created_at)
         FROM messages one WHERE id = @id`,
      )
      .pluck(),
  )

  return {
    isAnswered: (id: string, lineId: string, phone: string): boolean =>
      statements().get({ id, lineId, phone: bareNumber(phone) }) === 1,
  }
}
