import type { Database } from 'better-sqlite3'

/** A small key-value store. A key with client data needs its wipe class in `wipeClasses.ts`. */
export function createMetaStore(getDb: () => Database) {
  return {
    get: (key: string): string | null =>
      getDb().prepare<[string], string | null>('SELECT value FROM meta WHERE key = ?').pluck().get(key) ?? null,
    set: (key: string, value: string): void => {
      getDb().prepare('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)').run(key, value)
    },
    delete: (key: string): void => {
      getDb().prepare('DELETE FROM meta WHERE key = ?').run(key)
    },
  }
}

export type MetaStore = ReturnType<typeof createMetaStore>
