import { createServer, type AddressInfo, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

import type { Protocol } from 'devtools-protocol/types/protocol.js'

import type { Connection } from './connection.ts'
import { spawnBrowser, type BrowserOptions } from './launchBrowser.ts'
import { BLANK_PATH } from './requests.ts'
import type { X11Windows } from './x11Windows.ts'

/** What draws in three dimensions on a computer without a graphics card takes 10 MB, and no screen of ours needs it. */
const WITHOUT_3D = '--disable-software-rasterizer'

export interface OpenBrowser {
  connection: Connection
  end: () => Promise<void>
  /** The browser's initial window; later calls get null. */
  takeFirstWindow: () => string | null
  /** The window that the browser opens next. */
  nextWindow: () => Promise<string>
  /** A context for pages that no one sees, which share nothing with the windows and reach no network. */
  hiddenContext: () => Promise<string>
  /** The X11 handle of the window that appeared last. */
  handleOfLast: (x11: X11Windows, others: number[]) => Promise<number | null>
  /** All windows that the desktop knows of this browser, file dialogs too. */
  handles: (x11: X11Windows) => Promise<number[]>
}

type Target = Protocol.Target.TargetInfo

export const NEW_WINDOW_MS = 10_000
/** Usually the main window's page is there before, and would only wait for an empty one to load first. */
const BLANK_AFTER_MS = 50
/** Nothing listens there. */
const CLOSED_PORT = 9

/** Starts the browser, and closes every window in it that nobody here has asked for. */
export async function openBrowser(
  options: BrowserOptions & { origin: string },
  prepare: (connection: Connection) => Promise<void>,
): Promise<OpenBrowser> {
  const silence = await listenSilently()
  const silentHost = { name: new URL(options.origin).hostname, port: silence.port }
  const blankPage = options.origin + BLANK_PATH
  const extraFlags = [WITHOUT_3D, ...options.extraFlags]
  const browser = spawnBrowser({ ...options, silentHost, extraFlags }, blankPage)
  const { pid, connection, end, ready } = await browser.catch((error: unknown) => {
    silence.end()
    throw error
  })
  void connection.gone.then(silence.end)
  // By then another request has replaced the one that was waiting.
  const off = connection.on('Fetch.requestPaused', () => {
    off()
    silence.end()
  })
  const contexts = new Set<string>()
  const taken: number[] = []
  let expected: ((target: Target) => void)[] = []

  connection.on('Target.targetCreated', ({ targetInfo }) => {
    const { type, targetId, browserContextId = '' } = targetInfo
    if (type !== 'page' || contexts.has(browserContextId)) return
    const take = expected.shift()
    if (take) take(targetInfo)
    else connection.tell('Target.closeTarget', { targetId })
  })

  function nextTarget(begun = Promise.resolve()): Promise<Target> {
    const next = new Promise<Target>((resolve, reject) => {
      expected.push(resolve)
      const giveUp = () => {
        expected = expected.filter((one) => one !== resolve)
        reject(new Error('WINDOW_NOT_OPENED'))
      }
      begun.then(
        () => setTimeout(giveUp, NEW_WINDOW_MS).unref(),
        () => {},
      )
      void connection.gone.then(() => reject(new Error('BROWSER_GONE')))
    })
    next.catch(() => {})
    return next
  }

  // All sent at once, so that the browser answers them together.
  const first = nextTarget(ready)
  const prepared = Promise.all([
    connection.send('Target.getBrowserContexts'),
    prepare(connection),
    connection.send('Target.setDiscoverTargets', { discover: true }),
  ])
  prepared.catch(() => {})
  await ready
  const [{ targetId, browserContextId }, [{ defaultBrowserContextId }]] = await Promise.all([first, prepared]).catch(
    async (error: unknown) => {
      // The first window was closed during the check. This browser exits, and the caller tries again.
      await end()
      throw new Error('BROWSER_GONE', { cause: error })
    },
  )
  // A managed browser may forbid windows that leave nothing on the disk.
  if (defaultBrowserContextId !== undefined && browserContextId === defaultBrowserContextId) {
    await end()
    throw new Error('BROWSER_KEEPS_HISTORY')
  }
  let firstWindow: string | null = targetId

  setTimeout(() => void showBlank().catch(() => {}), BLANK_AFTER_MS).unref()

  /** If the application still loads: otherwise the window stays dark grey, and its title is an address. */
  async function showBlank() {
    if (!firstWindow) return
    const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true })
    // The main window may have begun to load its page meanwhile, and this would replace it.
    if (firstWindow) await connection.session(sessionId).send('Page.navigate', { url: blankPage })
    connection.tell('Target.detachFromTarget', { sessionId })
  }

  return {
    connection,
    end,
    nextWindow: async () => (await nextTarget()).targetId,
    takeFirstWindow: () => {
      const window = firstWindow
      firstWindow = null
      return window
    },
    hiddenContext: async () => {
      const { browserContextId } = await connection.send('Target.createBrowserContext', {
        disposeOnDetach: true,
        proxyServer: 'http://127.0.0.1:9',
        proxyBypassList: '<-loopback>',
      })
      contexts.add(browserContextId)
      return browserContextId
    },
    handles: (x11) => x11.ofProcess(pid),
    handleOfLast: async (x11, others) => {
      for (const until = Date.now() + NEW_WINDOW_MS; Date.now() < until; await wait(5)) {
        const handles = await x11.ofProcess(pid)
        const handle = handles.find((one) => !others.includes(one) && !taken.includes(one))
        if (handle) taken.push(handle)
        if (handle) return handle
      }
      return null
    },
  }
}

/**
 * A port that accepts connections and never answers. The browser requests its first page before the shell can answer for
 * it, and while it waits, it starts the process that will draw the main window. A page of another origin, or an error
 * page, would have a process of its own, and the main window would wait for a second one.
 */
async function listenSilently() {
  const sockets = new Set<Socket>()
  const server = createServer((socket) => {
    sockets.add(socket)
    socket.on('error', () => {})
  })
  await new Promise<void>((done) => {
    server.on('error', () => done())
    server.listen(0, '127.0.0.1', done)
  })
  return {
    port: (server.address() as AddressInfo | null)?.port ?? CLOSED_PORT,
    end: () => {
      server.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}
