import { setTimeout as wait } from 'node:timers/promises'

import type { PageOptions, Rect, Reply, WindowOptions } from '#shell/api.ts'

import { launchBrowser, type BrowserOptions, type RunningBrowser } from './launchBrowser.ts'
import { createPage, type LivePage, type PageDeps } from './page.ts'
import { answerRequests, BLANK_PATH } from './requests.ts'
import { createWindow, type LiveWindow } from './window.ts'
import type { X11Windows } from './x11Windows.ts'

export interface HostOptions extends BrowserOptions, PageDeps {
  /** What the first window is called until its page has loaded. */
  title: string
  x11: Promise<X11Windows | null>
  log: (event: string, meta?: Record<string, unknown>) => void
}

export type BrowserHost = ReturnType<typeof createBrowserHost>

const START_PAGE = (title: string) => `<meta name="color-scheme" content="light dark"><title>${title}</title>`
const NEW_WINDOW_MS = 10_000
const LONGEST_PAUSE_MS = 30_000

/** Keeps one browser running with all the pages that are wanted, and starts it again when it dies. */
export function createBrowserHost(options: HostOptions) {
  const { title, headless, log } = options
  const pages = new Set<LivePage>()
  const windows: LiveWindow[] = []
  const contexts = new Set<string>()
  /** Of all windows that were opened, also the hidden ones; the main window's is the first. */
  let handles: number[] = []
  const served = new Map<string, Reply>()
  let expected: ((targetId: string) => void)[] = []
  let running: RunningBrowser | null = null
  let startTarget: string | null = null
  let ending = false
  let ready: Promise<void> | null = null
  let lastOpening: Promise<unknown> = Promise.resolve()
  let returning: Promise<void> | null = null

  function browser() {
    if (!running) throw new Error('BROWSER_GONE')
    return running.connection
  }

  function start(): Promise<void> {
    ready ??= startBrowser()
    return ready
  }

  async function startBrowser() {
    const started = await launchBrowser(options, `data:text/html,${encodeURIComponent(START_PAGE(title))}`)
    running = started
    const { connection } = started
    void connection.gone.then(() => cameToEnd(started))
    connection.on('Target.targetCreated', ({ targetInfo }) => {
      const { type, targetId, browserContextId = '' } = targetInfo
      if (type !== 'page' || contexts.has(browserContextId)) return
      const take = expected.shift()
      if (take) take(targetId)
      else connection.tell('Target.closeTarget', { targetId })
    })
    connection.on('Target.targetDestroyed', ({ targetId }) => {
      const page = [...pages].find((one) => one.targetId === targetId)
      if (page && page === windows.find(({ role }) => role === 'main')) void returnHidden(started)
      else page?.destroy()
    })
    const first = nextTarget()
    await Promise.all([
      answerRequests(connection, () => pages, served, options.reachableHosts),
      connection.send('Target.setDiscoverTargets', { discover: true }),
    ])
    startTarget = await Promise.race([first, connection.gone.then(() => null)])
    // Someone closed the first window, and the browser with it, before it was known.
    if (!startTarget) return ending ? undefined : start()
    await refuseKeptHistory(startTarget)
  }

  /** A managed browser may forbid windows that leave nothing on the disk. */
  async function refuseKeptHistory(targetId: string) {
    const [{ targetInfo }, { defaultBrowserContextId }] = await Promise.all([
      browser().send('Target.getTargetInfo', { targetId }),
      browser().send('Target.getBrowserContexts'),
    ])
    if (!defaultBrowserContextId || targetInfo.browserContextId !== defaultBrowserContextId) return
    await end()
    throw new Error('BROWSER_KEEPS_HISTORY')
  }

  function cameToEnd(ended: RunningBrowser) {
    if (running !== ended) return
    running = null
    ready = null
    startTarget = null
    expected = []
    handles = []
    contexts.clear()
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
        for (const window of windows) await giveWindow(window, window.normalBounds())
        return log('browser_returned')
      } catch (error) {
        log('browser_not_returned', { error: String(error) })
        await running?.end()
      }
    }
  }

  /** A window that nobody has used yet closes without asking. Only a new browser can bring the main one back. */
  async function returnHidden(closed: RunningBrowser) {
    if (ending) return
    mainWindow().hide()
    await closed.end()
  }

  /** The window that the browser opens next. */
  function nextTarget(): Promise<string> {
    const next = new Promise<string>((resolve, reject) => {
      expected.push(resolve)
      setTimeout(() => {
        expected = expected.filter((one) => one !== resolve)
        reject(new Error('WINDOW_NOT_OPENED'))
      }, NEW_WINDOW_MS).unref()
    })
    next.catch(() => {})
    return next
  }

  async function openWindow(wanted: WindowOptions, receive = options.receive): Promise<LiveWindow> {
    await start()
    const deps = { x11: await options.x11, onScreen: !headless }
    const window = createWindow(createPage(wanted, { ...options, receive }), wanted, deps)
    windows.push(window)
    keep(window)
    const { load } = window
    window.load = (url) => lasting(load(url))
    return orDestroyed(window, () => lasting(giveWindow(window, wanted.bounds)))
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

  /** What fails because someone closed the window meanwhile is done by the browser that brings it back. */
  async function lasting(operation: Promise<void>): Promise<void> {
    const begun = running
    try {
      await operation
    } catch (error) {
      const gone = begun?.connection.gone.then(() => true)
      const late = new Promise<false>((done) => setTimeout(done, NEW_WINDOW_MS, false).unref())
      if (ending || !(await Promise.race([gone, late]))) throw error
      await returning
    }
  }

  function keep(page: LivePage) {
    pages.add(page)
    page.on('closed', () => {
      pages.delete(page)
      const at = windows.findIndex((window) => window === page)
      if (at !== -1) windows.splice(at, 1)
    })
  }

  // Windows open one after the other: a new one is known only by being the latest.
  function giveWindow(window: LiveWindow, bounds: Rect): Promise<void> {
    const opening = lastOpening.then(async () => {
      const x11 = await options.x11
      const others = x11 ? await x11.ofProcess(running?.pid ?? 0) : []
      const first = startTarget
      startTarget = null
      const targetId = first ?? (await openPopup(window.options.origin, bounds))
      const handle = x11 ? await newHandle(x11, first ? [] : others) : null
      // Nobody need see it empty, or with the frame that it is about to lose.
      if (handle && !first) await x11?.withdraw(handle)
      await window.attach(browser(), targetId)
      await window.takePlace(browser(), targetId, handle)
      if (handle && window.role === 'dialog') await x11?.makeDialog(handle, handles[0] ?? 0)
    })
    lastOpening = opening.catch(() => {})
    return opening
  }

  async function newHandle(x: X11Windows, others: number[]): Promise<number | null> {
    for (const until = Date.now() + NEW_WINDOW_MS; Date.now() < until;) {
      const handle = (await x.ofProcess(running?.pid ?? 0)).find(
        (one) => !others.includes(one) && !handles.includes(one),
      )
      if (handle) {
        handles.push(handle)
        return handle
      }
      await wait(5)
    }
    return null
  }

  /** Only a window that the application's own window opens comes without an address bar. */
  async function openPopup(origin: string, { x, y, width, height }: Rect): Promise<string> {
    const opener = mainWindow()
    const place = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`
    const { executionContextId } = await opener.session.send('Page.createIsolatedWorld', { frameId: opener.targetId })
    const target = nextTarget()
    await opener.session.send('Runtime.evaluate', {
      expression: `void open('${origin}${BLANK_PATH}', '', '${place}')`,
      contextId: executionContextId,
      userGesture: true,
    })
    return target
  }

  function mainWindow(): LiveWindow {
    const main = windows.find((window) => window.role === 'main')
    if (!main) throw new Error('NO_MAIN_WINDOW')
    return main
  }

  async function openHidden(wanted: PageOptions, permissions: string[] = []): Promise<LivePage> {
    await start()
    const { browserContextId } = await browser().send('Target.createBrowserContext', {
      disposeOnDetach: true,
      proxyServer: 'http://127.0.0.1:9',
      proxyBypassList: '<-loopback>',
    })
    contexts.add(browserContextId)
    for (const name of permissions) {
      const { origin } = wanted
      browser().tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin, browserContextId })
    }
    const page = createPage(wanted, options)
    keep(page)
    page.on('closed', () => running?.connection.tell('Target.disposeBrowserContext', { browserContextId }))
    return orDestroyed(page, async () => {
      const hidden = { url: 'about:blank', browserContextId, hidden: true, background: true }
      await page.attach(browser(), (await browser().send('Target.createTarget', hidden)).targetId)
    })
  }

  async function workAreas(): Promise<Rect[]> {
    await returning
    const [window] = windows
    if (!window) return []
    const { screenInfos } = await window.session.send('Emulation.getScreenInfos')
    return screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }))
  }

  async function clearData(what: 'cache' | 'all') {
    for (const { session, options: page } of windows) {
      await session.send('Network.clearBrowserCache')
      if (what === 'cache') continue
      await session.send('Storage.clearDataForOrigin', { origin: page.origin, storageTypes: 'all' })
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
    await running?.end()
  }

  return {
    start,
    end,
    connection: browser,
    openWindow,
    openHidden,
    windows,
    mainWindow,
    workAreas,
    clearData,
    serve,
  }
}
