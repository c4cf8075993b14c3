/*
 * Starts the shipped application where it finds no browser, and plays the notification service of
 * the desktop to catch what it says before it exits.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test } from 'vitest'

import { testBuses } from '#shell/os/testBuses.ts'

import { startScreen } from './support/screen.ts'

test('without a browser, a desktop notification says so', async () => {
  const { session, desktop } = await testBuses()
  const { environment } = await startScreen()
  const [name, path] = ['org.freedesktop.Notifications', '/org/freedesktop/Notifications']
  const told = new Promise<unknown[]>((tell) => {
    // `Notify` passes its arguments to the test and then returns 7 as the notification's id. The
    // fourth and fifth arguments are its title and text.
    const methods = {
      GetCapabilities: { gives: 'as', run: () => [[]] },
      Notify: { gives: 'u', run: (...notice: unknown[]) => (tell(notice), [7]) },
    }
    desktop.serve(path, name, { properties: () => ({}), methods })
  })
  await desktop.claim(name)

  const env = { ...process.env, ...environment, XDG_CONFIG_HOME: session.env.HOME, PATH: '' }
  // Listening starts together with the process, so its exit can't be missed while the test waits
  // for the notification.
  const ended = once(spawn(process.execPath, ['dist/e2e/shipped.cjs'], { env, stdio: 'ignore' }), 'exit')
  expect((await told).slice(3, 5)).toEqual(['Kivo can’t start', expect.stringContaining('Install one of them')])
  // `told` resolves before the id has been returned. The pause lets that reply arrive before
  // notification 7 is reported as closed.
  await wait(100)
  desktop.tell(path, name, 'NotificationClosed', 'uu', 7, 2)
  expect(await ended).toEqual([1, null])
})
