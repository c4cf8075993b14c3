/*
 * Runs the built application as a real process, in a desktop session and on a screen of its own,
 * and follows its window through closing, tray and second launch. `startKivo` spawns it and
 * promises its exit, while `showTray` plays the tray panel over D-Bus, so that the test can click
 * the icon and choose from its menu. The environment has to be set before either is called.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'

import { Variant } from '@jellybrick/dbus-next'
import { expect, onTestFinished, test, vi } from 'vitest'

import { openBus } from '#shell/os/bus.ts'
import { startOwnSession } from '#shell/os/ownSession.ts'

import { startScreen } from './support/screen.ts'
import { serve, soon } from './support/steps.ts'

test('at a real desktop a closed window returns from the tray and by a second launch, until someone quits', async () => {
  const service = await serve()
  const session = await startOwnSession({ keychain: true })
  onTestFinished(session.stop)
  const { environment, windows, close } = await startScreen()
  const home = { XDG_CONFIG_HOME: session.env.HOME, TMPDIR: session.env.HOME }
  // Spawned processes inherit `process.env`, so this is how Kivo gets the session, service, screen
  // and home of the test.
  Object.assign(process.env, session.env, service.environment, environment, home)
  const tray = await showTray()
  const shows = (...titles: string[]) =>
    vi.waitFor(async () => expect((await windows()).map(({ title }) => title)).toEqual(titles), soon)

  // Not awaited until “Quit”, because this first process has to live through everything in
  // between.
  const ended = startKivo()
  await shows('Kivo')
  // The application is still starting, and must survive that.
  await close('Kivo')
  // A click that comes before the window has gone brings nothing back.
  await vi.waitFor(
    async () => {
      const open = await windows()
      // Clicks only when no window is left. Each failed attempt is followed by a pause of two
      // seconds, in which the window can appear.
      if (open.length === 0) await tray.click()
      expect(open.map(({ title }) => title)).toEqual(['Kivo'])
    },
    { ...soon, interval: 2000 },
  )

  // The click may still bring the window back after the first of these.
  await vi.waitFor(
    async () => {
      const open = await windows()
      if (open.length > 0) await close('Kivo')
      expect(open).toEqual([])
    },
    { ...soon, interval: 1000 },
  )
  // The second process ends by itself with code 0, and the window that then shows belongs to the
  // first.
  expect(await startKivo('kivo://settings'), 'the second launch').toEqual([0, null])
  await shows('Kivo')

  await tray.choose('Quit')
  expect(await ended).toEqual([0, null])
})

function startKivo(...args: string[]) {
  const kivo = spawn(process.execPath, ['dist/e2e/shipped.cjs', ...args], { stdio: ['ignore', 'inherit', 'inherit'] })
  onTestFinished(() => void kivo.kill('SIGKILL'))
  // Resolves to the exit code and the signal, so `[0, null]` means that the process ended by
  // itself without an error.
  return once(kivo, 'exit')
}

/** Fakes the desktop's tray panel. */
async function showTray() {
  const panel = await openBus('session')
  if (!panel) throw new Error('NO_BUS')
  const watcher = 'org.kde.StatusNotifierWatcher'
  // Settles with the name of the first icon to register. A click or choice made earlier simply
  // waits for it.
  const joined = new Promise<string>((join) => {
    const methods = { RegisterStatusNotifierItem: { run: (name: string) => join(name) } }
    panel.serve('/StatusNotifierWatcher', watcher, { properties: () => ({}), methods })
  })
  // The name is claimed only after the methods are served, so whoever sees the watcher appear can
  // register at once.
  await panel.claim(watcher)

  return {
    click: async () => {
      const item = { name: await joined, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
      await panel.call(item, 'Activate', 'ii', 0, 0)
    },
    choose: async (label: string) => {
      const menu = { name: await joined, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
      // Asks for the whole menu from its root 0, with -1 for unlimited depth. The reply is a
      // revision and a layout, whose third element holds the children, each an id with its
      // properties.
      const [, layout] = await panel.call(menu, 'GetLayout', 'iias', 0, -1, [])
      const items = (layout as [number, unknown, Variant<[number, { label?: Variant }]>[]])[2]
      const chosen = items.find(({ value }) => value[1].label?.value === label)
      // After "Quit" the application may exit without replying.
      panel.call(menu, 'Event', 'isvu', chosen?.value[0], 'clicked', new Variant('i', 0), 0).catch(() => {})
    },
  }
}
