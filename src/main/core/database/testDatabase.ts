import Sqlite from 'better-sqlite3'

import { createDatabase } from './databaseStore.ts'

const silent = () => {}
const inMemory = { file: () => ':memory:', info: silent, warn: silent, error: silent }

let migrated: Buffer | undefined

/** A database of its own for one test, in memory and with the current schema. Running every migration takes 20 times as long. */
export function createTestDatabase() {
  const template = (migrated ??= createDatabase(inMemory).getDb().serialize())
  return createDatabase({ ...inMemory, openFile: () => new Sqlite(template) })
}
