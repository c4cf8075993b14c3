import { setTimeout as wait } from 'node:timers/promises'

import type { PageOptions, Rect, Reply, WindowOptions } from '#shell/api.ts'

import type { Connection } from './connection.ts'
import { SHELL_WORLD } from './guard.ts'
import type { BrowserOptions } from './launchBrowser.ts'
import { NEW_WINDOW_MS, openBrowser, type OpenBrowser } from './openBrowser.ts'
import { createPage, type LivePage, type PageDeps } from './page.ts'
import { answerRequests, BLANK_PATH, type RequestOptions } from './requests.ts'
import { createWindow, type LiveWindow } from './window.ts'
import type { X11Windows } from './x11Windows.ts'

export interface HostOptions extends BrowserOptions, RequestOptions, PageDeps {
  /** Where the main window's page lives. */
  origin: string
  x11: Promise<X11Windows | null>
  log: (event: string, meta?: Record<string, unknown>) => void
}

export type BrowserHost = ReturnType<typeof createBrowserHost>

interface Place {
  targetId: string
  handle: number | null
}

const SPARE_BOUNDS = { x: 0, y: 0, width: 380, height: 80 }
/** Whoever has touched nothing for so long isn't typing. */
const CALM_S = 5
const TRIES = 10
const AGAIN_MS = 300
const LONGEST_PAUSE_MS = 30_000

