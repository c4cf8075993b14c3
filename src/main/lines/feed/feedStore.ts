import type { Database } from 'better-sqlite3'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import { FEED_HISTORY_META_KEY, FEED_NEWEST_META_KEY } from '#main/core/wipeClasses.ts'

import { createOpenItemsStore } from './openItemsStore.ts'

/**
 * Writes data that the feed can deliver again, without waiting for the disk. A power cut may lose the newest writes but
 * leaves no hole, so the next sync starts before the gap.
 */
export function writeFromFeed<T>(db: Database, write: () => T): T {
  db.pragma('synchronous = NORMAL')
  try {
    return write()
  } finally {
    db.pragma('synchronous = FULL')
  }
}

const prepareStatements = (db: Database) => ({
  cursor: db.prepare<[string], string | null>('SELECT mailbox_cursor FROM line_sync_state WHERE line_id = ?').pluck(),
  saveCursor: db.prepare<[string, string | null, number]>(
    `INSERT INTO line_sync_state (line_id, mailbox_cursor, last_synced_at) VALUES (?, ?, ?)
     ON CONFLICT (line_id) DO UPDATE SET mailbox_cursor = excluded.mailbox_cursor, last_synced_at = excluded.last_synced_at`,
  ),
})

export function createFeedStore(getDb: () => Database) {
  const meta = createMetaStore(getDb)
  const statements = perConnection(getDb, prepareStatements)

  return {
    openItems: createOpenItemsStore(getDb),
    /** The newest item up to which nothing is missing; empty when there was none, null before the line's first pass. */
    newest: (lineId: string): string | null => meta.get(FEED_NEWEST_META_KEY + lineId),
    saveNewest: (lineId: string, envelopeId: string): void =>
      writeFromFeed(getDb(), () => meta.set(FEED_NEWEST_META_KEY + lineId, envelopeId)),
    /** Whether the line's history is being fetched for the first time. */
    fetchesHistory: (lineId: string): boolean => meta.get(FEED_HISTORY_META_KEY + lineId) !== null,
    setFetchesHistory(lineId: string, fetches: boolean): void {
      writeFromFeed(getDb(), () =>
        fetches ? meta.set(FEED_HISTORY_META_KEY + lineId, '1') : meta.delete(FEED_HISTORY_META_KEY + lineId),
      )
    },
    /** Undefined before the line's first pass; null when its whole feed has been walked. */
    cursor: (lineId: string): string | null | undefined => statements().cursor.get(lineId),
    saveCursor: (lineId: string, cursor: string | null, now: number): void => {
      writeFromFeed(getDb(), () => statements().saveCursor.run(lineId, cursor, now))
    },
    /** Of any line. */
    lastSyncAt: (): number | null =>
      getDb().prepare<[], number | null>('SELECT MAX(last_synced_at) FROM line_sync_state').pluck().get() ?? null,
  }
}

export type FeedStore = ReturnType<typeof createFeedStore>
