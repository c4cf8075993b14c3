import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'

import Sqlite, { type Database } from 'better-sqlite3'

import { quietly } from '#main/core/async/quietly.ts'
import {
  type DeviceRowSnapshot,
  knowsThisComputer,
  readShortFile,
  rescueRows,
  restoreDeviceRows,
  snapshotDeviceRows,
} from '#main/core/device/deviceRowsStore.ts'
import { classesFor, type WipeClass } from '#main/core/erasure/purgeRegistry.ts'
import { purgeTables } from '#main/core/erasure/purgeStore.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'

import { carryOver } from './carryOverStore.ts'
import type { JournalMover } from './journalMover.ts'
import { META_TABLE } from './migrations/from01.ts'
import type { Migration } from './migrations/migration.ts'
import { MIGRATIONS } from './migrations/migrations.ts'
import { prunePaymentsCache } from './paymentsPruneStore.ts'
import { installWriteGuard, removeWriteGuard } from './writeGuardStore.ts'

export interface DatabaseDeps {
  /** The database's file, or ":memory:". */
  file: () => string
  openFile?: (file: string) => Database
  /** Without one, this process itself moves the journal into the file. */
  createMover?: (db: Database) => JournalMover
  /** A damaged file was set aside and a new one started. `isWhole` is false if something may be lost that only it had. */
  onReplaced?: (isWhole: boolean) => void
  /** A newer version of the application has changed the tables. */
  onNewer?: () => void
  info: LogEvent
  warn: LogEvent
  error: LogEvent
}

