import { createDatabase } from './core/database/databaseStore.ts'

/** Loads what a start needs, native code too, and opens an empty database. It never comes near the practice's data. */
export async function checkStart(): Promise<void> {
  const silent = () => {}
  createDatabase({ file: () => ':memory:', info: silent, warn: silent, error: silent }).getDb()
  await Promise.all([import('./startApp.ts'), import('@napi-rs/keyring')])
}
