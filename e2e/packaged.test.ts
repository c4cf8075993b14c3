/*
 * Builds the app into the home folder of a separate desktop session, launches it from there and
 * watches its windows from outside. The steps form one chain of launch, closing, second launch and
 * quitting, and each relies on the state that the one before has left.
 */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { expect, onTestFinished, test, vi } from 'vitest'

import { startOwnSession } from '#shell/os/ownSession.ts'

import { startScreen } from './support/screen.ts'
import { soon } from './support/steps.ts'

test('the built folder runs by itself, takes no build setting at launch, and is not lost without a tray', async () => {
  const session = await startOwnSession({ keychain: true })
  onTestFinished(session.stop)
  const home = session.env.HOME
  await promisify(execFile)('npm', ['run', 'build', '--', '--out', home])
  const { environment, windows, close } = await startScreen()

  let errors = ''
  function launch(more: Record<string, string> = {}) {
    const env = { ...process.env, ...session.env, ...environment, XDG_CONFIG_HOME: home, TMPDIR: home, ...more }
    const kivo = spawn(process.execPath, [join(home, 'kivo')], { cwd: home, env, stdio: ['ignore', 'ignore', 'pipe'] })
    kivo.stderr.on('data', (text: Buffer) => (errors += text.toString()))
    onTestFinished(() => void kivo.kill('SIGKILL'))
    return kivo
  }
  // Compares the whole list, so it also demands that there is exactly one window.
  const isMinimized = (expected: boolean) =>
    vi.waitFor(
      async () => expect((await windows()).map(({ states }) => states.includes('HIDDEN'))).toEqual([expected]),
      soon,
    )

  // Neither setting may take effect: the data must appear under Kivo, and no folder named Other.
  const kivo = launch({ BUILD_KIVO_APP_NAME: 'Other', KIVO_DATA: join(home, 'Other') })
  await isMinimized(false)
  await vi.waitFor(() => expect(existsSync(join(home, 'Kivo/kivo-line.db'))).toBe(true), soon)
  expect(existsSync(join(home, 'Other'))).toBe(false)
  // Node normally answers this signal by opening its debugger and saying so on stderr, which the
  // last check rules out.
  kivo.kill('SIGUSR1')

  // A window that is closed before its page has loaded comes back, so close until it stays away.
  await vi.waitFor(
    async () => {
      await close('Kivo')
      expect((await windows())[0]?.states).toContain('HIDDEN')
    },
    { ...soon, interval: 2000 },
  )
  // The second launch ends by itself with code 0, and the first one's hidden window comes back.
  expect(await once(launch(), 'exit'), 'the second launch').toEqual([0, null])
  await isMinimized(false)

  kivo.kill()
  expect(await once(kivo, 'exit')).toEqual([0, null])
  expect(errors).not.toContain('Debugger')
})
