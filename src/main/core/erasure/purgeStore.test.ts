import { mkdirSync, mkdtempSync, existsSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { EMAIL_DRAFTS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'

import { purgeFiles } from './purgeFiles.ts'
import { classesFor, createPurgeRegistry } from './purgeRegistry.ts'
import { purgeTables } from './purgeStore.ts'

test('a purge empties child tables before their parents, and unregistered tables too', () => {
  const db = createTestDatabase().getDb()
  db.exec(`CREATE TABLE forgotten (id TEXT); INSERT INTO forgotten VALUES ('x');
    INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, created_at)
      VALUES ('c1', 'l1', 'inbound', '1', '2', 'voicemail', 1);
    INSERT INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce) VALUES ('v1', 'c1', '', '')`)
  const warn = vi.fn<LogEvent>()
  const emptied = purgeTables(db, classesFor('signout'), warn)
  expect(emptied.slice(-2)).toEqual(['calls', 'conversations'])
  expect(emptied.slice(0, -2)).toEqual(emptied.slice(0, -2).toSorted())
  expect(emptied).not.toContain('meta')
  expect(emptied).not.toContain('device_keys')
  expect(db.prepare('SELECT count(*) FROM forgotten').pluck().get()).toBe(0)
  expect(warn).toHaveBeenCalledWith('purge_unregistered_table', { tables: ['forgotten'] })
})

test('a purge that fails halfway leaves every row', () => {
  const db = createTestDatabase().getDb()
  db.exec(`INSERT INTO callback_requests (id, line_id, created_at) VALUES ('r1', 'l1', 1);
    INSERT INTO session (practice_id) VALUES ('p1');
    CREATE TEMP TRIGGER refuse BEFORE DELETE ON session BEGIN SELECT RAISE(ABORT, 'refused'); END`)
  expect(() => purgeTables(db, ['practice', 'session'], () => {})).toThrow('refused')
  expect(db.prepare('SELECT count(*) FROM callback_requests').pluck().get()).toBe(1)
})

test('files of a class go with their half-written copies, and a failing hook stops nothing', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'kivo-purge-'))
  const temp = join(userData, 'temp')
  mkdirSync(join(temp, 'kivo-attachments'), { recursive: true })
  const gone = ['forms-drafts.json', 'emergency-reports.json.tmp', 'temp/kivo-attachments/scan.pdf']
  for (const name of [...gone, 'local-settings.json']) writeFileSync(join(userData, name), 'x')
  const hook = vi.fn<() => void>()
  const removers = [
    onFilePurged(EMAIL_DRAFTS_FILE, () => {
      throw new Error('hook')
    }),
    onFilePurged(EMAIL_DRAFTS_FILE, hook),
  ]
  const warn = vi.fn<LogEvent>()
  await purgeFiles({ classes: classesFor('revoke'), folders: { userData, temp }, warn })
  expect(gone.filter((name) => existsSync(join(userData, name)))).toEqual([])
  expect(existsSync(join(userData, 'local-settings.json'))).toBe(true)
  expect(hook).toHaveBeenCalledOnce()
  expect(warn.mock.calls).toEqual([['purge_file_hook_failed', { file: EMAIL_DRAFTS_FILE, error: 'Error: hook' }]])

  for (const remove of removers) remove()
  await purgeFiles({ classes: ['practice'], folders: { userData, temp }, warn })
  expect(hook).toHaveBeenCalledOnce()
  rmSync(userData, { recursive: true })
})

test('a name can’t be registered with two wipe classes', () => {
  const registry = createPurgeRegistry()
  registry.registerFile('drafts.json', 'practice')
  registry.registerFile('drafts.json', 'practice')
  expect(() => registry.registerFile('drafts.json', 'device')).toThrow('purge_registry_conflict:file:drafts.json')
  registry.table('practice', 'CREATE TABLE IF NOT EXISTS notes (id TEXT)')
  expect(() => registry.registerTable('notes', 'session')).toThrow('purge_registry_conflict:table:notes')
  expect(() => registry.table('practice', 'CREATE TABLE notes (id TEXT)')).toThrow('purge_registry_no_table_name')
  expect(() => registry.registerMetaKeys('', 'practice')).toThrow('purge_registry_empty_meta_prefix')
  expect(() => registry.onFilePurged('other.json', () => {})).toThrow('purge_registry_unknown_file:other.json')
})
