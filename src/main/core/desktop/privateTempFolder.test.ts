/*
 * Checks on real folders when privateTempFolder uses its own folder in a shared one, and when it
 * falls back to the user data.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { privateTempFolder } from './privateTempFolder.ts'

const me = process.getuid?.() ?? 0

test.each([
  { why: 'gets a folder for this account', uid: me, prepare: () => {}, gives: `kivo-${me}` },
  { why: 'is avoided when another account owns that folder', uid: me + 1, prepare: () => {}, gives: 'data/temp' },
  {
    why: 'is avoided when that folder is a link',
    uid: me,
    // The link leads to a private folder, so only a check of the link itself can turn it down.
    prepare: (own: string) => symlinkSync('data', own),
    gives: 'data/temp',
  },
])('a shared temporary folder $why', ({ uid, prepare, gives }) => {
  const shared = mkdtempSync(join(tmpdir(), 'kivo-test-'))
  onTestFinished(() => rmSync(shared, { recursive: true }))
  // mkdtemp makes a private folder, which would be returned as it is.
  chmodSync(shared, 0o1777)
  mkdirSync(join(shared, 'data'), { mode: 0o700 })
  prepare(join(shared, `kivo-${uid}`))
  expect(privateTempFolder(shared, join(shared, 'data'), uid)).toBe(join(shared, gives))
})
