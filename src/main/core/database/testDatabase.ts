import { createDatabase } from './databaseStore.ts'

const silent = () => {}

/** A database of its own for one test, in memory and with the current schema. */
export function createTestDatabase() {
  return createDatabase({ file: () => ':memory:', info: silent, warn: silent, error: silent })
}
