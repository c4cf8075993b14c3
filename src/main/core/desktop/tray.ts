/*
 * Puts the application into the tray: a click brings up the main window, and the menu leads to
 * some of its routes, to the website, and to the update and quit actions that the caller supplies.
 */
import { join } from 'node:path'

import { kivoConfig } from '#main/core/kivoConfig.ts'
import { runtime } from '#main/core/runtime.ts'
import type { MenuItem } from '#shell/api.ts'

import { showMainWindow } from './mainWindow.ts'

/** `update` is the item that offers a check for updates, or a restart. */
export function createTray(quit: () => void, update: MenuItem): void {
  const { shell, platform, resources } = runtime()
  const { appName, siteUrl } = kivoConfig
  shell.setTray({
    icon: join(resources, platform === 'darwin' ? 'trayTemplate.png' : 'tray.ico'),
    tooltip: appName,
    // Wrapped, so that no argument of the click handler can be taken for a route.
    click: () => showMainWindow(),
    menu: [
      { label: `Open ${appName}`, click: () => showMainWindow() },
      'separator',
      { label: 'Home', click: () => showMainWindow('/home') },
      { label: 'Settings', click: () => showMainWindow('/settings') },
      'separator',
      { label: `Visit ${new URL(siteUrl).host}`, click: () => void shell.openExternal(siteUrl).catch(() => {}) },
      'separator',
      update,
      { label: 'Quit', click: quit },
    ],
  })
}
