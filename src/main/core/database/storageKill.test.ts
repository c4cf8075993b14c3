/*
 * Kills child processes in the middle of storage work and checks what their files hold afterwards.
 * The child script is bundled once into a temporary folder; killDuring starts it with a task and a
 * folder, and waits for its first output before the kill. The database tests then open the same
 * file through createDatabase and look at its rows, while the last test reads a plain state file.
 * The folder is shared, so each database test makes its own inside it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Sqlite from 'better-sqlite3'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import { writePrivateFile } from '#main/core/writePrivateFile.ts'

import { createDatabase, runMigrations } from './databaseStore.ts'
import { META_TABLE } from './migrations/from01.ts'
import { MIGRATIONS } from './migrations/migrations.ts'

const folder = mkdtempSync(join(tmpdir(), 'kivo-kill-'))
const silent = { info: () => {}, warn: () => {}, error: () => {} }

beforeAll(async () => {
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      ssr: 'src/main/core/database/killedChild.ts',
      outDir: folder,
      target: 'node20',
      rolldownOptions: { output: { format: 'cjs', entryFileNames: '[name].cjs' } },
    },
  })
})

afterAll(() => rmSync(folder, { recursive: true }))

/** Resolves when the process has been killed in the middle of the task. */
async function killDuring(task: string, inFolder: string, after = 0): Promise<void> {
  // The bundle lies outside the project, so NODE_PATH shows it where to find packages that weren't
  // bundled.
  const child = spawn(process.execPath, [join(folder, 'killedChild.cjs'), task, inFolder], {
    env: { ...process.env, NODE_PATH: join(process.cwd(), 'node_modules') },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The first output is the sign that the task is under way; a kill before it could come too early
  // to prove anything.
  await once(child.stdout, 'data')
  await new Promise((resolve) => setTimeout(resolve, after))
  // SIGKILL can't be caught, so the child gets no chance to tidy up.
  child.kill('SIGKILL')
  await once(child, 'exit')
}

// Starting from 30 leaves steps 31 to 58 to be run; the other tasks start with the current schema.
test.each([
  { task: 'migration', from: 30 },
  { task: 'purge', from: MIGRATIONS.length },
  { task: 'write', from: MIGRATIONS.length },
])('a process killed in the middle of a $task loses no row', async ({ task, from }) => {
  const own = mkdtempSync(join(folder, 'database-'))
  const file = join(own, 'kivo-line.db')
  const before = new Sqlite(file)
  before.pragma('journal_mode = WAL')
  before.exec(META_TABLE)
  runMigrations(
    before,
    MIGRATIONS.filter(({ version }) => version <= from),
  )
  before.exec(`INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES ('c1', 'l1', '1', '1');
    INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
      VALUES ('m1', 'c1', 'inbound', x'00', 'new', 1)`)
  before.close()

  await killDuring(task, own)

  const database = createDatabase({ file: () => file, ...silent })
  const db = database.getDb()
  expect(
    db.prepare('SELECT count(*) FROM messages JOIN conversations ON conversation_id = conversations.id').pluck().get(),
  ).toBe(1)
  // Opening the database again has to finish the steps that the kill cut off.
  expect(db.prepare("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()).toBe(
    String(MIGRATIONS.length),
  )
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
  database.close()
})

test.each(['replacement 2', 'replacement 3'])(
  'a process killed in the middle of a %s of a damaged database loses no unsent text',
  async (task) => {
    const own = mkdtempSync(join(folder, 'database-'))
    const onReplaced = vi.fn<(isWhole: boolean) => void>()
    const database = createDatabase({ file: () => join(own, 'kivo-line.db'), onReplaced, ...silent })
    database.getDb().exec(`INSERT INTO device_keys (device_id, practice_id) VALUES ('d1', 'p1');
      INSERT INTO session (practice_id) VALUES ('p1');
      INSERT INTO meta VALUES ('last_sign_in', '{"sub":"dana","practice_id":"p1"}');
      INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm) VALUES ('c1', 'l1', '1', '1');
      INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
        VALUES ('m1', 'c1', 'outbound', x'00', 'failed', 1)`)
    database.close()

    await killDuring(task, own)

    // The second start shows that the rescued text is stored for good and that nothing is replaced
    // again.
    for (let start = 0; start < 2; start++) {
      // A join without conditions: one row in each table gives ['m1'], and an empty session or
      // device_keys would give [].
      const rows = database.getDb().prepare('SELECT messages.id FROM messages, session, device_keys').pluck().all()
      expect(rows).toEqual(['m1'])
      database.close()
    }
    expect(onReplaced.mock.calls).toEqual([[true]])
  },
)

test('a state file is the old one or the new one, whole, and private', async () => {
  const file = join(folder, 'state.json')
  writeFileSync(file, 'old')
  // Both calls start at once, yet the later one has to win.
  await Promise.all([writePrivateFile(file, 'older'), writePrivateFile(file, 'old')])
  expect(readFileSync(file, 'utf8')).toBe('old')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  for (const after of [0, 5, 15, 40]) {
    await killDuring('file', folder, after)
    // 3 bytes are 'old', 8,000,000 the child's content; any other size is a torn file.
    expect([3, 8_000_000]).toContain(statSync(file).size)
  }
  await writePrivateFile(file, 'newer')
  expect(readFileSync(file, 'utf8')).toBe('newer')
})
