/*
 * Builds and signs a real release, lets an installed copy of the application find it, and follows
 * the restart into the new version. The key pair made here ties the steps together: the private
 * half goes to the release tool, the public half to the installation and the new build. The
 * release must exist before the service offers its folder, and the offer comes before the launch.
 * The second test skips all this and has the service refuse a request, to see what a version that
 * is too old still shows.
 */
import { execFileSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { refuse } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, serve, soon } from './support/steps.ts'

/**
 * Both installations start from this. The newer one adds its version, platform and update key.
 */
const MANIFEST = { name: 'kivo', type: 'module', main: 'e2e/application.cjs' }

/** Ends what a test has started through another process. */
function endAllOf(folder: string): void {
  // The numeric names in `/proc` are process ids. The temporary folder has a name of its own, so a
  // command line that contains it belongs to this test.
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      if (readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(folder)) process.kill(Number(pid), 'SIGKILL')
    } catch {
      // It has ended by itself.
    }
  }
}

test('version 1 becomes version 2 by itself, and reopens on the same page', async () => {
  const home = mkdtempSync(join(tmpdir(), 'kivo-updates-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  const [folder, newer, feed] = ['kivo', 'newer', 'feed'].map((name) => join(home, name)) as [string, string, string]
  // Node looks for packages in the parent folders too, so this one link serves both `kivo` and
  // `newer`.
  symlinkSync(resolve('node_modules'), join(home, 'node_modules'))
  for (const part of ['bridge', 'renderer', 'e2e', 'icon.png', 'tray.ico', 'trayTemplate.png'])
    cpSync(join('dist', part), join(folder, part), { recursive: true, filter: (path) => !path.endsWith('failures') })
  writeFileSync(join(folder, 'package.json'), JSON.stringify(MANIFEST))
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  // Vitest sets `NODE_ENV` to `test`, and the build would inherit that if it were not replaced
  // here.
  const env = { ...process.env, NODE_ENV: 'production', KIVO_OUT: newer, BUILD_KIVO_VERSION: '2.0.0' }
  execFileSync(process.execPath, ['tools/build.js', 'bridge', 'screens', 'icons', 'e2e'], { stdio: 'inherit', env })
  const updateKey = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
  const builtAs = { version: '2.0.0', platform: 'darwin', arch: process.arch, appId: 'kivo', updateKey }
  writeFileSync(join(newer, 'package.json'), JSON.stringify({ ...MANIFEST, ...builtAs }))
  const key = join(home, 'private.pem')
  writeFileSync(key, privateKey.export({ type: 'pkcs8', format: 'pem' }))
  const release = { built: newer, out: feed, key, channel: 'mac', version: '2.0.0', notes: '- Quieter nights' }
  // Each entry becomes one argument, such as `--version=2.0.0`. No shell is involved, so the
  // spaces in the notes don't split them.
  const options = Object.entries(release).map(([name, value]) => `--${name}=${value}`)
  execFileSync(process.execPath, ['tools/release.js', ...options])

  const service = await serve()
  service.offerReleases(feed)
  const kivo = await launchKivo({ service, installation: { folder, updateKey } })
  // Vitest runs these hooks in reverse order, so the processes end before the folder they run from
  // is removed.
  onTestFinished(() => endAllOf(folder))
  const page = await signIn(kivo)
  await page.getByText('Kivo 2.0.0 is ready').waitFor()
  await page.getByText('Quieter nights.').waitFor()
  // Leaves the first page before the restart. Otherwise the heading at the end would not show that
  // the page was remembered.
  await go(page, '/contacts')
  await page.waitForURL(/contacts/)
  await button(page, 'Restart now').click()

  // The old page goes away with the old process, so each try asks for the screen again. A try that
  // falls into the restart fails and is repeated after 500 ms.
  const next = await vi.waitFor(
    async () => {
      const screen = await kivo.screen()
      expect(await run(screen, 'updater.getStatus()')).toMatchObject({ currentVersion: '2.0.0' })
      return screen
    },
    { ...soon, interval: 500 },
  )
  await next.getByPlaceholder('Password').fill(PASSWORD)
  await next.keyboard.press('Enter')
  await next.getByRole('heading', { name: 'Contacts', exact: true }).waitFor()
})

test('a version that the service refuses leads to the update, and 911 stays within reach', async () => {
  const { page, service } = await atTheDesk()
  const refused = refuse(426, 'UPGRADE_REQUIRED', { min_version: '9.0.0' })
  service.router.fail('GET /practice/users', { kind: 'answer', answer: refused })
  // The call only has to bring the refusal to the application. Its own rejection is expected and
  // dropped.
  await run(page, 'users.list()').catch(() => {})
  const gate = page.getByRole('dialog', { name: 'Update Kivo' })
  await gate.getByText('You need version 9.0.0 or newer.', { exact: false }).waitFor()
  await button(page, 'Download Kivo').waitFor()
  // One button inside the dialog after Escape shows two things: the key has not closed the dialog,
  // and 911 can still be reached from it.
  await page.keyboard.press('Escape')
  expect(await gate.getByRole('button', { name: /911/ }).count()).toBe(1)
})
