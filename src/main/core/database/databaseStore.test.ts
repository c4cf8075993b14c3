/*
 * Exercises the database store against real SQLite, in memory where the schema is enough, and in a
 * temporary folder where the journal, damage or leftover bytes matter. The tests fill a few
 * tables, put the store through migration, closed writes, purge, compaction or replacement, and
 * then count what is left. On-disk databases queue their own removal in a shared list, which is
 * emptied after each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Sqlite, { type Database } from 'better-sqlite3'
import { afterEach, expect, test, vi } from 'vitest'

import type { LogEvent } from '#main/core/logEvent.ts'
import { metaPrefixesOf, registeredTables } from '#main/core/wipeClasses.ts'

import { CARRIED_META_KEYS, CARRIED_TABLES } from './carryOverStore.ts'
import { createDatabase, runMigrations, type DatabaseDeps } from './databaseStore.ts'
import { META_TABLE } from './migrations/from01.ts'
import { MIGRATIONS } from './migrations/migrations.ts'
import { createTestDatabase } from './testDatabase.ts'

const cleanUps: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so no clean-up runs a second time after a
  // later test.
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
})

/**
 * Nothing is opened here: the file comes into being with the first `getDb`, so a test can put an
 * older database in its place before that. `more` is spread last and may replace the log
 * functions.
 */
