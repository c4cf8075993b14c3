import { rmSync } from 'node:fs'

import Sqlite, { type Database } from 'better-sqlite3'

import { type DeviceRowSnapshot, restoreDeviceRows, snapshotDeviceRows } from '#main/core/device/deviceRowsStore.ts'
import { classesFor, type WipeClass } from '#main/core/erasure/purgeRegistry.ts'
import { purgeTables } from '#main/core/erasure/purgeStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'

import { META_TABLE } from './migrations/from01.ts'
import type { Migration } from './migrations/migration.ts'
import { MIGRATIONS } from './migrations/migrations.ts'
import { installWriteGuard, removeWriteGuard } from './writeGuardStore.ts'

export interface DatabaseDeps {
  /** The database's file, or ":memory:". */
  file: () => string
  info: LogEvent
  warn: LogEvent
  error: LogEvent
}

/** Brings a database of any earlier version forward. A migration that fails leaves nothing of itself behind. */
export function runMigrations(db: Database, migrations: Migration[] = MIGRATIONS): void {
  const stored = db.prepare<[], string>("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()
  const current = Number.parseInt(stored ?? '0', 10)
  for (const { version, statements = [], run } of migrations.filter((migration) => migration.version > current)) {
    const migrate = db.transaction(() => {
      for (const statement of statements) db.exec(statement)
      run?.(db)
      db.prepare("INSERT OR REPLACE INTO meta (key, value) VALUES ('schema_version', ?)").run(String(version))
    })
    migrate()
  }
}

/** Empties the journal into the database file. */
function emptyJournal(db: Database): void {
  const [result] = db.pragma('wal_checkpoint(TRUNCATE)') as { busy: number }[]
  if (result?.busy) throw new Error('DATABASE_BUSY')
}

/**
 * The one connection of the main process. Statements are prepared for each use and not kept: they would belong to a
 * connection that `recreateDatabase` has closed.
 */
export function createDatabase({ file, info, warn, error }: DatabaseDeps) {
  let connection: Database | null = null
  // Closed by a wipe until the next sign-in, so that work which resumes late writes nothing.
  let writesClosed = false

  function open(): Database {
    const db = new Sqlite(file())
    try {
      db.pragma('journal_mode = WAL')
      db.pragma('foreign_keys = ON')
      db.exec(META_TABLE)
    } catch (error) {
      db.close()
      throw error
    }
    return db
  }

  function getDb(): Database {
    if (connection) return connection
    const db = open()
    connection = db
    try {
      // A migration that a power cut undoes simply runs again.
      db.pragma('synchronous = NORMAL')
      runMigrations(db)
    } catch (failure) {
      error('db_migration_failed', { error: String(failure) })
      throw failure
    } finally {
      // The service lets go of what this computer has stored, so that must outlast a power cut.
      db.pragma('synchronous = FULL')
      if (writesClosed) installWriteGuard(db)
    }
    return db
  }

  function closePracticeWrites(): void {
    writesClosed = true
    if (connection) installWriteGuard(connection)
  }

  function openPracticeWrites(): void {
    if (!writesClosed) return
    writesClosed = false
    if (connection) removeWriteGuard(connection)
  }

  function purgeLineData({ classes, keepDeviceKeys = false }: PurgeOptions = {}): void {
    const purged = classes ?? classesFor(keepDeviceKeys ? 'signout' : 'erase_all')
    const tables = purgeTables(getDb(), purged, warn)
    info('line_data_purged', { tables: tables.length, classes: purged })
  }

  const dbFilePaths = () => ['', '-wal', '-shm'].map((ending) => file() + ending)

  /** Deleted rows leave the file itself, its free pages and the journal. */
  function compactDatabase(): void {
    const db = getDb()
    emptyJournal(db)
    db.exec('VACUUM')
    emptyJournal(db)
  }

  /** Starts over with an empty file that holds only this computer's own rows. */
  function recreateDatabase(keep: DeviceRowSnapshot): void {
    close()
    for (const path of dbFilePaths()) rmSync(path, { force: true })
    restoreDeviceRows(getDb(), keep)
    info('local_database_recreated', { kept_tables: keep.length })
  }

  function close(): void {
    const db = connection
    connection = null
    try {
      db?.close()
    } catch (error) {
      warn('db_close_failed', { error: String(error) })
    }
  }

  return {
    getDb,
    closePracticeWrites,
    openPracticeWrites,
    practiceWritesAreClosed: () => writesClosed,
    purgeLineData,
    dbFilePaths,
    compactDatabase,
    snapshotDeviceRows: () => snapshotDeviceRows(getDb()),
    recreateDatabase,
    close,
  }
}

export interface PurgeOptions {
  classes?: WipeClass[]
  keepDeviceKeys?: boolean
}
