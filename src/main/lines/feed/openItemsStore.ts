import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'

/** A feed item that has been seen but not stored. */
export interface OpenItem {
  envelope_id: string
  /** Of the page on which it was last seen; null for the newest page, from which it may have moved on. */
  cursor: string | null
  /** The key version that must arrive before another attempt is worthwhile. */
  waits_for_key: number | null
  attempts: number
  announce: 0 | 1
}

function prepareStatements(db: Database) {
  db.exec(`CREATE TABLE IF NOT EXISTS line_feed_open_items (
    line_id TEXT NOT NULL,
    envelope_id TEXT NOT NULL,
    cursor TEXT,
    waits_for_key INTEGER,
    attempts INTEGER NOT NULL,
    announce INTEGER NOT NULL,
    PRIMARY KEY (line_id, envelope_id)
  )`)
  return {
    among: db.prepare<[string, string], OpenItem>(
      'SELECT * FROM line_feed_open_items WHERE line_id = ? AND envelope_id IN (SELECT value FROM json_each(?))',
    ),
    due: db.prepare<[string, string], OpenItem>(
      `SELECT * FROM line_feed_open_items
       WHERE line_id = ? AND (waits_for_key IS NULL OR waits_for_key IN (SELECT value FROM json_each(?))) ORDER BY rowid`,
    ),
    save: db.prepare<[string, OpenItem]>(
      `INSERT INTO line_feed_open_items VALUES (?, @envelope_id, @cursor, @waits_for_key, @attempts, @announce)
       ON CONFLICT DO UPDATE SET cursor = @cursor, waits_for_key = @waits_for_key, attempts = @attempts`,
    ),
    remove: db.prepare<[string, string]>('DELETE FROM line_feed_open_items WHERE line_id = ? AND envelope_id = ?'),
  }
}

export function createOpenItemsStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)

  return {
    among: (lineId: string, envelopeIds: string[]): OpenItem[] =>
      statements().among.all(lineId, JSON.stringify(envelopeIds)),
    /** Those worth another attempt with the key versions held. */
    due: (lineId: string, keyVersions: number[]): OpenItem[] =>
      statements().due.all(lineId, JSON.stringify(keyVersions)),
    update(lineId: string, open: OpenItem[], closedIds: string[]): void {
      if (open.length + closedIds.length === 0) return
      const { save, remove } = statements()
      getDb().transaction(() => {
        for (const item of open) save.run(lineId, item)
        for (const id of closedIds) remove.run(lineId, id)
      })()
    },
  }
}

export type OpenItemsStore = ReturnType<typeof createOpenItemsStore>
