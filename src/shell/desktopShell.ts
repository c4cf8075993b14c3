import { join } from 'node:path'

import type { DesktopShell, ShellEvents, WindowRole } from './api.ts'
import { createBrowserHost } from './browser/browserHost.ts'
import { createDialogs } from './browser/dialogs.ts'
import { createPdfPrinter } from './browser/pdfPrinter.ts'
import { createX11Windows } from './browser/x11Windows.ts'
import { createChannels } from './channels.ts'
import type { Desk, DeskEvent, Dialogs } from './desk.ts'
import { createEvents } from './events.ts'
import type { App } from './os/desktopEntry.ts'
import { claimInstance } from './os/oneInstance.ts'
import { createSystemDesk } from './os/systemDesk.ts'
import { createRecordingDesk } from './recordingDesk.ts'
import { openX11 } from './x11Display.ts'

export interface ShellOptions {
  app: App
  platform: NodeJS.Platform
  userData: string
  /** Hosts that pages may reach besides their own. */
  reachableHosts: string[]
  /** Lets a developer reload the page and open the browser's tools. */
  development: boolean
  log: (event: string, meta?: Record<string, unknown>) => void
  /** Takes the desktop's place, and leaves the browser without a screen. */
  desk?: Desk & Dialogs
  /** For tools that join the browser beside the shell. */
  browserFlags?: string[]
}

const DESK_EVENTS: DeskEvent[] = ['suspend', 'resume', 'lock-screen', 'unlock-screen']

export async function createDesktopShell(options: ShellOptions): Promise<DesktopShell> {
  const { app, platform, userData, reachableHosts, development, log } = options
  const headless = options.desk !== undefined || !hasScreen(platform)
  const display = headless ? null : await openX11()
  const { on, emit } = createEvents<ShellEvents>()
  const channels = createChannels()
  const browser = {
    platform,
    profile: join(userData, 'browser'),
    headless,
    reachableHosts,
    extraFlags: options.browserFlags ?? [],
  }
  const pdfPrinter = createPdfPrinter({ ...browser, profile: join(userData, 'printer'), extraFlags: [] })
  const host = createBrowserHost({
    ...browser,
    title: app.name,
    development,
    x11: display && (await createX11Windows(display)),
    log,
    receive: channels.receive,
  })
  const desk =
    options.desk ?? (headless ? createRecordingDesk() : { ...createSystemDesk(app, log), ...createDialogs(host) })

  let claimed: ReturnType<DesktopShell['claimInstance']> | null = null
  let started: Promise<void> | null = null

  async function start() {
    for (const event of DESK_EVENTS) desk.on(event, () => emit(event))
    await Promise.all([host.start(), desk.start()])
  }

  async function quit() {
    emit('before-quit')
    await Promise.all([host.end(), pdfPrinter.end(), desk.close()])
    display?.client.terminate()
  }

  return {
    ...desk,
    on,
    claimInstance: (args) =>
      (claimed ??= claimInstance(
        { folder: userData, platform, log, onLaunch: (launched) => emit('second-launch', launched) },
        args,
      )),
    start: () => (started ??= start()),
    quit,

    openWindow: (wanted) => host.openWindow(wanted),
    openHidden: (wanted) => host.openHidden(wanted),
    windows: () => host.windows.filter(({ role }) => role !== 'dialog'),
    windowOf: (role: WindowRole) => host.windows.find((window) => window.role === role) ?? null,
    workAreas: host.workAreas,
    htmlToPdf: pdfPrinter.htmlToPdf,
    clearData: host.clearData,

    handle: channels.handle,
    listen: channels.listen,
  }
}

function hasScreen(platform: NodeJS.Platform): boolean {
  return platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY)
}
