import type { Database } from 'better-sqlite3'

/**
 * For statements that run by the thousand: preparing one costs more than running it. They belong to a connection, and
 * are prepared anew when the database was closed and opened again.
 */
export function perConnection<T>(getDb: () => Database, prepare: (db: Database) => T): () => T {
  let held: { db: Database; prepared: T } | null = null
  return () => {
    const db = getDb()
    if (held?.db !== db) held = { db, prepared: prepare(db) }
    return held.prepared
  }
}
