import type { Database } from 'better-sqlite3'

import type { AttemptState, AttemptStore } from './unlockAttempts.ts'

const TABLE = `CREATE TABLE IF NOT EXISTS unlock_attempts (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  failures INTEGER NOT NULL,
  locked_until INTEGER
)`

/** The count goes on in memory while the database can't be used: a broken file or a full disk opens no lock. */
export function dbAttemptStore(getDb: () => Database): AttemptStore {
  let remembered: AttemptState = { failures: 0, lockedUntil: null }
  let isSaved = true

  function table(): Database {
    const db = getDb()
    db.exec(TABLE)
    return db
  }

  return {
    load() {
      if (!isSaved) return remembered
      try {
        const row = table()
          .prepare<[], AttemptState>('SELECT failures, locked_until AS lockedUntil FROM unlock_attempts WHERE id = 1')
          .get()
        if (row) remembered = row
      } catch {
        // The in-memory count is used.
      }
      return remembered
    },
    save(state) {
      remembered = state
      isSaved = false
      try {
        table()
          .prepare('INSERT OR REPLACE INTO unlock_attempts (id, failures, locked_until) VALUES (1, ?, ?)')
          .run(state.failures, state.lockedUntil)
        isSaved = true
      } catch {
        // As above.
      }
    },
  }
}
