import type { Database } from 'better-sqlite3'

import { quietly } from '#main/core/async/quietly.ts'
import { quoted } from '#main/core/erasure/purgeStore.ts'

type Row = Record<string, unknown>

interface UnsentText {
  text: Row
  conversation: Row
  files: Row[]
}

export interface UnsentTexts {
  texts: UnsentText[]
  /** False when there may have been more, or when a text has lost its files. */
  areWhole: boolean
}

/** In the order of their indexes, through which they can be read although other texts are damaged. */
const WAITING = ['pending', 'failed'].map(
  (status) => `SELECT * FROM messages WHERE status = '${status}' AND direction = 'outbound' AND automatic IS NULL
    ORDER BY created_at`,
)

/** The texts in a damaged database that still had to go out: the service has everything else. */
export function rescueUnsentTexts(db: Database): UnsentTexts {
  const texts: UnsentText[] = []
  let areWhole = true
  const rowsOf = (sql: string, ...values: unknown[]) => {
    const rows: Row[] = []
    const read = quietly(() => {
      for (const row of db.prepare<unknown[], Row>(sql).iterate(...values)) rows.push(row)
      return true
    })
    if (!read) areWhole = false
    return { rows, read }
  }
  for (const text of WAITING.flatMap((sql) => rowsOf(sql).rows)) {
    const [conversation] = rowsOf('SELECT * FROM conversations WHERE id = ?', text.conversation_id).rows
    const files = rowsOf('SELECT * FROM text_files WHERE message_id = ?', text.id)
    if (!conversation) areWhole = false
    // Without its pictures it must not go out by itself.
    else texts.push({ text: files.read ? text : { ...text, status: 'rejected' }, conversation, files: files.rows })
  }
  return { texts, areWhole }
}

export function restoreUnsentTexts(db: Database, { texts }: UnsentTexts): void {
  const insert = (table: string, row: Row) =>
    db
      .prepare(
        `INSERT OR IGNORE INTO ${table} (${Object.keys(row).map(quoted).join(', ')})
         VALUES (${Object.keys(row)
           .map(() => '?')
           .join(', ')})`,
      )
      .run(Object.values(row))
  const restore = db.transaction(() => {
    for (const { text, conversation, files } of texts) {
      // The client's texts are fetched again, and counted then.
      insert('conversations', { ...conversation, unread_count: 0 })
      insert('messages', text)
      for (const file of files) insert('text_files', file)
    }
  })
  restore()
}
