/*
 * Deletes cached payment requests older than 90 days, then all but the newest 500 of each
 * practice.
 */
import type { Database } from 'better-sqlite3'

import { DAY_MS } from '#shared/time/day.ts'

const PAYMENTS_CACHE_MAX_ROWS = 500
const PAYMENTS_CACHE_MAX_DAYS = 90

/** The offline copy of payment requests stays short. Returns how many rows went. */
export function prunePaymentsCache(db: Database, now: number): number {
  // Compared as text, which follows time only while created_at has this same ISO format in UTC.
  const oldest = new Date(now - PAYMENTS_CACHE_MAX_DAYS * DAY_MS).toISOString()
  const tooOld = db.prepare('DELETE FROM payment_requests WHERE created_at < ?').run(oldest).changes
  // Ranks what the first delete left: of 503 rows, places 501 to 503 go.
  const tooMany = db
    .prepare(
      `DELETE FROM payment_requests WHERE id IN (
         SELECT id FROM (
           SELECT id, ROW_NUMBER() OVER (PARTITION BY practice_id ORDER BY created_at DESC, id DESC) place
           FROM payment_requests
         ) WHERE place > ?
       )`,
    )
    .run(PAYMENTS_CACHE_MAX_ROWS).changes
  return tooOld + tooMany
}
