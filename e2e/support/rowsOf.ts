import { join } from 'node:path'

import Sqlite from 'better-sqlite3'

import type { Kivo } from './signIn.ts'

/** Counts the rows of a table while the application runs, locked or not. */
export function rowsOf(kivo: Kivo, table: string): number {
  const db = new Sqlite(join(kivo.userData(), 'kivo-line.db'), { readonly: true })
  try {
    return db.prepare<[], number>(`SELECT COUNT(*) FROM ${table}`).pluck().get() ?? 0
  } finally {
    db.close()
  }
}
