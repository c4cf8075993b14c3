// Run by storageKill.test.ts, which ends this process in the middle of its work.
import { writeSync } from 'node:fs'
import { join } from 'node:path'

import Sqlite from 'better-sqlite3'

import { classesFor } from '#main/core/erasure/purgeRegistry.ts'
import { purgeTables } from '#main/core/erasure/purgeStore.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'

import { createDatabase, runMigrations } from './databaseStore.ts'
import { MIGRATIONS } from './migrations/migrations.ts'

const [task = '', folder = ''] = process.argv.slice(2)

/**
 * Writes synchronously, so the word is out before the thread blocks. Nothing else holds the number
 * it waits on, so the process stays at this point until it is killed, even inside an SQL
 * statement.
 */
function waitForTheEnd(): null {
  writeSync(1, 'middle')
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0)
  return null
}

const db = new Sqlite(join(folder, 'kivo-line.db'))
db.function('wait_for_the_end', waitForTheEnd)

if (task === 'migration') {
  runMigrations(
    db,
    MIGRATIONS.map((migration) => ({
      ...migration,
      run: (handle) => {
        migration.run?.(handle)
        // Stops after the step's own changes, but before `runMigrations` gets control back.
        if (migration.version === 36) waitForTheEnd()
      },
    })),
  )
}

if (task === 'purge') {
  // A temporary trigger belongs to this connection and leaves no trace in the file. It fires
  // before the first conversation is deleted, so there must be one.
  db.exec('CREATE TEMP TRIGGER middle BEFORE DELETE ON conversations BEGIN SELECT wait_for_the_end(); END')
  purgeTables(db, classesFor('signout'), () => {})
}

if (task === 'write') {
  // Without a `COMMIT`, both deletes are still pending when the process ends.
  db.exec(`BEGIN; DELETE FROM messages; DELETE FROM conversations; SELECT wait_for_the_end()`)
}

// It opens the damaged file, its successor, and the damaged file again.
const opening = /^replacement (\d)$/.exec(task)?.[1]
if (opening) {
  db.close()
  let left = Number(opening)
  const openFile = (path: string) => {
    // With `replacement 2`, the first opening goes through and the second stops before the file is
    // touched.
    left -= 1
    if (left === 0) waitForTheEnd()
    return new Sqlite(path)
  }
  const silent = { info: () => {}, warn: () => {}, error: () => {} }
  createDatabase({ file: () => join(folder, 'kivo-line.db'), openFile, ...silent }).replaceDamagedDatabase()
}

async function rewriteForever(): Promise<never> {
  for (;;) await writePrivateFile(join(folder, 'state.json'), 'n'.repeat(8_000_000))
}

if (task === 'file') {
  writeSync(1, 'middle')
  void rewriteForever()
}
