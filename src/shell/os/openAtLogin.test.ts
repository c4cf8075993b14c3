/*
 * Checks against real files in a temporary home that starting at login can be switched on and off,
 * and that a Linux desktop finds the application for its links. The platform is replaced in the
 * system object, so the macOS case can run elsewhere too: it only writes and reads a file.
 */
import { execFileSync } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { openAtLogin } from './openAtLogin.ts'
import { forgetScheme, registerSchemes } from './registerSchemes.ts'
import { thisSystem } from './system.ts'

/**
 * The second argument holds a space, quotation marks, a percent sign and a dollar sign, which a
 * desktop entry must escape.
 */
const app = { name: 'Kivo', id: 'kivo', icon: '', command: ['/usr/bin/node', '/opt/Kivo "one"/100%/$run'] }

async function emptyHome() {
  const home = await mkdtemp(join(tmpdir(), 'kivo-home-'))
  onTestFinished(() => rm(home, { recursive: true }))
  vi.stubEnv('HOME', home)
  // With these unset, the paths fall back to folders under the temporary home.
  for (const name of ['XDG_CONFIG_HOME', 'XDG_DATA_HOME']) vi.stubEnv(name, undefined)
  return home
}

test.each(['linux', 'darwin'] as const)('starts with the session on %s only while asked to', async (platform) => {
  const system = { ...thisSystem, platform, home: await emptyHome() }
  expect(await openAtLogin(system, app)).toBe(false)
  expect(await openAtLogin(system, app, true)).toBe(true)
  expect(await openAtLogin(system, app)).toBe(true)
  expect(await openAtLogin(system, app, false)).toBe(false)
})

test('a Linux desktop starts the application for its links, until it forgets a scheme', async () => {
  const home = await emptyHome()
  const system = { ...thisSystem, platform: 'linux', home } as const
  await registerSchemes(system, app, ['kivo', 'old'])
  const other = { ...app, id: 'other' }
  // Another application can't forget a scheme that this one holds; its holder can, but only once.
  expect([await forgetScheme(system, other, 'old'), await forgetScheme(system, app, 'old')]).toEqual([false, true])
  expect(await forgetScheme(system, app, 'old')).toBe(false)
  const chosen = execFileSync('xdg-mime', ['query', 'default', 'x-scheme-handler/kivo'], { encoding: 'utf8' })
  const entry = await readFile(join(home, '.local/share/applications', chosen.trim()), 'utf8')
  // Escaped twice, a quotation mark or dollar sign ends up behind two backslashes in the file, and
  // % is doubled. The first argument needs no quotation marks and has none.
  expect(entry).toContain('Exec=/usr/bin/node "/opt/Kivo \\\\"one\\\\"/100%%/\\\\$run" %u\n')
})
