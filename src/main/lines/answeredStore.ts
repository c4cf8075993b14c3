import type { Database } from 'better-sqlite3'

import { LAST_DIGITS } from '#main/core/database/callParty.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import { bareNumber, phoneKey, samePhone, toE164Number } from '#shared/phone.ts'

import { answersNobody } from './textIds.ts'

/** Texts from a line to several clients within this time are a group text, which answers nobody. */
export const GROUP_TEXT_MS = 10_000

/** Nobody reads a text and writes an answer to it faster: the two crossed. */
export const READING_MS = 10_000

/** Whether a person wrote one of the practice's texts: the service sends some under a name of its own. */
const isWritten = (text: string) =>
  `(${text}.sender_id IS NULL OR ${text}.sender_id IN (SELECT user_id FROM line_members))`

/**
 * Whether a person wrote one of the practice's texts, and had read the client's: the service sends some under a name of its
 * own, such as the confirmation of a visit, and others were written offline or outside the conversation.
 */
export const isReply = (text: string) => `${isWritten(text)} AND NOT ${answersNobody(text)}`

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

  const reached = perConnection(getDb, (db) => ({
    conversations: db.prepare<[string], { id: string; lineId: string }>(
      `SELECT c.id, c.line_id AS lineId FROM lines l CROSS JOIN conversations c
       ON c.line_id = l.id AND c.contact_phone_norm = ?`,
    ),
    written: db
      .prepare<{ id: string; lineId: string; since: number }, number | null>(
        `SELECT created_at FROM messages answer WHERE conversation_id = @id AND created_at > @since AND direction = 'outbound'
           AND automatic IS NULL AND status IN ('sent', 'delivered', 'read') AND ${isWritten('answer')} AND ${TO_ONE_CLIENT}
         ORDER BY created_at DESC LIMIT 1`,
      )
      .pluck(),
    spoken: db.prepare<[string, number], { number: string; at: number }>(
      `SELECT iif(direction = 'outbound', to_number, from_number) AS number, created_at AS at FROM calls
       WHERE ${LAST_DIGITS} = ? AND created_at > ? AND (outcome = 'answered' OR outcome = 'forwarded' AND duration_s > 0)
       ORDER BY created_at DESC`,
    ),
  }))

  return {
    /**
     * When somebody at the practice last wrote to this number alone, or talked with it, on any line; 0 for not since then. A
     * first text counts, though it answers none.
     */
    reachedAt: (phone: string, since = 0): number => {
      const { conversations, written, spoken } = reached()
      const texts = conversations
        .all(toE164Number(phone) ?? bareNumber(phone))
        .map((one) => written.get({ ...one, since }) ?? 0)
      const call = spoken.all(phoneKey(phone), since).find(({ number }) => samePhone(number, phone))
      return Math.max(call?.at ?? 0, ...texts)
    },
    isAnswered: (id: string, lineId: string, phone: string): boolean =>
      statements().get({ id, lineId, phone: bareNumber(phone) }) === 1,
  }
}
