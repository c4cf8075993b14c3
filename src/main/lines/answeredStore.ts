import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { bareNumber } from '#shared/phone.ts'

/**
 * When a person at the practice last answered a client on a line, as far as this computer knows: by a text that somebody
 * wrote, or by a call that was taken. Automatic and scheduled texts don't count, nor calls that nobody picked up.
 */
export function createAnsweredStore(getDb: () => Database) {
  const statements = perConnection(getDb, (db) =>
    db
      .prepare<{ lineId: string; phone: string }, number | null>(
        `SELECT MAX(at) FROM (
           SELECT m.created_at AS at FROM messages m JOIN conversations c ON c.id = m.conversation_id
           WHERE c.line_id = @lineId AND c.contact_phone_norm = @phone AND m.direction = 'outbound'
             AND m.automatic IS NULL AND m.send_at IS NULL AND m.status IN ('sent', 'delivered')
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
