import { expect, test, vi } from 'vitest'

import { createSystemDesk } from './systemDesk.ts'
import { testBuses } from './testBuses.ts'
import { testDisplay } from './testDisplay.ts'

const app = { name: 'Kivo', id: 'kivo', icon: '', command: ['kivo'] }

test('without desktop services, each missing one is logged once', async () => {
  for (const name of ['DISPLAY', 'DBUS_SESSION_BUS_ADDRESS', 'XDG_RUNTIME_DIR']) vi.stubEnv(name, undefined)
  const log = vi.fn<(event: string) => void>()
  const desk = createSystemDesk(app, log)
  await desk.start()
  const heard = await new Promise((tell) => desk.notify({ title: '', body: '' }, tell))
  expect(heard).toMatchObject({ kind: 'failed' })
  const tray = { icon: '', tooltip: '', menu: [], click: () => {} }
  desk.setTray(tray)
  desk.setTray(tray)
  desk.setBadge(1)
  expect(await desk.shortcut('Ctrl+A', () => {})).toBeNull()
  expect(log.mock.calls.map(([event]) => event)).toEqual(['session_bus_missing', 'tray_missing', 'shortcuts_missing'])
  await desk.close()
})

test('a display without the screen-saver extension gives no idle time, so that the caller can fall back', async () => {
  await testDisplay('-extension', 'MIT-SCREEN-SAVER')
  const desk = createSystemDesk(app, () => {})
  await desk.start()
  expect(await desk.idleSeconds()).toBeNull()
  await desk.close()
})

test('a desktop reports idle time, screen lock and sleep', async () => {
  const { session, desktop } = await testBuses()
  process.env['DBUS_SYSTEM_BUS_ADDRESS'] = session.env.DBUS_SESSION_BUS_ADDRESS
  await testDisplay()
  const desk = createSystemDesk(app, () => {})
  await desk.start()
  expect(await desk.idleSeconds()).toBeLessThan(5)
  const monitor = 'org.gnome.Mutter.IdleMonitor'
  desktop.serve('/org/gnome/Mutter/IdleMonitor/Core', monitor, {
    properties: () => ({}),
    methods: { GetIdletime: { gives: 't', run: () => [90_500n] } },
  })
  await desktop.claim(monitor)
  expect(await desk.idleSeconds(), 'what the desktop knows better').toBe(90)

  const events: string[] = []
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const) {
    desk.on(event, () => events.push(event))
  }
  const login = '/org/freedesktop/login1'
  desktop.tell(login, 'org.freedesktop.login1.Manager', 'PrepareForSleep', 'b', true)
  desktop.tell(login, 'org.freedesktop.login1.Manager', 'PrepareForSleep', 'b', false)
  desktop.tell('/org/gnome/ScreenSaver', 'org.gnome.ScreenSaver', 'ActiveChanged', 'b', true)
  await expect.poll(() => events.toSorted()).toEqual(['lock-screen', 'resume', 'suspend'])
  await desk.close()
})
