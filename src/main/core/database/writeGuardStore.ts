import type { Database } from 'better-sqlite3'

import { quoted, tablesOf } from '#main/core/erasure/purgeStore.ts'
import { metaPrefixesOf, tableClass } from '#main/core/wipeClasses.ts'

// The guard's triggers are temporary: they belong to the connection and nothing of them is stored.
const PREFIX = 'kivo_wipe_guard_'

/**
 * From now on, inserts and updates of practice and session rows succeed without writing anything. That goes for their
 * meta keys, too: a late note that a feed has been read would keep the next sign-in from reading it.
 */
export function installWriteGuard(db: Database): void {
  const guarded = tablesOf(db).filter((name) => tableClass(name) !== 'device')
  for (const table of guarded) guard(db, table)
  const ofPractice = metaPrefixesOf(['practice', 'session']).map((prefix) => `instr(NEW.key, '${prefix}') = 1`)
  guard(db, 'meta', `WHEN ${ofPractice.join(' OR ')}`)
}

function guard(db: Database, table: string, when = ''): void {
  for (const [kind, event] of [
    ['ins', 'INSERT'],
    ['upd', 'UPDATE'],
  ]) {
    db.exec(
      `CREATE TEMP TRIGGER IF NOT EXISTS ${quoted(`${PREFIX}${kind}_${table}`)}
        BEFORE ${event} ON main.${quoted(table)} ${when} BEGIN SELECT RAISE(IGNORE); END`,
    )
  }
}

export function removeWriteGuard(db: Database): void {
  const triggers = db
    .prepare<[number, string], string>(
      `SELECT name FROM temp.sqlite_schema WHERE type = 'trigger' AND substr(name, 1, ?) = ?`,
    )
    .pluck()
    .all(PREFIX.length, PREFIX)
  for (const name of triggers) db.exec(`DROP TRIGGER temp.${quoted(name)}`)
}