function openOnDisk(more: Partial<DatabaseDeps> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-database-'))
  const file = join(folder, 'kivo-line.db')
  const log = { info: vi.fn<LogEvent>(), warn: vi.fn<LogEvent>(), error: vi.fn<LogEvent>() }
  const database = createDatabase({ file: () => file, ...log, ...more })
  cleanUps.push(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  return { file, log, database }
}

/**
 * Compares columns and indexes rather than the stored SQL, whose text differs between a table
 * created whole and one extended by ALTER TABLE. The order of columns counts, since `table_info`
 * lists them by position.
 */
const schemaOf = (db: Database) =>
  (
    db.prepare("SELECT name FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%' ORDER BY name").pluck().all() as string[]
  ).map((name) => [name, db.pragma(`table_info(${name})`), db.pragma(`index_xinfo(${name})`)])

/**
 * Texts share the conversation "c1", which is inserted only once, but a repeated message id
 * throws. While practice writes are closed, both inserts pass without an error and leave nothing.
 * The phone number is what other tests look for in the raw files.
 */
const addText = (db: Database, id = 'm1') => {
  db.exec(`INSERT OR IGNORE INTO conversations (id, line_id, contact_phone, contact_phone_norm)
    VALUES ('c1', 'l1', '+15125550143', '15125550143')`)
  db.prepare(
    `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
      VALUES (?, 'c1', 'inbound', x'00', 'new', 1)`,
  ).run(id)
}

/**
 * `table` goes into the SQL as it is, so it may bring a condition along, as in "meta WHERE key =
 * 'last_sign_in'".
 */
const count = (db: Database, table: string) => db.prepare(`SELECT count(*) FROM ${table}`).pluck().get()

test.each([2, 10, 17, 24, 30, 43])(
  'a database at version %i keeps its rows and gets the schema of a fresh one',
  (from) => {
    const db = new Sqlite(':memory:')
    db.exec(META_TABLE)
    // Stops at the given version, so that the rows below are written into the older tables and the
    // second run has to carry them forward.
    runMigrations(
      db,
      MIGRATIONS.filter(({ version }) => version <= from),
    )
    if (from === 17) {
      // Released before photos could be sent.
      for (const column of ['kind', 'meta_enc', 'image_state']) {
        db.exec(`ALTER TABLE secure_chat_messages DROP COLUMN ${column}`)
      }
    }
    // The key is stored without an owner, as `owner_sub` is filled by a later migration, from the
    // "sub" of the last sign-in: "kivo:1" here.
    db.exec(`INSERT INTO device_keys (device_id, practice_id, status) VALUES ('d1', 'p1', 'active');
    INSERT INTO meta VALUES ('last_sign_in', '{"sub":"kivo:1","practice_id":"p1"}')`)
    addText(db)

    runMigrations(db)
    expect(schemaOf(db)).toEqual(schemaOf(createTestDatabase().getDb()))
    // Holds only as long as migrations are numbered from 1 without a gap.
    expect(db.prepare("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()).toBe(
      String(MIGRATIONS.length),
    )
    expect(db.prepare('SELECT device_id, owner_sub FROM device_keys').all()).toEqual([
      { device_id: 'd1', owner_sub: 'kivo:1' },
    ])
    expect(count(db, 'messages')).toBe(1)
  },
)

test.each([
  {
    why: 'the last identity serves when nobody signed in last',
    meta: { last_sign_in: 'no', last_session_identity: '{"sub":"s2"}' },
    owner: 's2',
  },
  {
    why: 'an open check leaves the identity to nobody',
    meta: { last_sign_in: '{"sub":"s1"}', device_identity_check: '1' },
    owner: null,
  },
])('owners of device keys: $why', ({ meta, owner }) => {
  const db = new Sqlite(':memory:')
  db.exec(META_TABLE)
  // The rows that decide the owner must be there before version 44 runs. In the first case "no"
  // isn't JSON, so the session identity "s2" counts. In the second, "s1" is readable, but the open
  // check overrules it.
  runMigrations(
    db,
    MIGRATIONS.filter(({ version }) => version < 44),
  )
  db.exec("INSERT INTO device_keys (device_id) VALUES ('d1')")
  for (const [key, value] of Object.entries(meta)) db.prepare('INSERT INTO meta VALUES (?, ?)').run(key, value)
  runMigrations(db)
  expect(db.prepare('SELECT owner_sub FROM device_keys').pluck().get()).toBe(owner)
  expect(db.prepare("SELECT 1 FROM meta WHERE key = 'device_identity_check'").get()).toBeUndefined()
})

test('a failed migration is rolled back and reported to the first caller', () => {
  const { file, log, database } = openOnDisk()
  const old = new Sqlite(file)
  old.exec(META_TABLE)
  runMigrations(
    old,
    MIGRATIONS.filter(({ version }) => version <= 29),
  )
  // The third of four columns that the next migration adds.
  old.exec('ALTER TABLE calls ADD COLUMN called_back_by_name TEXT')
  old.close()

  // With no connection yet, this only sets a flag. The guard itself is installed when `getDb`
  // connects, even if the migration fails, which the last expectation of this test relies on.
  database.closePracticeWrites()
  expect(database.getDb).toThrow('duplicate column')
  expect(log.error).toHaveBeenCalledWith('db_migration_failed', expect.anything())
  // The first call threw but kept its connection, because a duplicate column is neither damage nor
  // a full disk. This call returns that connection without migrating again, so the version is
  // still 29 and the columns added before the failing one are gone.
  const db = database.getDb()
  expect(db.prepare("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()).toBe('29')
  expect(db.pragma('table_info(calls)')).not.toContainEqual(expect.objectContaining({ name: 'answered_by_name' }))
  addText(db)
  expect(count(db, 'conversations')).toBe(0)
})

test('tables that a newer version has changed are named', () => {
  const onNewer = vi.fn<() => void>()
  const { database } = openOnDisk({ onNewer })
  // The version is compared only while connecting, so the change goes unnoticed until the database
  // is reopened.
  database.getDb().exec("UPDATE meta SET value = '999' WHERE key = 'schema_version'")
  expect(onNewer).not.toHaveBeenCalled()
  database.reopenDatabase()
  expect(onNewer).toHaveBeenCalledOnce()
})

test('opens so that a power cut loses no committed row', () => {
  const db = openOnDisk().database.getDb()
  expect(db.pragma('journal_mode', { simple: true })).toBe('wal')
  // 2 is FULL. Migrations run with NORMAL, and `connect` raises it afterwards, so this also fails
  // if that last step is left out.
  expect(db.pragma('synchronous', { simple: true })).toBe(2)
  expect(db.pragma('foreign_keys', { simple: true })).toBe(1)
})

test('closed practice writes ignore late inserts, but allow deletions and device rows', () => {
  const { getDb, closePracticeWrites, openPracticeWrites, compactDatabase } = createTestDatabase()
  const db = getDb()
  addText(db)
  closePracticeWrites()
  compactDatabase()

  addText(db, 'late')
  // Tries each way in which late work might write: replacing a row, an upsert, an update and plain
  // inserts. The insert into `meta` has one key of the practice and one that isn't, and only "k"
  // may stay, without the whole statement failing.
  db.exec(`INSERT OR REPLACE INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES ('c1', 'x', 'x', 'x');
    INSERT INTO line_sync_state VALUES ('l1', 'x', 1) ON CONFLICT DO UPDATE SET mailbox_cursor = 'x';
    UPDATE messages SET status = 'late';
    INSERT INTO session (practice_id) VALUES ('p1');
    INSERT INTO meta VALUES ('k', 'v'), ('line_feed_newest:l1', 'e1');
    INSERT INTO device_keys (device_id) VALUES ('d1')`)
  expect(db.prepare('SELECT id, status FROM messages').all()).toEqual([{ id: 'm1', status: 'new' }])
  expect(db.prepare('SELECT line_id FROM conversations').pluck().all()).toEqual(['l1'])
  expect(['line_sync_state', 'session', 'device_keys'].map((table) => count(db, table))).toEqual([0, 0, 1])
  expect(db.prepare('SELECT key FROM meta ORDER BY key').pluck().all()).toEqual(['k', 'schema_version'])
  // Deletions must pass while writes are closed, since a purge runs in that state.
  db.exec('DELETE FROM messages')
  expect(count(db, 'messages')).toBe(0)

  openPracticeWrites()
  addText(db, 'new')
  expect(count(db, 'messages')).toBe(1)
})

test('a purge and a compaction leave no client’s number in any of the files, late answers included', () => {
  const { database } = openOnDisk()
  const db = database.getDb()
  addText(db)
  db.exec("INSERT INTO meta VALUES ('people_cursor:p1', '+15125550143'), ('last_sign_in', 'x')")
  // Searches the raw bytes of the database, its journal and the shared-memory file, as deleted
  // rows can linger in free pages. The digits leave out the country code, so they match the number
  // with and without "+1".
  const holdsNumber = () => database.dbFilePaths().some((path) => readFileSync(path).includes('5125550143'))
  // Proves that the search can find the number at all; otherwise the later `false` would mean
  // nothing.
  expect(holdsNumber()).toBe(true)
  database.closePracticeWrites()
  database.purgeLineData({ keepDeviceKeys: true })
  addText(db, 'late')
  database.compactDatabase()
  addText(db, 'later')
  expect(holdsNumber()).toBe(false)
  expect(db.prepare('SELECT key FROM meta ORDER BY key').pluck().all()).toEqual(['last_sign_in', 'schema_version'])

  // Without `keepDeviceKeys` the sign-in goes too, and only the schema's version is left.
  database.purgeLineData()
  expect(db.prepare('SELECT key FROM meta').pluck().all()).toEqual(['schema_version'])
})

test('a recreated database holds only the device rows', () => {
  const { database, file } = openOnDisk()
  const db = database.getDb()
  addText(db)
  // No migration creates `pin_lock`, so the new file can have it only if the snapshot brought the
  // table's definition along.
  db.exec(`CREATE TABLE pin_lock (id INTEGER PRIMARY KEY CHECK (id = 1), pin_hash TEXT NOT NULL, salt BLOB);
    INSERT INTO pin_lock VALUES (1, 'hash', x'00ff');
    INSERT INTO meta VALUES ('people_cursor:p1', 'x'), ('last_sign_in', 'x');
    INSERT INTO device_keys (device_id, created_at) VALUES ('d1', 5)`)
  // The trip through JSON shows that a snapshot can be kept as text: the salt must still come back
  // as the bytes 0 and 255.
  const kept = JSON.parse(JSON.stringify(database.snapshotDeviceRows()))
  database.closePracticeWrites()
  // Two additions that must not make the restore throw: a table with neither definition nor rows,
  // and one that belongs to the practice.
  database.recreateDatabase([
    ...kept,
    { table: 'unlock_attempts', sql: null, rows: [] },
    { table: 'lines', sql: null, rows: [{ id: 'x' }] },
  ])

  const fresh = database.getDb()
  expect(fresh.prepare('SELECT * FROM pin_lock').all()).toEqual([
    { id: 1, pin_hash: 'hash', salt: Buffer.from([0, 255]) },
  ])
  expect(fresh.prepare('SELECT key FROM meta ORDER BY key').pluck().all()).toEqual(['last_sign_in', 'schema_version'])
  expect(fresh.prepare('SELECT device_id, key_id, created_at FROM device_keys').all()).toEqual([
    { device_id: 'd1', key_id: null, created_at: 5 },
  ])
  // Writes were closed before the file was replaced, and the new connection must get the guard as
  // well.
  addText(fresh)
  expect(count(fresh, 'messages')).toBe(0)
  expect(readFileSync(file).includes('5125550143')).toBe(false)
})

test('a full disk fails the write, and writing resumes when there is room', () => {
  const db = openOnDisk().database.getDb()
  const pages = db.pragma('page_count', { simple: true })
  // Forbids the file to grow beyond its present size, which SQLite reports just like a full disk.
  // All 2,000 texts are in one transaction, so those that still fitted are rolled back too.
  db.pragma(`max_page_count = ${String(pages)}`)
  const fill = db.transaction(() => {
    for (let index = 0; index < 2_000; index++) addText(db, `m${index}`)
  })
  expect(fill).toThrow(expect.objectContaining({ code: 'SQLITE_FULL' }))
  expect(count(db, 'messages')).toBe(0)
  db.pragma('max_page_count = 1000000')
  fill()
  expect(count(db, 'messages')).toBe(2_000)
})

test('a sign-out on a full disk removes the texts, and the device rows return with the room', () => {
  const { database, file } = openOnDisk()
  addText(database.getDb())
  database.getDb().exec(`INSERT INTO device_keys (device_id, created_at) VALUES ('d1', 5)`)
  // Migrations need a transaction, so while this lasts no new file can be completed. The store
  // then closes it and keeps the device rows in memory until a later `getDb` succeeds.
  const full = vi.spyOn(Sqlite.prototype, 'transaction').mockImplementation(() => {
    throw new Sqlite.SqliteError('database or disk is full', 'SQLITE_FULL')
  })
  database.purgeLineData({ keepDeviceKeys: true })
  database.compactDatabase()
  expect(readFileSync(file).includes('5125550143')).toBe(false)

  full.mockRestore()
  expect([count(database.getDb(), 'messages'), count(database.getDb(), 'device_keys')]).toEqual([0, 1])
})

test('whatever part of the file is damaged, the session returns only with this computer’s identity, and no unsent text is lost without a word', () => {
  const onReplaced = vi.fn<(isWhole: boolean) => void>()
  const { file, database } = openOnDisk({ onReplaced })
  const db = database.getDb()
  addText(db)
  // A failed outbound text with a file is what the service lacks. It may move to the new database
  // only if the session was rescued as well.
  db.exec(`INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
      VALUES ('unsent', 'c1', 'outbound', x'00', 'failed', 1);
    INSERT INTO text_files VALUES ('f1', 'unsent', 0, x'00');
    INSERT INTO device_keys (device_id, practice_id) VALUES ('d1', 'p1');
    INSERT INTO session (practice_id) VALUES ('p1');
    INSERT INTO meta VALUES ('last_sign_in', '{"sub":"dana","practice_id":"p1"}')`)
  const pages = db
    .prepare<[], number>(
      "SELECT pageno FROM dbstat WHERE name IN ('sqlite_schema', 'session', 'device_keys', 'meta', 'conversations', 'messages', 'text_files', 'voicemails') ORDER BY pageno",
    )
    .pluck()
    .all()
  // Moves the journal into the file first; otherwise the bytes read below would lack the newest
  // rows.
  database.checkpointDatabase()
  database.close()
  const whole = readFileSync(file)
  // Damages every listed page in two ways: overwritten, or with the file cut off before it. Pages
  // count from 1 and have 4096 bytes, so page 3 starts at 8192. The copy keeps `whole` intact for
  // the next round.
  const damages = pages.flatMap((page) => {
    const at = (page - 1) * 4096
    return [Buffer.from(whole).fill(0xff, at, at + 4096), whole.subarray(0, at)]
  })
  const outcomes = damages.map((bytes) => {
    writeFileSync(file, bytes)
    const fresh = database.replaceDamagedDatabase()
    const unsent = "messages WHERE status = 'failed' AND id IN (SELECT message_id FROM text_files)"
    // The flag must be true exactly when the unsent text has arrived together with its file.
    expect(onReplaced).toHaveBeenLastCalledWith(count(fresh, unsent) === 1)
    const found = ['session', 'device_keys', "meta WHERE key = 'last_sign_in'"].map((rows) => count(fresh, rows))
    database.close()
    return found.join('')
  })
  // Without a session the person signs in again, on the computer that the service knows.
  expect([...new Set(outcomes)].toSorted()).toEqual(['000', '011', '111'])
  expect(onReplaced).toHaveBeenCalledWith(true)
})

test('what the service doesn’t have survives a replaced database, and no table or key was forgotten', () => {
  const dropped = new Set(['device_line_pairings', 'seen_message_ids'])
  const tables = registeredTables('practice').filter((name) => !dropped.has(name))
  // A table newly registered for the practice fails here until `CARRIED_TABLES` says what becomes
  // of it.
  expect(Object.keys(CARRIED_TABLES).toSorted()).toEqual(tables.toSorted())
  expect(Object.keys(CARRIED_META_KEYS).toSorted()).toEqual(metaPrefixesOf(['practice']).toSorted())

  const { database } = openOnDisk()
  const db = database.getDb()
  addText(db)
  // Session, device key and sign-in come first because nothing is carried over without them. The
  // added columns are unknown to the new tables and must not cost the rows that have them.
  db.exec(`INSERT INTO session (practice_id) VALUES ('p1');
    INSERT INTO device_keys (device_id, practice_id) VALUES ('d1', 'p1');
    INSERT INTO meta VALUES ('last_sign_in', '{"sub":"dana"}'), ('contact_deleted:x', '5'), ('people_cursor:p1', 'x');
    ALTER TABLE contacts ADD COLUMN of_another_version TEXT;
    ALTER TABLE session ADD COLUMN of_another_version TEXT;
    INSERT INTO contacts (id, phone_norm, created_at, updated_at) VALUES ('a', '1', 1, 1);
    INSERT INTO contact_changes VALUES ('1', 'l1', 1);
    INSERT INTO secure_chat_messages (message_id, session_id, direction, body_enc, timestamp, status)
      VALUES ('s1', 'c1', 'provider', x'00', 1, 'failed');
    INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
      VALUES ('refused', 'c1', 'outbound', x'00', 'rejected', 1)`)
  const fresh = database.replaceDamagedDatabase()
  const kept = [
    'contacts',
    'contact_changes',
    'secure_chat_messages',
    'messages',
    "meta WHERE key LIKE 'contact_deleted%'",
  ]
  expect(kept.map((rows) => count(fresh, rows))).toEqual([1, 1, 1, 1, 1])
  // The inbound text isn't carried, as the service gives it back, so the refused one is the only
  // message.
  expect(fresh.prepare('SELECT id FROM messages').pluck().get()).toBe('refused')
  expect(count(fresh, "meta WHERE key LIKE 'people_cursor%'")).toBe(0)
})

test('a file that was write-protected can be written once that was lifted', () => {
  const { file, database: first } = openOnDisk()
  // Creates the file, since a read-only connection can't.
  first.getDb()
  first.close()
  let readonly = true
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  // `readonly` is looked up at each opening, so changing it affects only the next connection.
  const database = createDatabase({ file: () => file, openFile: (path) => new Sqlite(path, { readonly }), ...log })
  expect(() => addText(database.getDb())).toThrow('readonly database')
  expect(database.reopenDatabase()).toBe(false)
  readonly = false
  expect(database.reopenDatabase()).toBe(true)
  addText(database.getDb())
  database.close()
})
