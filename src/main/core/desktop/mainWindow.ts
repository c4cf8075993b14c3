/*
 * Opens the main window, loads the screens into it and places it on a display. A packaged run
 * serves the screens from its resources folder under a made-up host, a development run loads them
 * from the local server. State saved for a relaunch supplies the route, the bounds and the
 * maximised or full-screen state. Later calls show the same window again and send it paths through
 * push.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { buildSettings, kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { pageStorage } from '#main/core/secrets/pageStorage.ts'
import type { ShellWindow } from '#shell/api.ts'

import { createAppFiles } from './appFiles.ts'
import { APP_HOST, DEVELOPMENT_SERVER, START_PAGE } from './appPage.ts'
import { cspViolationSummary } from './contentSecurityPolicy.ts'
import { openExternalLink } from './openExternalLink.ts'
import { logRefusedPermissions } from './pagePermissions.ts'
import { boundsOnScreen, relaunchStatePath, takeRelaunchState, type RelaunchState } from './relaunchState.ts'
import { screenHeaders } from './screenHeaders.ts'

const NAVIGATE_AFTER_LOAD_MS = 300
const SIZE = { width: 2560, height: 1600 }
const MIN_SIZE = { width: 1024, height: 768 }

/** The screens start listening a moment after their page has loaded. */
export function navigateSoon(path: string): void {
  setTimeout(() => push.toMain('navigate', path), NAVIGATE_AFTER_LOAD_MS)
}

export function showMainWindow(path?: string): void {
  // Before the window is open there is nothing to show, and the path is dropped.
  const window = runtime().shell.windowOf('main')
  if (!window) return
  window.show()
  window.focus()
  if (path) push.toMain('navigate', path)
}

function pageOptions() {
  const { packaged, resources } = runtime()
  const bridge = readFileSync(join(resources, 'bridge/page.js'), 'utf8')
  // The settings are assigned ahead of the bridge's code, so the bridge can read them as it runs.
  // In development there is no answer function, because the local server delivers the files.
  return {
    origin: packaged ? `https://${APP_HOST}` : DEVELOPMENT_SERVER,
    bridge: `globalThis.kivoBuildSettings = ${JSON.stringify(buildSettings)};\n${bridge}`,
    storage: pageStorage,
    ...(packaged
      ? { answer: createAppFiles(join(resources, 'renderer'), screenHeaders(kivoConfig, { dev: false })) }
      : {}),
  }
}

/**
 * Saved bounds win if they still fit the displays; otherwise the window is centred on the first
 * work area.
 */
async function boundsFor(window: ShellWindow, state: RelaunchState | null) {
  const areas = await runtime().shell.workAreas()
  const restored = state && boundsOnScreen(state.bounds, areas)
  if (state)
    logger.info('relaunch_window_restored', {
      on_screen: restored !== null,
      maximized: state.maximized,
      full_screen: state.fullScreen,
      was_visible: state.visible,
      route: state.route !== null,
    })
  const [area] = areas
  // Without any work area there is nothing to centre on, so the full default size is used at the
  // origin.
  if (restored || !area) return restored ?? { x: 0, y: 0, ...SIZE }
  const { left, right, top, bottom } = await window.frame()
  // The bounds describe the content, so the frame's borders are subtracted first. With an area of
  // 3840 by 2160 at 0,0 and borders of 8 left, 8 right, 32 top and 8 bottom, the room is 3824 by
  // 2120. The content keeps 2560 by 1600 and starts at x = 8 + 632 = 640 and y = 32 + 260 = 292.
  // On a smaller display it shrinks to the room.
  const room = { width: area.width - left - right, height: area.height - top - bottom }
  const width = Math.min(SIZE.width, room.width)
  const height = Math.min(SIZE.height, room.height)
  const x = area.x + left + Math.floor((room.width - width) / 2)
  const y = area.y + top + Math.floor((room.height - height) / 2)
  return { x, y, width, height }
}

/** The one window of the screens. Closing it only hides it: the calls live in its page. */
export async function createMainWindow(isQuitting: () => boolean): Promise<ShellWindow> {
  const { shell, packaged, userData, now } = runtime()
  const state = takeRelaunchState(relaunchStatePath(userData), now())
  // Opened at the smallest size, because the real bounds depend on displays and a frame that are
  // asked for afterwards.
  const window = await shell.openWindow({
    ...pageOptions(),
    role: 'main',
    bounds: { x: 0, y: 0, ...MIN_SIZE },
    minSize: MIN_SIZE,
  })
  // Without a tray icon there would be no way back to a hidden window.
  window.onClose(() => {
    // While the app quits the window must really close, or hiding it would keep the app running.
    // In the other cases the page is told that its window is gone from view.
    if (isQuitting()) return 'close'
    push.toMain('window-closed')
    return shell.hasTray() ? 'hide' : 'minimize'
  })
  window.on(
    'open-window',
    (url) => void openExternalLink(url, { source: 'window_open', parent: window }).catch(() => {}),
  )
  logRefusedPermissions(window, logger.warn)
  // The console is read just in this mode, where the browser reports violations without blocking
  // them.
  if (kivoConfig.cspMode === 'report-only')
    window.on('console', (_level, text) => {
      const violation = cspViolationSummary(text)
      if (violation) logger.warn('csp_violation', { ...violation })
    })
  // Loading and placing run side by side, and both must finish before the window is shown. A
  // failure of either rejects the whole call.
  await Promise.all([
    window.load((packaged ? START_PAGE : DEVELOPMENT_SERVER) + (state?.route ? `#${state.route}` : '')),
    // Where the displays are is known only once a window is open.
    boundsFor(window, state).then(window.setBounds),
  ])
  // Set after the bounds, so that placing the window does not disturb a maximised or full-screen
  // state.
  if (state?.maximized) window.setState('maximized')
  if (state?.fullScreen) window.setState('fullscreen')
  window.show()
  return window
}
