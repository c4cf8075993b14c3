import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { bareNumber } from '#shared/phone.ts'

/** Texts from a line to several clients within this time are a group text, which answers nobody. */
export const GROUP_TEXT_MS = 10_000

/** Whether a row of `messages answer` went out, and somebody at the practice had written it to this client alone. */
export const PERSONAL = `answer.direction = 'outbound' AND answer.automatic IS NULL AND answer.send_at IS NULL
  AND answer.status IN ('sent', 'delivered', 'read') AND NOT EXISTS (
    SELECT 1 FROM messages other INDEXED BY idx_messages_personal
    JOIN conversations elsewhere ON elsewhere.id = other.conversation_id
    WHERE other.direction = 'outbound' AND other.automatic IS NULL
      AND other.created_at BETWEEN answer.created_at - ${GROUP_TEXT_MS} AND answer.created_at + ${GROUP_TEXT_MS}
      AND elsewhere.id <> answer.conversation_id AND elsewhere.line_id = @lineId)`

/**
 * When a person at the practice last answered a client on a line, as far as this computer knows: by a text that somebody
 * wrote, or by a call that was taken. Automatic, scheduled and group texts don't count, nor calls that nobody picked up.
 */
export function createAnsweredStore(getDb: () => Database) {
  const statements = perConnection(getDb, (db) =>
    db
      .prepare<{ lineId: string; phone: string }, number | null>(
        `SELECT MAX(at) FROM (
           SELECT answer.created_at AS at FROM messages answer JOIN conversations c ON c.id = conversation_id
           WHERE c.line_id = @lineId AND c.contact_phone_norm = @phone AND ${PERSONAL}
           UNION ALL
           SELECT created_at FROM calls
           WHERE line_id = @lineId AND outcome = 'answered' AND IIF(direction = 'outbound', to_number, from_number) = @phone
         )`,
      )
      .pluck(),
  )

  return {
    answeredAt: (lineId: string, phone: string): number | null =>
      statements().get({ lineId, phone: bareNumber(phone) }) ?? null,
  }
}