/** Keeps one browser running with all the pages that are wanted, and starts it again when it dies. */
export function createBrowserHost(options: HostOptions) {
  const { headless, log } = options
  const pages = new Set<LivePage>()
  const windows: LiveWindow[] = []
  const served = new Map<string, Reply>()
  let running: OpenBrowser | null = null
  let spawned = () => {}
  /** The browser's process has been asked for. */
  const whenSpawned = new Promise<void>((resolve) => (spawned = resolve))
  let starting: Promise<void> | null = null
  let returning: Promise<void> | null = null
  let lastOpening: Promise<unknown> = Promise.resolve()
  let ending = false
  let spare: Place | null = null

  function browser(): OpenBrowser {
    if (!running) throw new Error('BROWSER_GONE')
    return running
  }

  function start(): Promise<void> {
    if (ending) return Promise.reject(new Error('BROWSER_GONE'))
    starting ??= startBrowser()
    return starting
  }

  // A browser that is still exiting treats the new one as a second launch of itself, and both exit. So does one whose
  // only window is closed at once.
  async function startBrowser(tries = 1): Promise<void> {
    try {
      const opened = await openBrowser(options, (connection) => {
        spawned()
        return answerRequests(connection, () => pages, served, options)
      })
      opened.connection.on('Target.targetDestroyed', ({ targetId }) => closed(opened, targetId))
      if (!options.development) refuseTools(opened.connection)
      running = opened
      void opened.connection.gone.then(() => browserExited(opened))
    } catch (error) {
      if (ending || tries === TRIES || !String(error).endsWith('BROWSER_GONE')) throw error
      await wait(AGAIN_MS)
      return startBrowser(tries + 1)
    }
  }

  /**
   * A text field's context menu offers the developer tools, even on the lock screen, and they would expose everything
   * it hides.
   */
  function refuseTools(connection: Connection) {
    connection.on('Target.targetCreated', ({ targetInfo: { url, targetId } }) => {
      if (url.startsWith('devtools:')) connection.tell('Target.closeTarget', { targetId })
    })
  }

  function closed(opened: OpenBrowser, targetId: string) {
    if (spare?.targetId === targetId) spare = null
    const page = [...pages].find((one) => one.targetId === targetId)
    if (!page || ending) return
    if (page !== windows.find(({ role }) => role === 'main')) return page.destroy()
    // A window that nobody has used yet closes without asking. Only a new browser can bring the main one back.
    if (mainWindow().closeAction() !== 'minimize') mainWindow().hide()
    void opened.end()
  }

  function browserExited(ended: OpenBrowser) {
    if (running !== ended) return
    running = starting = spare = null
    if (ending) return
    for (const page of pages) if (!windows.some((window) => window === page)) page.destroy()
    // Without a window there is nothing to bring back; the next one that is wanted starts the browser.
    if (windows.length === 0 || returning) return
    returning = bringBack().finally(() => (returning = null))
  }

  async function bringBack() {
    log('browser_gone')
    for (let pause = 0; !ending; pause = Math.min(pause * 2 + 500, LONGEST_PAUSE_MS)) {
      await wait(pause)
      try {
        await start()
        for (const window of windows) {
          await giveWindow(window, window.normalBounds())
          if (window.visible) window.show()
        }
        return log('browser_returned')
      } catch (error) {
        log('browser_not_returned', { error: String(error) })
        const failed = running
        await failed?.end()
        await failed?.connection.gone
        starting = null
      }
    }
  }

  async function openWindow(wanted: WindowOptions, receive = options.receive): Promise<LiveWindow> {
    const deps = { x11: await options.x11, onScreen: !headless }
    // Otherwise it would be brought back as well, and be there twice.
    await returning
    // Nothing may be waited for after this: somebody can close the browser's first window at any moment.
    await start()
    const window = createWindow(createPage(wanted, { ...options, receive }), wanted, deps)
    windows.push(window)
    keep(window)
    const { load } = window
    window.load = (url) => lasting(load(url))
    return orDestroyed(window, () => lasting(giveWindow(window, wanted.bounds)))
  }

  async function openHidden(
    wanted: PageOptions,
    permissions: string[] = [],
    receive = options.receive,
  ): Promise<LivePage> {
    await start()
    const { connection, hiddenContext } = browser()
    const browserContextId = await hiddenContext()
    const { origin } = wanted
    for (const name of permissions)
      connection.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin, browserContextId })

    const page = createPage(wanted, { ...options, receive })
    keep(page)
    page.on('closed', () => connection.tell('Target.disposeBrowserContext', { browserContextId }))
    return orDestroyed(page, async () => {
      const hidden = { url: 'about:blank', browserContextId, hidden: true, background: true }
      await page.attach(connection, (await connection.send('Target.createTarget', hidden)).targetId)
    })
  }

  function keep(page: LivePage) {
    pages.add(page)
    page.on('closed', () => {
      pages.delete(page)
      const at = windows.findIndex((window) => window === page)
      if (at !== -1) windows.splice(at, 1)
    })
  }

  async function orDestroyed<P extends LivePage>(page: P, prepare: () => Promise<void>): Promise<P> {
    try {
      await prepare()
      return page
    } catch (error) {
      page.destroy()
      throw error
    }
  }

  /** If the operation fails because someone closed the window, the restarted browser repeats it, and there is no answer. */
  async function lasting<T>(operation: Promise<T>): Promise<T | undefined> {
    const begun = running
    try {
      return await operation
    } catch (error) {
      const gone = begun?.connection.gone.then(() => true)
      const late = wait(NEW_WINDOW_MS, false, { ref: false })
      if (ending || !(await Promise.race([gone, late]))) throw error
      await returning
      return undefined
    }
  }

  // Windows open one after the other: a new one is known only by being the latest.
  function inTurn(open: () => Promise<void>): Promise<void> {
    const opening = lastOpening.then(open)
    lastOpening = opening.catch(() => {})
    return opening
  }

  const giveWindow = (window: LiveWindow, bounds: Rect) =>
    inTurn(async () => {
      const { connection } = browser()
      const { targetId, handle } =
        (window.role === 'card' && takeSpare()) || (await openPlace(window.options.origin, bounds))
      const main = windows.find(({ role }) => role === 'main')?.handle()
      await Promise.all([window.takePlace(connection, targetId, handle, main), window.attach(connection, targetId)])
    })

  async function openPlace(origin: string, bounds: Rect): Promise<Place> {
    const x11 = await options.x11
    const { takeFirstWindow, handles, handleOfLast } = browser()
    const first = takeFirstWindow()
    const others = x11 && !first ? await handles(x11) : []
    const targetId = first ?? (await openPopup(origin, bounds))
    const handle = x11 && (await handleOfLast(x11, others))
    // Hidden until it has content and has lost its frame.
    if (handle && !first) await x11.withdraw(handle)
    return { targetId, handle }
  }

  function takeSpare(): Place | null {
    const place = spare
    spare = null
    return place
  }

  const lacksSpare = () =>
    Boolean(running) &&
    !spare &&
    !returning &&
    !ending &&
    windows.length > 0 &&
    !windows.some(({ role }) => role === 'card')

  /**
   * A new window takes the keyboard until it has been hidden. The card comes while people type, so its window is opened
   * ahead, at a moment when nobody does.
   */
  async function openAhead(idleSeconds: () => Promise<number>): Promise<void> {
    // Only X11 can hide a window completely. Without a screen there is nothing to hide.
    const canHide = headless || (await options.x11) !== null
    if (!canHide || !lacksSpare() || (await idleSeconds()) < CALM_S) return
    await inTurn(async () => {
      if (lacksSpare()) spare = await openPlace(options.origin, SPARE_BOUNDS)
    })
  }

  /** Only a window that the application's own window opens comes without an address bar. */
  async function openPopup(origin: string, { x, y, width, height }: Rect): Promise<string> {
    const { session, targetId: frameId } = mainWindow()
    const place = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`
    const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId, worldName: SHELL_WORLD })
    const target = browser().nextWindow()
    await session.send('Runtime.evaluate', {
      expression: `void open('${origin}${BLANK_PATH}', '', '${place}')`,
      contextId: executionContextId,
      userGesture: true,
    })
    return target
  }

  /** The preview that the browser's own menu opens lies inside the window, and closes only by its own page. */
  async function closePrintPreviews({ connection }: OpenBrowser) {
    const { targetInfos } = await connection.send('Target.getTargets')
    for (const { url, targetId } of targetInfos) {
      if (!/^\w+:\/\/print\//.test(url)) continue
      const preview = await connection.attach(targetId).catch(() => null)
      preview?.tell('Runtime.evaluate', { expression: `chrome.send('dialogClose')` })
    }
  }

  /** What is neither a page's window nor the spare one is a file dialog. */
  async function closeDialogs(): Promise<void> {
    for (const window of windows.filter(({ role }) => role === 'dialog')) window.destroy()
    if (running) await closePrintPreviews(running)
    // A window that is just opening isn't known as our own yet.
    await inTurn(async () => {
      const x11 = await options.x11
      if (!x11 || !running) return
      const [inFront] = windows.filter(({ focused }) => focused).map((window) => window.handle())
      if (inFront) await x11.closeMenu(inFront)
      const own = [...windows.map((window) => window.handle()), spare?.handle]
      if (own[0]) await x11.forgetMarkedText(own[0])
      for (const handle of await running.handles(x11)) if (!own.includes(handle)) await x11.close(handle)
    })
  }

  function mainWindow(): LiveWindow {
    const main = windows.find((window) => window.role === 'main')
    if (!main) throw new Error('NO_MAIN_WINDOW')
    return main
  }

  async function workAreas(): Promise<Rect[]> {
    await returning
    const [window] = windows
    if (!window) return []
    const answer = await lasting(window.session.send('Emulation.getScreenInfos'))
    if (!answer) return workAreas()
    return answer.screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }))
  }

  async function clearData() {
    for (const { session, options: page } of windows) {
      // What a browser held in its memory is gone with it.
      if (running) {
        await session.send('Network.clearBrowserCache')
        await session.send('Storage.clearDataForOrigin', { origin: page.origin, storageTypes: 'all' })
      }
      for (const key of Object.keys(page.storage?.read() ?? {})) page.storage?.write(key, null)
    }
  }

  /** Answers one address with a reply of the shell's own. */
  function serve(url: string, reply: Reply): () => void {
    served.set(url, reply)
    return () => void served.delete(url)
  }

  async function end() {
    ending = true
    await starting?.catch(() => {})
    await running?.end()
  }

  return {
    start,
    whenSpawned,
    end,
    connection: () => browser().connection,
    openWindow,
    openAhead,
    openHidden,
    windows,
    mainWindow,
    closeDialogs,
    closesFileDialogs: async () => (await options.x11) !== null,
    workAreas,
    secondsSinceInput: () => Math.min(...windows.map((window) => window.secondsSinceInput())),
    clearData,
    serve,
  }
}
