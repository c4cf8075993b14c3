/*
 * Runs the journal thread against a real file in a temporary folder, first to see the journal
 * arrive in the file, then to see that recreating and compacting don't collide with a running
 * move.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Sqlite from 'better-sqlite3'
import { afterAll, expect, test, vi } from 'vitest'

import { createDatabase } from './databaseStore.ts'
import { createJournalMover } from './journalMover.ts'

const folder = mkdtempSync(join(tmpdir(), 'kivo-journal-'))
const file = join(folder, 'kivo-line.db')
const silent = { info: () => {}, warn: () => {}, error: () => {} }

afterAll(() => rmSync(folder, { recursive: true }))

const FILL = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
  INSERT OR REPLACE INTO meta SELECT 'row:' || i, hex(randomblob(1000)) FROM n`

test('a long journal is moved while the database is used, and a file that follows a deleted one keeps its own', async () => {
  const database = createDatabase({ file: () => file, createMover: createJournalMover, ...silent })
  const fill = () => {
    database.getDb().exec(FILL)
    // The next use notices how much has changed.
    database.getDb()
  }
  fill()
  const before = statSync(file).size
  // A fill writes 2,000 values of 2,000 hex digits, some 4 MB. That is far below the 20,000 pages
  // at which the connection moves the journal itself, so this growth comes from the thread.
  await vi.waitFor(() => expect(statSync(file).size).toBeGreaterThan(before + 2_000_000))

  for (let round = 0; round < 6; round++) {
    fill()
    database.recreateDatabase([])
    database.getDb().exec("INSERT INTO meta VALUES ('written', 'yes')")
    // Waits 0, 5, 10, 0, 5 and 10 ms, to meet the thread at different moments.
    await new Promise((resolve) => setTimeout(resolve, 5 * (round % 3)))
    const reader = new Sqlite(file)
    expect(reader.prepare("SELECT value FROM meta WHERE key = 'written'").pluck().get()).toBe('yes')
    reader.close()
    fill()
    database.compactDatabase()
    expect(statSync(`${file}-wal`).size).toBe(0)
  }
  database.close()
})
