import type { Database } from 'better-sqlite3'

import { quietly } from '#main/core/async/quietly.ts'
import { insertRow, quoted, tablesOf } from '#main/core/erasure/purgeStore.ts'
import { LAST_SIGN_IN } from '#main/core/session/signInMemory.ts'
import { metaKeyClass, tableClass } from '#main/core/wipeClasses.ts'

type Value = null | string | number | bigint | Buffer
type Cell = null | string | number | { b64: string }

/** This computer's own rows as plain JSON, so that they can wait in a file while the database is made anew. */
export type DeviceRowSnapshot = { table: string; sql: string | null; rows: Record<string, Cell>[] }[]

function toCell(value: Value): Cell {
  if (Buffer.isBuffer(value)) return { b64: value.toString('base64') }
  return typeof value === 'bigint' ? Number(value) : value
}

function fromCell(cell: Cell): Value {
  return cell !== null && typeof cell === 'object' ? Buffer.from(cell.b64, 'base64') : cell
}

const isDeviceMeta = (key: unknown) =>
  typeof key === 'string' && key !== 'schema_version' && metaKeyClass(key) === 'device'

function snapshotOf(db: Database, table: string): DeviceRowSnapshot[number] {
  const statementOf = db.prepare<[string], string>(
    `SELECT sql FROM main.sqlite_schema WHERE type = 'table' AND name = ?`,
  )
  return {
    table,
    sql: statementOf.pluck().get(table) ?? null,
    rows: db
      .prepare<[], Record<string, Value>>(`SELECT * FROM main.${quoted(table)}`)
      .all()
      .filter((row) => table !== 'meta' || isDeviceMeta(row.key))
      .map((row) => Object.fromEntries(Object.entries(row).map(([column, value]) => [column, toCell(value)]))),
  }
}

const deviceTablesOf = (db: Database) => tablesOf(db).filter((name) => tableClass(name) === 'device')

export const snapshotDeviceRows = (db: Database): DeviceRowSnapshot =>
  deviceTablesOf(db).map((table) => snapshotOf(db, table))

/** With this, SQLite reads a damaged file that is shorter than its header says. */
export const readShortFile = (db: Database) => quietly(() => db.unsafeMode().pragma('writable_schema = ON'))

/** Whatever can still be read of the device tables, and of the `others`, in a damaged database. */
export function rescueRows(db: Database, others: string[] = []): DeviceRowSnapshot {
  readShortFile(db)
  const tables = [...(quietly(() => deviceTablesOf(db)) ?? []), ...others]
  return tables.flatMap((table) => quietly(() => snapshotOf(db, table)) ?? [])
}

/**
 * Whether a rescue brought back who this computer is. If only the session came back, the computer would register as a new
 * one, and wait for an approval that it alone could give.
 */
export function knowsThisComputer(rescued: DeviceRowSnapshot): boolean {
  const rowsOf = (name: string) => rescued.find(({ table }) => table === name)?.rows ?? []
  return rowsOf('device_keys').length > 0 && rowsOf('meta').some(({ key }) => key === LAST_SIGN_IN)
}

/** Writes back the rows of the device tables and of the `others`: all of them or none. */
export function restoreDeviceRows(db: Database, keep: DeviceRowSnapshot, others: string[] = []): void {
  const present = new Set(tablesOf(db))
  const restore = db.transaction(() => {
    for (const { table, sql, rows } of keep) {
      if (tableClass(table) !== 'device' && !others.includes(table)) continue
      if (!present.has(table)) {
        // The snapshot may come from a file: one statement that makes a table, and no other.
        if (!sql?.startsWith('CREATE TABLE ')) continue
        db.prepare(sql).run()
      }
      for (const row of rows) {
        if (table === 'meta' && !isDeviceMeta(row.key)) continue
        const values = Object.entries(row).map(([column, cell]) => [column, fromCell(cell)])
        insertRow(db, 'OR REPLACE', table, Object.fromEntries(values) as Record<string, Value>)
      }
    }
  })
  restore()
}
