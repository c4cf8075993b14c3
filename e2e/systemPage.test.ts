/*
 * Runs a notice through a real browser page and a desktop service played by the test, on buses and
 * a screen of its own. What the page asks of the desktop ends up in `shown` and `closed`; what the
 * desktop reports back reaches `heard`. The second half crashes the browser and expects the same
 * page object to work again.
 */
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import type { NoticeEvent } from '#shell/api.ts'
import { createBrowserHost } from '#shell/browser/browserHost.ts'
import { createSystemPage } from '#shell/browser/systemPage.ts'
import { testBuses } from '#shell/os/testBuses.ts'

import { startScreen } from './support/screen.ts'
import { soon } from './support/steps.ts'

test('without a system notification service, a hidden page shows notices, also after a browser restart', async () => {
  const { session, desktop } = await testBuses()
  const { environment } = await startScreen()
  Object.assign(process.env, environment)
  const shown: unknown[][] = []
  const closed: number[] = []
  const [name, path] = ['org.freedesktop.Notifications', '/org/freedesktop/Notifications']
  // `push` gives the new length of the list, so the first notice gets the id 1. The click told
  // below and the id expected in `closed` both rely on that number.
  desktop.serve(path, name, {
    properties: () => ({}),
    methods: {
      GetCapabilities: { gives: 'as', run: () => [['actions', 'body']] },
      GetServerInformation: { gives: 'ssss', run: () => ['test', 'test', '1', '1.2'] },
      Notify: { gives: 'u', run: (...notice: unknown[]) => [shown.push(notice)] },
      CloseNotification: { run: (id: number) => void closed.push(id) },
    },
  })
  await desktop.claim(name)

  const host = createBrowserHost({
    platform: 'linux',
    profile: join(session.env.HOME, 'browser'),
    headless: false,
    reachableHosts: [],
    extraFlags: [],
    title: 'Kivo',
    origin: 'https://kivo.invalid',
    development: false,
    x11: Promise.resolve(null),
    log: () => {},
    receive: () => {},
    quit: () => {},
  })
  onTestFinished(host.end)
  const page = createSystemPage(host, 'kivo')
  await page.start(() => {})
  const heard = vi.fn<(event: NoticeEvent) => void>()
  const takeAway = page.notify({ title: 'Kivo', body: 'New message' }, heard)
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ kind: 'shown' }), soon)
  // The page can hear of its notice before the desktop does.
  await vi.waitFor(() => expect(shown[0]).toContain('Kivo'), soon)
  desktop.tell(path, name, 'ActionInvoked', 'us', 1, 'default')
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ kind: 'clicked' }), soon)
  takeAway()
  await vi.waitFor(() => expect(closed).toEqual([1]), soon)

  await vi.waitFor(() => expect(page.idleSeconds()).toBe(0), soon)
  // The crash is noticed with a delay, so the test waits until `connection()` throws before it
  // looks at the idle time.
  host.connection().tell('Browser.crash')
  await vi.waitFor(() => expect(() => host.connection()).toThrow('BROWSER_GONE'), soon)
  expect(page.idleSeconds(), 'without the page, nobody knows').toBeNull()
  // `start` isn't called a second time: the notice goes to the same page object, and the idle time
  // returning from null to 0 shows that a browser page answers again.
  page.notify({ title: 'Kivo', body: 'New fax' }, heard)
  await vi.waitFor(() => expect(shown).toHaveLength(2), soon)
  await vi.waitFor(() => expect(page.idleSeconds()).toBe(0), soon)
})
