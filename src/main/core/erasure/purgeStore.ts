import type { Database } from 'better-sqlite3'

import type { LogEvent } from '#main/core/logEvent.ts'
import { keptRowsOf, metaPrefixesOf, tableClass } from '#main/core/wipeClasses.ts'

import type { WipeClass } from './purgeRegistry.ts'

export const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`

export function tablesOf(db: Database): string[] {
  return db
    .prepare<[], string>(
      `SELECT name FROM main.sqlite_schema WHERE type = 'table' AND substr(name, 1, 7) <> 'sqlite_' ORDER BY name`,
    )
    .pluck()
    .all()
}

/** Only the columns that this database has: the row may come from the file of another version. */
export function insertRow(
  db: Database,
  clause: 'OR IGNORE' | 'OR REPLACE',
  table: string,
  row: Record<string, unknown>,
) {
  const known = new Set((db.pragma(`table_info(${quoted(table)})`) as { name: string }[]).map(({ name }) => name))
  const columns = Object.keys(row).filter((column) => known.has(column))
  if (columns.length === 0) return
  db.prepare(
    `INSERT ${clause} INTO main.${quoted(table)} (${columns.map(quoted).join(', ')})
      VALUES (${columns.map(() => '?').join(', ')})`,
  ).run(columns.map((column) => row[column]))
}

/** Children before the tables that they refer to. */
function purgeOrder(db: Database, tables: string[]): string[] {
  const parents = new Map(
    tables.toSorted().map((name) => {
      const keys = db.pragma(`foreign_key_list(${quoted(name)})`) as { table: string }[]
      return [name, keys.map((key) => key.table).filter((parent) => parent !== name)] as const
    }),
  )
  const ordered: string[] = []
  while (parents.size > 0) {
    const named = new Set([...parents.values()].flat())
    const ready = [...parents.keys()].filter((name) => !named.has(name))
    // Only tables that refer to each other in a circle are never ready.
    for (const name of ready.length > 0 ? ready : [...parents.keys()]) {
      ordered.push(name)
      parents.delete(name)
    }
  }
  return ordered
}

/** Empties the tables of the classes and deletes their meta keys, in one transaction. Returns the emptied tables. */
export function purgeTables(db: Database, classes: WipeClass[], warn: LogEvent): string[] {
  const tables = tablesOf(db)
  const unregistered = tables.filter((name) => !tableClass(name))
  if (unregistered.length > 0) warn('purge_unregistered_table', { tables: unregistered })
  const targets = purgeOrder(
    db,
    tables.filter((name) => classes.includes(tableClass(name) ?? 'practice')),
  )
  const purge = db.transaction(() => {
    for (const name of targets) {
      const kept = keptRowsOf(name)
      db.exec(`DELETE FROM ${quoted(name)}${kept ? ` WHERE NOT (${kept})` : ''}`)
    }
    if (!tables.includes('meta') || targets.includes('meta')) return
    for (const prefix of metaPrefixesOf(classes)) {
      db.prepare('DELETE FROM meta WHERE substr(key, 1, length(?)) = ?').run(prefix, prefix)
    }
  })
  purge.immediate()
  return targets
}
