/*
 * Lets twenty launches compete for one folder and checks that one becomes the instance while the
 * other nineteen hand it their arguments.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { claimInstance } from './oneInstance.ts'

test('of many simultaneous launches one starts, and receives the arguments of all others', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'kivo-instance-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // What a killed instance and a failing disk leave behind.
  await writeFile(join(folder, 'instance.sock'), '')
  // This is no database, so a first try at the lock fails and empties the file; a later try can
  // then take it.
  await writeFile(join(folder, 'instance.lock'), 'damaged '.repeat(100))

  const heard: string[] = []
  const launch = (_: unknown, index: number) =>
    claimInstance({ folder, platform: 'linux', onLaunch: (args) => heard.push(...args), log: () => {} }, [
      `kivo://home/${index}`,
    ])
  const outcomes = await Promise.all(Array.from({ length: 20 }, launch))
  expect(outcomes.filter((outcome) => outcome === 'first')).toHaveLength(1)
  // Each launch sends a link with its own number, so nineteen different ones mean that none was
  // lost.
  expect(new Set(heard).size).toBe(19)
})
