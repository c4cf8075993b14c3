import { join } from 'node:path'

import type { DesktopShell, ShellEvents, WindowRole } from './api.ts'
import { createBrowserHost } from './browser/browserHost.ts'
import { createDialogs } from './browser/dialogs.ts'
import { removeOldLock } from './browser/oldLock.ts'
import { createPdfPrinter } from './browser/pdfPrinter.ts'
import type { StandIns } from './browser/requests.ts'
import { createSystemPage } from './browser/systemPage.ts'
import { followTimeZone } from './browser/timeZone.ts'
import { createX11Windows } from './browser/x11Windows.ts'
import { createChannels } from './channels.ts'
import type { Desk, DeskEvent, Dialogs } from './desk.ts'
import { createEvents } from './events.ts'
import type { App } from './os/desktopEntry.ts'
import { claimInstance } from './os/oneInstance.ts'
import { showErrorPlainly } from './os/showErrorPlainly.ts'
import { createRecordingDesk } from './recordingDesk.ts'

export interface ShellOptions {
  app: App
  platform: NodeJS.Platform
  userData: string
  /** This launch's arguments, which go to the running instance if there is one. */
  args: string[]
  /** Where the main window's page lives: the browser starts its process while the application loads. */
  origin: string
  /** Hosts that pages may reach besides their own. */
  reachableHosts: string[]
  /** For development: origins that answer in place of a reachable host. */
  standIns?: StandIns | undefined
  /** Lets a developer reload the page and open the browser's tools. */
  development: boolean
  log: (event: string, meta?: Record<string, unknown>) => void
  /** Replaces the real desktop, and makes the browser headless. */
  desk?: Desk & Dialogs
  /** For tools that join the browser beside the shell. */
  browserFlags?: string[]
}

const DESK_EVENTS: DeskEvent[] = ['suspend', 'resume', 'lock-screen', 'unlock-screen']

/**
 * Takes the single-instance lock and starts the browser at once, since it takes longest. The desktop integration loads
 * meanwhile.
 */
export async function createDesktopShell(options: ShellOptions): Promise<DesktopShell> {
  const { app, platform, userData, reachableHosts, development, log } = options
  const headless = options.desk !== undefined || !hasScreen(platform)
  const { on, emit } = createEvents<ShellEvents>()
  const channels = createChannels()
  const browser = {
    platform,
    profile: join(userData, 'browser'),
    headless,
    reachableHosts,
    extraFlags: options.browserFlags ?? [],
  }
  const printer = { ...browser, profile: join(userData, 'printer'), extraFlags: [] }
  const pdfPrinter = createPdfPrinter(printer)
  const display = headless ? Promise.resolve(null) : import('./x11Display.ts').then(({ openX11 }) => openX11())
  const host = createBrowserHost({
    ...browser,
    title: app.name,
    origin: options.origin,
    standIns: options.standIns,
    development,
    x11: display.then((found) => found && createX11Windows(found)),
    log,
    receive: channels.receive,
    quit: endApplication,
  })

  const onLaunch = (args: string[]) => emit('second-launch', args)
  const claimed = claimInstance({ folder: userData, platform, log, onLaunch }, options.args)
  const ifFirst = (start: () => Promise<void>) => claimed.then((place) => (place === 'first' ? start() : undefined))
  const browserStarted = ifFirst(() => {
    for (const { profile } of [browser, printer]) removeOldLock(profile)
    return host.start()
  })
  browserStarted.catch(() => {})
  followTimeZone(host)

  const desk = options.desk ?? (headless ? createRecordingDesk() : await loadDesk())
  for (const event of DESK_EVENTS) desk.on(event, () => emit(event))
  const deskStarted = ifFirst(desk.start)
  const started = Promise.all([browserStarted, deskStarted])
  started.catch(() => {})

  async function loadDesk(): Promise<Desk & Dialogs> {
    const { createSystemDesk } = await import('./os/systemDesk.ts')
    const page = platform === 'linux' ? null : createSystemPage(host, app.id)
    const systemDesk = createSystemDesk(app, log, page)
    const dialogs = createDialogs(host)

    async function showError(title: string, text: string) {
      const draws = await host.start().then(
        () => true,
        () => false,
      )
      if (draws) return dialogs.showError(title, text)
      await deskStarted
      return showErrorPlainly(systemDesk, title, text)
    }
    return { ...systemDesk, ...dialogs, showError }
  }

  // Exit when the X server does: an instance left running would stop the next launch from showing a window.
  let quitting = false
  void display.then((found) =>
    found?.client.stream.on('close', () => {
      if (!quitting) endApplication()
    }),
  )

  const idleSeconds = async () => (await desk.idleSeconds()) ?? host.secondsSinceInput()

  setInterval(() => void host.openAhead(idleSeconds).catch(() => {}), 5000).unref()

  /** Whoever waits for it then loads the application, which would hold up a browser that hasn't been started yet. */
  async function placeTaken() {
    const place = await claimed
    await Promise.race([host.whenSpawned, browserStarted]).catch(() => {})
    return place
  }

  async function quit() {
    quitting = true
    const lastWork: Promise<unknown>[] = []
    emit('before-quit', (work) => lastWork.push(work))
    await Promise.allSettled(lastWork)
    await Promise.all([host.end(), pdfPrinter.end(), desk.close()])
    ;(await display)?.client.terminate()
  }

  return {
    ...desk,
    on,
    claimInstance: placeTaken,
    start: async () => void (await started),
    quit,

    openWindow: (wanted) => host.openWindow(wanted),
    openHidden: (wanted) => host.openHidden(wanted),
    windows: () => host.windows.filter(({ role }) => role !== 'dialog'),
    windowOf: (role: WindowRole) => host.windows.find((window) => window.role === role) ?? null,
    workAreas: host.workAreas,
    htmlToPdf: pdfPrinter.htmlToPdf,
    idleSeconds,
    clearData: host.clearData,

    handle: channels.handle,
    listen: channels.listen,
  }
}

/** Quits as if on SIGTERM. Without a tray, the quit shortcut is the only way. */
function endApplication(): void {
  if (!process.emit('SIGTERM')) process.exit()
}

function hasScreen(platform: NodeJS.Platform): boolean {
  return platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}
