/*
 * Checks that a file is written only for the session that began the save, and only while the
 * screens are unlocked. Each test replaces the shell's dialog with a function and
 * `untilUnlocked.run` with a spy, then compares the answer with what lies in a temporary folder. A
 * `run` that gives false stands for screens that weren't locked, true for a wait that ended in an
 * unlock.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { untilUnlocked } from '#main/core/lateBound.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { installTestRuntime } from '#main/core/testRuntime.ts'

import { startSaving } from './startSaving.ts'

const file = { title: 'Save receipt', name: 'Receipt.pdf', bytes: Buffer.from('%PDF') }

let folder = ''
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kivo-test-'))
  vi.spyOn(untilUnlocked, 'run').mockResolvedValue(false)
})
afterEach(() => rm(folder, { recursive: true }))

// Raising the epoch before the dialog means it is never shown; raising it during the dialog means
// the chosen path is dropped.
test.each([
  { when: 'while the file is fetched', whileFetching: sessionEpoch.raise, whileChoosing: () => {}, dialogs: 0 },
  { when: 'while the dialog is open', whileFetching: () => {}, whileChoosing: sessionEpoch.raise, dialogs: 1 },
])('nothing is saved after a sign-out $when', async ({ whileFetching, whileChoosing, dialogs }) => {
  let asked = 0
  const chooseSavePath = async () => {
    asked += 1
    whileChoosing()
    return join(folder, 'Receipt.pdf')
  }
  installTestRuntime({ shell: { chooseSavePath } })
  // The session is remembered here, so a change between this call and `save` counts.
  const save = startSaving()
  whileFetching()
  expect(await save(file)).toEqual({ canceled: true })
  expect([asked, await readdir(folder)]).toEqual([dialogs, []])
})

test('a file whose place is chosen while the screens are locked is written after the unlock', async () => {
  let whileLocked: string[] | undefined
  const chooseSavePath = async () => {
    // Set only once the dialog is open, so that the folder is read in the wait between the choice
    // and the write.
    vi.spyOn(untilUnlocked, 'run').mockImplementation(async () => {
      whileLocked = await readdir(folder)
      return true
    })
    return join(folder, 'Receipt.pdf')
  }
  installTestRuntime({ shell: { chooseSavePath } })
  await startSaving()(file)
  expect([whileLocked, await readdir(folder)]).toEqual([[], ['Receipt.pdf']])
})

test('a save dialog that a lock has closed comes again after the unlock, and one that was cancelled doesn’t', async () => {
  const answers = [null, join(folder, 'Receipt.pdf'), null]
  installTestRuntime({ shell: { chooseSavePath: async () => answers.shift() ?? null } })
  // The first null is followed by true, so the dialog comes again; the last null is followed by
  // false, so it stays cancelled.
  vi.spyOn(untilUnlocked, 'run').mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  expect(await startSaving()(file)).toEqual({ path: join(folder, 'Receipt.pdf') })
  expect(await startSaving()(file)).toEqual({ canceled: true })
})

test('where a lock can’t close the dialog, it proposes no name that somebody else gave the file', async () => {
  const proposed: unknown[] = []
  const chooseSavePath = async ({ neutralName }: { neutralName: string }) => (proposed.push(neutralName), null)
  installTestRuntime({ shell: { chooseSavePath } })
  await startSaving()({ ...file, name: 'Maya Chen.pdf' })
  await startSaving()({ ...file, isNeutral: true })
  expect(proposed).toEqual(['Kivo file.pdf', 'Receipt.pdf'])
})
