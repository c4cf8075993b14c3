import type { Database } from 'better-sqlite3'

import { addColumnIfMissing } from '#main/core/database/migrations/migration.ts'
import { perConnection } from '#main/core/database/perConnection.ts'

/** A feed item that must be read again: it wasn't stored, or it may still change. */
export interface OpenItem {
  envelope_id: string
  /** Of the page on which it was last seen; null for the newest page, from which it may have moved on. */
  cursor: string | null
  /** The key version that must arrive before another attempt is worthwhile. */
  waits_for_key: number | null
  /** Until then it is left alone. */
  look_at: number | null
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
  addColumnIfMissing(db, 'line_feed_open_items', 'look_at', 'INTEGER')
  return {
    among: db.prepare<[string, string], OpenItem>(
      'SELECT * FROM line_feed_open_items WHERE line_id = ? AND envelope_id IN (SELECT value FROM json_each(?))',
    ),
    due: db.prepare<[string, string, number], OpenItem>(
      `SELECT * FROM line_feed_open_items
       WHERE line_id = ? AND (waits_for_key IS NULL OR waits_for_key IN (SELECT value FROM json_each(?)))
         AND COALESCE(look_at, 0) <= ? ORDER BY rowid`,
    ),
    nextLook: db
      .prepare<[string], number | null>('SELECT MIN(look_at) FROM line_feed_open_items WHERE line_id = ?')
      .pluck(),
    lookNow: db.prepare<[string, string]>(
      'UPDATE line_feed_open_items SET look_at = 0 WHERE line_id = ? AND envelope_id = ? AND look_at IS NOT NULL',
    ),
    save: db.prepare<[string, OpenItem]>(
      `INSERT INTO line_feed_open_items (line_id, envelope_id, cursor, waits_for_key, look_at, attempts, announce)
       VALUES (?, @envelope_id, @cursor, @waits_for_key, @look_at, @attempts, @announce)
       ON CONFLICT DO UPDATE SET cursor = @cursor, waits_for_key = @waits_for_key, look_at = @look_at, attempts = @attempts`,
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
    due: (lineId: string, keyVersions: number[], now: number): OpenItem[] =>
      statements().due.all(lineId, JSON.stringify(keyVersions), now),
    /** When the next item is due that is left alone for now. */
    nextLook: (lineId: string): number | null => statements().nextLook.get(lineId) ?? null,
    lookNow: (lineId: string, envelopeId: string): void => void statements().lookNow.run(lineId, envelopeId),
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
