import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { Variant } from '@jellybrick/dbus-next'
import { PNG } from 'pngjs'
import { expect, test, vi } from 'vitest'

import { testBuses } from './testBuses.ts'
import { createTray } from './tray.ts'

const mock = () => vi.fn<(...values: unknown[]) => void>()

test('joins a panel that starts after the application, and follows its menu', async () => {
  const { session, application, desktop } = await testBuses()
  const icon = join(session.env.HOME, 'icon.png')
  const png = new PNG({ width: 1, height: 1 })
  png.data.set([0x11, 0x22, 0x33, 0xff])
  await writeFile(icon, PNG.sync.write(png))
  const [log, click, quit, update] = [mock(), mock(), mock(), mock()]
  const { show } = createTray(application, 'kivo', log)
  await show({ icon, tooltip: 'Kivo', menu: [{ label: 'Quit', click: quit }], click })
  expect(log).toHaveBeenCalledWith('tray_missing', {})

  const joined: string[] = []
  desktop.serve('/StatusNotifierWatcher', 'org.kde.StatusNotifierWatcher', {
    properties: () => ({}),
    methods: { RegisterStatusNotifierItem: { run: (name: string) => void joined.push(name) } },
  })
  await desktop.claim('org.kde.StatusNotifierWatcher')
  await expect.poll(() => joined).toHaveLength(1)

  const item = { name: joined[0] ?? '', path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
  const properties = { ...item, interface: 'org.freedesktop.DBus.Properties' }
  const [pixmaps] = await desktop.call(properties, 'Get', 'ss', item.interface, 'IconPixmap')
  expect(pixmaps).toMatchObject({ value: [[1, 1, Buffer.from([0xff, 0x11, 0x22, 0x33])]] })
  await desktop.call(item, 'Activate', 'ii', 0, 0)
  expect(click).toHaveBeenCalledOnce()

  const menu = { ...item, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  const shownItems = async () => {
    const [, [, , children]] = (await desktop.call(menu, 'GetLayout', 'iias', 0, -1, [])) as [number, [0, {}, Child[]]]
    return children.map(({ value: [id, { label }] }) => ({ id, label: label?.value }))
  }
  const [old] = await shownItems()
  await show({ icon, tooltip: 'Kivo', menu: [{ label: 'Restart', click: update }, 'separator'], click })
  const [fresh, line] = await shownItems()
  expect([old?.label, fresh?.label, line?.label]).toEqual(['Quit', 'Restart', undefined])

  const choose = (id = -1) => desktop.call(menu, 'Event', 'isvu', id, 'clicked', new Variant('i', 0), 0)
  await choose(old?.id)
  expect(
    [quit, update].map((item) => item.mock.calls.length),
    'a click on the menu as it was',
  ).toEqual([0, 0])
  await choose(fresh?.id)
  expect(update).toHaveBeenCalledOnce()
})

interface Child {
  value: [id: number, properties: { label?: { value: string } }]
}
