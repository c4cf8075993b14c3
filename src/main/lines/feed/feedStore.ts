import type { Database } from 'better-sqlite3'

import { createMetaStore } from '#main/core/metaStore.ts'
import { FEED_NEWEST_META_KEY } from '#main/core/wipeClasses.ts'

export function createFeedStore(getDb: () => Database) {
  const meta = createMetaStore(getDb)

  return {
    /**
     * The newest item up to which nothing is missing; empty when there was none, null before the line's first pass.
     */
    newest: (lineId: string): string | null => meta.get(FEED_NEWEST_META_KEY + lineId),
    saveNewest: (lineId: string, envelopeId: string): void => meta.set(FEED_NEWEST_META_KEY + lineId, envelopeId),
    /** Undefined before the line's first pass; null when its whole feed has been walked. */
    cursor: (lineId: string): string | null | undefined =>
      getDb()
        .prepare<[string], string | null>('SELECT mailbox_cursor FROM line_sync_state WHERE line_id = ?')
        .pluck()
        .get(lineId),
    saveCursor: (lineId: string, cursor: string | null, now: number): void => {
      getDb()
        .prepare(
          `INSERT INTO line_sync_state (line_id, mailbox_cursor, last_synced_at) VALUES (?, ?, ?)
           ON CONFLICT (line_id) DO UPDATE SET mailbox_cursor = excluded.mailbox_cursor, last_synced_at = excluded.last_synced_at`,
        )
        .run(lineId, cursor, now)
    },
    /** Of any line. */
    lastSyncAt: (): number | null =>
      getDb().prepare<[], number | null>('SELECT MAX(last_synced_at) FROM line_sync_state').pluck().get() ?? null,
  }
}

export type FeedStore = ReturnType<typeof createFeedStore>
