import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'

/** The files of texts from this computer, encrypted, until the service has them. */
export function createTextFilesStore(getDb: () => Database) {
  // The application ended before the texts were sent for which these had been chosen.
  const withoutLeftovers = perConnection(getDb, (db) => {
    db.exec('DELETE FROM text_files WHERE message_id IS NULL OR message_id NOT IN (SELECT id FROM messages)')
    return db
  })

  return {
    add: (id: string, fileEnc: Buffer): void => {
      withoutLeftovers().prepare('INSERT INTO text_files (id, file_enc) VALUES (?, ?)').run(id, fileEnc)
    },
    /** Gives files to a text, before it is stored itself: so it never goes out without them. */
    claim(messageId: string, ids: readonly string[]): void {
      const db = getDb()
      const claim = db.prepare('UPDATE text_files SET message_id = ?, position = ? WHERE id = ? AND message_id IS NULL')
      db.transaction(() => {
        for (const [position, id] of ids.entries())
          if (claim.run(messageId, position, id).changes === 0) throw new Error('text_file_missing')
      })()
    },
    of: (messageId: string): string[] =>
      getDb()
        .prepare<[string], string>('SELECT id FROM text_files WHERE message_id = ? ORDER BY position')
        .pluck()
        .all(messageId),
    sealed: (id: string): Buffer | undefined =>
      getDb().prepare<[string], Buffer>('SELECT file_enc FROM text_files WHERE id = ?').pluck().get(id),
    /** The service has them now, under the addresses in `mediaEnc`. */
    replace(messageId: string, mediaEnc: Buffer | null): void {
      const db = getDb()
      db.transaction(() => {
        db.prepare('UPDATE messages SET attachments_enc = ? WHERE id = ?').run(mediaEnc, messageId)
        db.prepare('DELETE FROM text_files WHERE message_id = ?').run(messageId)
      })()
    },
  }
}

export type TextFilesStore = ReturnType<typeof createTextFilesStore>