function versionOf(db: Database): number {
  const stored = db.prepare<[], string>("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()
  return Number.parseInt(stored ?? '0', 10)
}

/** Brings a database of any earlier version forward. A migration that fails leaves nothing of itself behind. */
export function runMigrations(db: Database, migrations: Migration[] = MIGRATIONS): void {
  const current = versionOf(db)
  for (const { version, statements = [], run } of migrations.filter((migration) => migration.version > current)) {
    const migrate = db.transaction(() => {
      for (const statement of statements) db.exec(statement)
      run?.(db)
      db.prepare("INSERT OR REPLACE INTO meta (key, value) VALUES ('schema_version', ?)").run(String(version))
    })
    migrate()
  }
}

const NEWEST_VERSION = Math.max(...MIGRATIONS.map(({ version }) => version))

const isDamage = (error: unknown) => error instanceof Sqlite.SqliteError && /^SQLITE_(NOTADB|CORRUPT)/.test(error.code)

const isDiskFailure = (error: unknown) => error instanceof Sqlite.SqliteError && /^SQLITE_(FULL|IOERR)/.test(error.code)

/** Rescued with the device rows, so that a repair needs no new sign-in and the lines keep ringing. */
const SESSION_TABLES = ['session']

/**
 * The one connection of the main process. Prepared statements belong to it, so they don't survive `recreateDatabase`.
 */
export function createDatabase({
  file,
  openFile = (path) => new Sqlite(path),
  createMover,
  onReplaced,
  onNewer,
  info,
  warn,
  error,
}: DatabaseDeps) {
  let connection: Database | null = null
  let mover: JournalMover | undefined
  // Closed by a wipe until the next sign-in, so that work which resumes late writes nothing.
  let writesClosed = false
  // This computer's rows between the deletion of the file and its successor, which a full disk can delay.
  let unrestored: DeviceRowSnapshot | null = null

  function open(): Database {
    const db = openFile(file())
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
    if (connection) {
      mover?.moveIfLong()
      return connection
    }
    if (existsSync(replacementMark())) return replaceDamagedDatabase()
    try {
      return connect()
    } catch (failure) {
      if (!isDamage(failure)) throw failure
      return replaceDamagedDatabase()
    }
  }

  function connect(): Database {
    const db = open()
    connection = db
    try {
      // A migration that a power cut undoes simply runs again.
      db.pragma('synchronous = NORMAL')
      runMigrations(db)
      if (versionOf(db) > NEWEST_VERSION) onNewer?.()
      if (unrestored) restore(db, unrestored)
      pruneCopies(db)
    } catch (failure) {
      if (!isDamage(failure)) error('db_migration_failed', { error: String(failure) })
      // The next use tries again, instead of working with half the tables.
      if (isDiskFailure(failure)) close()
      else unrestored = null
      throw failure
    } finally {
      if (db.open) {
        // The service may drop what this computer has stored, so writes must survive a power cut.
        db.pragma('synchronous = FULL')
        if (writesClosed) installWriteGuard(db)
        mover = createMover?.(db)
      }
    }
    return db
  }

  function pruneCopies(db: Database): void {
    try {
      prunePaymentsCache(db, Date.now())
    } catch (failure) {
      warn('payments_cache_prune_failed', { error: shortError(failure) })
    }
  }

  function restore(db: Database, rows: DeviceRowSnapshot): void {
    restoreDeviceRows(db, rows)
    unrestored = null
    checkpointDatabase()
    info('local_database_recreated', { kept_tables: rows.length })
  }

  const badFile = () => `${file()}.bad`

  /** Exists from before a damaged file is set aside until its successor has taken everything over. */
  const replacementMark = () => `${file()}.replacing`

  /** After a kill or on a full disk, the successor is half made. Puts the damaged file back in its place. */
  function undoHalfReplacement(): void {
    if (!existsSync(replacementMark())) return
    close()
    if (existsSync(badFile())) {
      removeFiles()
      renameSync(badFile(), file())
    }
    if (existsSync(`${badFile()}-wal`)) renameSync(`${badFile()}-wal`, `${file()}-wal`)
    rmSync(replacementMark())
  }

  /** Closes the database, and reads what it can of it. */
  function rescue<Found>(read: (db: Database) => Found): Found | null {
    undoHalfReplacement()
    connection ??= quietly(() => openFile(file()))
    const found = connection && read(connection)
    close()
    return found
  }

  /**
   * Keeps the damaged file as ".bad", and starts anew with what can be rescued of this computer's rows, its session, and what
   * the service doesn't have. With nothing at all, the next start takes the computer's identity from the keychain, which half
   * of it would prevent.
   */
  function replaceDamagedDatabase(): Database {
    const found = rescue((db) => rescueRows(db, SESSION_TABLES)) ?? []
    const rescued = knowsThisComputer(found) ? found : []
    const bad = badFile()
    // An earlier one, whose journal would be read into this one.
    for (const ending of ['', '-wal']) rmSync(bad + ending, { force: true })
    writeFileSync(replacementMark(), '')
    // The journal first: `undoHalfReplacement` takes the file itself as the sign that both were moved.
    for (const ending of ['-wal', '']) if (existsSync(file() + ending)) renameSync(file() + ending, bad + ending)
    rmSync(`${file()}-shm`, { force: true })
    const db = connect()
    quietly(() => restoreDeviceRows(db, rescued, SESSION_TABLES))
    const isWhole = takeOver(bad, db)
    error('local_database_replaced', { rescued_tables: rescued.length, whole: isWhole })
    onReplaced?.(isWhole)
    rmSync(replacementMark())
    return db
  }

  /** False when something may be lost. Whoever signs in next may be somebody else, so all stays only with its session. */
  function takeOver(bad: string, db: Database): boolean {
    const hasSession = quietly(() => db.prepare('SELECT 1 FROM session').get())
    const damaged = quietly(() => openFile(bad))
    if (!damaged) return false
    readShortFile(damaged)
    const { found, isWhole } = carryOver(damaged, hasSession ? db : null)
    quietly(() => damaged.close())
    rmSync(`${bad}-shm`, { force: true })
    return isWhole && (found === 0 || Boolean(hasSession))
  }

  /** Empties the journal into the database file. */
  function emptyJournal(db: Database): void {
    mover?.finish()
    const [result] = db.pragma('wal_checkpoint(TRUNCATE)') as { busy: number }[]
    if (result?.busy) throw new Error('DATABASE_BUSY')
  }

  /** Moves the journal into the database file, so that losing the journal loses nothing. */
  function checkpointDatabase(): void {
    quietly(() => connection && emptyJournal(connection))
  }

  /** On a damaged file or a full disk rows can't be deleted, but the file can. */
  function orRecreate(step: string, work: () => void, { keepDeviceRows = true } = {}): void {
    try {
      work()
    } catch (failure) {
      warn('db_step_failed', { step, reason: shortError(failure) })
      const rescued = unrestored ?? rescue(rescueRows) ?? []
      deleteDatabase(keepDeviceRows ? rescued : [])
      // The rows are gone with the file. A failure to make the next one is logged, and retried at its first use.
      quietly(getDb)
    }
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
    const purge = () => info('line_data_purged', { tables: purgeTables(getDb(), purged, warn).length, classes: purged })
    orRecreate('purge', purge, { keepDeviceRows: !purged.includes('device') })
  }

  const dbFilePaths = () => ['', '-wal', '-shm'].map((ending) => file() + ending)

  /** Deleted rows leave the file itself, its free pages and the journal. */
  function compactDatabase(): void {
    const compact = () => {
      const db = getDb()
      emptyJournal(db)
      db.exec('VACUUM')
      emptyJournal(db)
    }
    // Starting over is only an option once the session is gone: it would take a newer session's data along.
    if (quietly(() => getDb().prepare('SELECT 1 FROM session').get())) compact()
    else orRecreate('compact', compact)
  }

  /** Starts over with an empty file that holds only this computer's own rows. */
  function recreateDatabase(keep: DeviceRowSnapshot): void {
    deleteDatabase(keep)
    getDb()
  }

  /** Tells whether the file can be written. A connection to a write-protected one stays read-only after that was lifted. */
  function reopenDatabase(): boolean {
    close()
    return quietly(() => getDb().exec("UPDATE meta SET value = value WHERE key = 'schema_version'")) !== null
  }

  function removeFiles(): void {
    for (const path of dbFilePaths()) rmSync(path, { force: true })
  }

  function deleteDatabase(keep: DeviceRowSnapshot): void {
    close()
    rmSync(replacementMark(), { force: true })
    removeFiles()
    unrestored = keep
  }

  function close(): void {
    const db = connection
    connection = null
    mover?.finish()
    mover = undefined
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
    reopenDatabase,
    replaceDamagedDatabase,
    checkpointDatabase,
    close,
  }
}

export interface PurgeOptions {
  classes?: WipeClass[]
  keepDeviceKeys?: boolean
}
