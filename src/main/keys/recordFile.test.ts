/*
 * Runs the record file on real files in a fresh temporary folder per test, checking that
 * overlapping updates build on each other, that damaged content is set aside, and that a read
 * error rejects.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { createRecordFile } from './recordFile.ts'
import { createRootPins } from './signing/signingFiles.ts'

let folder: string
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'kivo-records-'))))
afterEach(() => rm(folder, { recursive: true }))

test('two concurrent pins are both kept, and so are other practices’', async () => {
  const file = join(folder, 'pins.json')
  await writeFile(file, JSON.stringify({ willow: { sam: 'k0' } }))
  const pins = createRootPins(
    createRecordFile(
      () => file,
      'pins',
      () => {},
    ),
  )
  // The change extends the pins it is given, so if both updates loaded the file before either
  // wrote, the later write would drop the other's pin.
  const pin = (sub: string) => pins.update('harbor', (known) => ({ pins: new Map([...known, [sub, `k-${sub}`]]) }))
  await Promise.all([pin('dana'), pin('robin')])
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({
    willow: { sam: 'k0' },
    harbor: { dana: 'k-dana', robin: 'k-robin' },
  })
})

test('a damaged file is kept as a backup, and an unreadable one is left alone', async () => {
  const file = join(folder, 'pins.json')
  const events: string[] = []
  await writeFile(file, '{"willow":{"sam":')
  const records = createRecordFile(
    () => file,
    'pins',
    (event) => events.push(event),
  )
  // Loading the cut-off JSON renames it to ".bad", then this update writes a valid file, so the
  // reads below add no second event.
  await records.update('harbor', () => 'new')
  expect([await records.read('willow'), await records.read('harbor')]).toEqual([undefined, 'new'])
  expect(await readFile(`${file}.bad`, 'utf8')).toBe('{"willow":{"sam":')
  expect(events).toEqual(['pins_damaged'])
  // Reading a folder fails with EISDIR, not ENOENT, so it doesn't count as an empty file.
  await expect(
    createRecordFile(
      () => folder,
      'pins',
      () => {},
    ).update('harbor', () => 'new'),
  ).rejects.toThrow('EISDIR')
})
