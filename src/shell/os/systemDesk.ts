import type { Off } from '#shell/api.ts'
import type { SystemPage } from '#shell/browser/systemPage.ts'
import type { Desk, DeskEvent } from '#shell/desk.ts'
import { createEvents } from '#shell/events.ts'
import { openX11, type X11Display } from '#shell/x11Display.ts'

import { setBadge } from './badge.ts'
import { openBus, type Bus } from './bus.ts'
import type { App } from './desktopEntry.ts'
import { idleSeconds } from './idleSeconds.ts'
import { createNotices } from './notices.ts'
import { openAtLogin } from './openAtLogin.ts'
import { openExternal } from './openExternal.ts'
import { watchClockJump, watchLockScreen, watchSleep } from './power.ts'
import { forgetScheme, registerSchemes } from './registerSchemes.ts'
import { createShortcuts } from './shortcuts.ts'
import { thisSystem } from './system.ts'
import { createTray } from './tray.ts'

type Log = (event: string, meta: Record<string, unknown>) => void

/**
 * What this computer's desktop offers. What it lacks is logged once, and the application goes on without it. A page stands
 * in where only the browser reaches the system.
 */
export function createSystemDesk(app: App, log: Log, page: SystemPage | null = null): Desk {
  const system = thisSystem
  const logged = new Set<string>()
  const logOnce: Log = (event, meta) => {
    if (logged.has(event)) return
    logged.add(event)
    log(event, meta)
  }

  let session: Bus | null = null
  let computer: Bus | null = null
  let display: X11Display | null = null
  let notices: Awaited<ReturnType<typeof createNotices>> | null = null
  let trayIcon: ReturnType<typeof createTray> | null = null
  let takeShortcut: ReturnType<typeof createShortcuts> | null = null
  let tellsSleep = false
  let stopClock: Off = () => {}
  const { on, emit } = createEvents<Record<DeskEvent, []>>()

  async function start() {
    const parts: Promise<void>[] = page ? [page.start(emit)] : []
    if (system.platform === 'linux') parts.push(joinSession(), joinComputer(), joinDisplay())
    const joined = await Promise.allSettled(parts)
    const failed = joined.find((outcome) => outcome.status === 'rejected')
    if (failed) logOnce('desktop_incomplete', { error: String(failed.reason) })
    if (!tellsSleep) stopClock = watchClockJump(Date.now, emit)
  }

  async function joinSession() {
    session = await openBus('session')
    if (!session) return logOnce('session_bus_missing', {})
    trayIcon = createTray(session, app.id, logOnce)
    notices = await createNotices({ bus: session, appName: app.name, appId: app.id, icon: app.icon, log: logOnce })
    return watchLockScreen(session, emit)
  }

  async function joinComputer() {
    computer = await openBus('system')
    if (computer) tellsSleep = await watchSleep(computer, emit)
  }

  async function joinDisplay() {
    display = await openX11()
    if (display) takeShortcut = createShortcuts(display)
  }

  return {
    start,
    on,
    close: async () => {
      stopClock()
      session?.close()
      computer?.close()
      display?.client.terminate()
    },

    noticesSupported: () => notices?.supported() ?? page !== null,
    notify: (notice, listener) => {
      const supported = notices ?? page
      if (supported) return supported.notify(notice, listener)
      queueMicrotask(() => listener({ kind: 'failed', error: 'NOT_SUPPORTED' }))
      return () => {}
    },
    setTray: (tray) => {
      if (!trayIcon) return logOnce('tray_missing', {})
      trayIcon.show(tray).catch((error: unknown) => logOnce('tray_failed', { error: String(error) }))
    },
    hasTray: () => trayIcon?.isShown() ?? false,
    setBadge: (count) => {
      if (session) setBadge(session, app.id, count)
    },
    shortcut: async (keys, pressed) => {
      if (takeShortcut) return takeShortcut(keys, pressed)
      logOnce('shortcuts_missing', {})
      return null
    },
    idleSeconds: async () => {
      const told = await idleSeconds(system, session, display).catch((error: unknown) => {
        logOnce('idle_time_failed', { error: String(error) })
        return null
      })
      const seconds = told ?? page?.idleSeconds() ?? null
      if (seconds === null) logOnce('idle_time_missing', {})
      return seconds
    },
    openExternal: (target) => openExternal(system.platform, target),
    openAtLogin: (set) => openAtLogin(system, app, set),
    registerSchemes: (schemes) => registerSchemes(system, app, schemes),
    forgetScheme: (scheme) => forgetScheme(system, app, scheme),
  }
}
