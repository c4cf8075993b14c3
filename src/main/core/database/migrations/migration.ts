import type { Database } from 'better-sqlite3'

/** Once released, a migration is never edited: databases out there have run it as it was. */
export interface Migration {
  version: number
  statements?: string[]
  /** Runs after the statements. */
  run?: (db: Database) => void
}

/** All names and definitions are constants in the migrations. */
export function addColumnIfMissing(db: Database, table: string, column: string, definition: string): void {
  const columns = db.pragma(`table_info(${table})`) as { name: string }[]
  if (columns.some(({ name }) => name === column)) return
  db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`)
}

/** A step that adds the columns of a table that it still lacks, in the order given. */
export function add(table: string, columns: Record<string, string>): (db: Database) => void {
  return (db) => {
    for (const [column, definition] of Object.entries(columns)) addColumnIfMissing(db, table, column, definition)
  }
}
