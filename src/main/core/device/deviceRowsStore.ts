import type { Database } from 'better-sqlite3'

import { quoted, tablesOf } from '#main/core/erasure/purgeStore.ts'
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

export function snapshotDeviceRows(db: Database): DeviceRowSnapshot {
  const statementOf = db
    .prepare<[string], string>(`SELECT sql FROM main.sqlite_schema WHERE type = 'table' AND name = ?`)
    .pluck()
  return tablesOf(db)
    .filter((name) => tableClass(name) === 'device')
    .map((table) => ({
      table,
      sql: statementOf.get(table) ?? null,
      rows: db
        .prepare<[], Record<string, Value>>(`SELECT * FROM main.${quoted(table)}`)
        .all()
        .filter((row) => table !== 'meta' || isDeviceMeta(row.key))
        .map((row) => Object.fromEntries(Object.entries(row).map(([column, value]) => [column, toCell(value)]))),
    }))
}

/** Writes the rows back: all of them or none. */
export function restoreDeviceRows(db: Database, keep: DeviceRowSnapshot): void {
  const present = new Set(tablesOf(db))
  const restore = db.transaction(() => {
    for (const { table, sql, rows } of keep) {
      if (tableClass(table) !== 'device') continue
      if (!present.has(table)) {
        // The snapshot may come from a file: one statement that makes a table, and no other.
        if (!sql?.startsWith('CREATE TABLE ')) continue
        db.prepare(sql).run()
      }
      for (const row of rows) {
        const columns = Object.keys(row)
        if (columns.length === 0 || (table === 'meta' && !isDeviceMeta(row.key))) continue
        const places = columns.map(() => '?').join(', ')
        db.prepare(
          `INSERT OR REPLACE INTO main.${quoted(table)} (${columns.map(quoted).join(', ')}) VALUES (${places})`,
        ).run(Object.values(row).map(fromCell))
      }
    }
  })
  restore()
}
