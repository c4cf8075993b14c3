import { readFile } from 'node:fs/promises'

import { Variant } from '@jellybrick/dbus-next'

import type { DesktopShell } from '#shell/api.ts'

import type { Bus } from './bus.ts'
import { trayIcon, type Pixmap } from './trayIcon.ts'
import { createTrayMenu, MENU_PATH } from './trayMenu.ts'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const ITEM = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }

type Tray = Parameters<DesktopShell['setTray']>[0]

/** The icon beside the clock. A desktop's panel may start after us, or again: the icon then joins it by itself. */
export function createTray(bus: Bus, id: string, log: (event: string, meta: Record<string, unknown>) => void) {
  const menu = createTrayMenu(bus)
  let shown: Tray | null = null
  let joined = false
  let pixmaps: Pixmap[] = []
  const itemName = `${ITEM.interface}-${process.pid}-1`

  bus.serve(ITEM.path, ITEM.interface, {
    properties: () => ({
      Category: new Variant('s', 'Communications'),
      Id: new Variant('s', id),
      Title: new Variant('s', shown?.tooltip ?? ''),
      Status: new Variant('s', 'Active'),
      IconName: new Variant('s', ''),
      IconPixmap: new Variant('a(iiay)', pixmaps),
      ToolTip: new Variant('(sa(iiay)ss)', ['', [], shown?.tooltip ?? '', '']),
      ItemIsMenu: new Variant('b', false),
      Menu: new Variant('o', MENU_PATH),
    }),
    methods: {
      Activate: { run: () => shown?.click() },
      SecondaryActivate: { run: () => shown?.click() },
      ContextMenu: { run: () => {} },
      Scroll: { run: () => {} },
    },
  })

  async function join() {
    const watcher = { name: WATCHER, path: '/StatusNotifierWatcher', interface: WATCHER }
    await bus.call(watcher, 'RegisterStatusNotifierItem', 's', itemName)
    joined = true
  }

  async function begin() {
    await bus.claim(itemName)
    await bus.watch(WATCHER, (served) => {
      joined = false
      if (served) join().catch((error: unknown) => log('tray_refused', { error: String(error) }))
      else log('tray_missing', {})
    })
  }

  async function show(tray: Tray) {
    const first = shown === null
    const newIcon = tray.icon !== shown?.icon
    shown = tray
    menu.set(tray.menu)
    if (newIcon) pixmaps = trayIcon(await readFile(tray.icon))
    if (first) return begin()
    if (newIcon) bus.tell(ITEM.path, ITEM.interface, 'NewIcon')
    bus.tell(ITEM.path, ITEM.interface, 'NewToolTip')
  }

  return { show, isShown: () => joined }
}
