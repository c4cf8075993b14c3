import type { Protocol } from 'devtools-protocol/types/protocol.js'

import type { KeptStorage, PageEvents, PageOptions, ShellPage } from '#shell/api.ts'
import { createEvents } from '#shell/events.ts'

import { linkBridge, type BridgeLink, type Receive } from './bridgeLink.ts'
import type { Connection, Session } from './connection.ts'
import { prepareGuard, type GuardNotice } from './guard.ts'
import { handleBeforeUnload } from './leaving.ts'
import { BLANK_PATH, type Requester } from './requests.ts'

/** A page that outlives its browser: after a crash it is attached to a new target and loads what it showed. */
export interface LivePage extends ShellPage, Requester {
  attach: (browser: Connection, targetId: string) => Promise<void>
  /** Shows what it showed before a crash. */
  loadAgain: () => Promise<void>
  readonly session: Session
  /** Asked when its window is to close; otherwise it may. */
  askBeforeClosing: (mayClose: () => boolean) => void
  /** Notices from the page's guard: focus, input, and links that want a new window. */
  onNotice: (hear: (notice: GuardNotice) => void) => void
}

export interface PageDeps {
  receive: (page: ShellPage, ...message: Parameters<Receive>) => unknown
  development: boolean
  /** The person pressed the quit shortcut. */
  quit: () => void
}

const WHEN_LOADED = `document.readyState === 'complete' || new Promise((loaded) => addEventListener('load', loaded))`
const WHEN_IDLE = `new Promise((done) => requestIdleCallback(done, { timeout: 1000 }))`
let lastPage = 0

/** Asks the page itself: an event could still be the last page's. */
export async function whenLoaded(session: Session): Promise<void> {
  await session.send('Runtime.evaluate', { expression: WHEN_LOADED, awaitPromise: true })
}

export function createPage(options: PageOptions, { receive, development, quit }: PageDeps): LivePage {
  const { on, emit } = createEvents<PageEvents>()
  const id = `page-${(lastPage += 1)}`
  let live: { browser: Connection; session: Session; targetId: string; link: BridgeLink | null } | null = null
  let guard: (() => Promise<unknown>) | null = null
  let url = ''
  let wanted = ''
  let destroyed = false
  let sent = false
  let mayClose = () => true
  let noticed = (_notice: GuardNotice) => {}

  function current() {
    if (!live || destroyed) throw new Error('PAGE_GONE')
    return live
  }

  async function attach(browser: Connection, targetId: string) {
    const session = await browser.attach(targetId)
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      url = frame.url + (frame.urlFragment ?? '')
      // The browser asks before it closes a page only if someone has used it.
      session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
    })
    session.on('Page.navigatedWithinDocument', (moved) => {
      if (moved.frameId === targetId) url = moved.url
    })
    session.on('Page.loadEventFired', () => emit('loaded'))
    session.on('Page.windowOpen', (opened) => {
      if (!opened.url.endsWith(BLANK_PATH)) emit('open-window', opened.url)
    })
    session.on('Inspector.targetCrashed', () => emit('crashed'))
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      hearConsole(session, type, args.map(({ value, description }) => String(value ?? description)).join(' '))
    })
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
      hearConsole(session, 'error', exceptionDetails.exception?.description ?? exceptionDetails.text)
    })
    session.on('Log.entryAdded', ({ entry }) => hearConsole(session, entry.level, entry.text))

    handleBeforeUnload(session, {
      frameId: targetId,
      origin: options.origin,
      isSent: () => sent || destroyed,
      mayClose: () => mayClose(),
      refused: page.navigationRefused,
    })

    live = { browser, session, targetId, link: null }
    // It makes the window's first, empty document run all scripts for new documents, so it comes before there are any.
    session.tell('Runtime.enable')
    const [link, install] = await Promise.all([
      options.bridge ? linkBridge(session, targetId, options.bridge, (...message) => receive(page, ...message)) : null,
      prepareGuard(session, {
        browser,
        development,
        hear: (notice) => {
          if (notice.kind === 'open') emit('open-window', notice.url)
          else if (notice.kind === 'quit') quit()
          else noticed(notice)
        },
      }),
      options.storage && keepStorage(session, options.origin, options.storage),
      session.send('Log.enable'),
      session.send('Page.setDownloadBehavior', { behavior: 'deny' }),
      session.send('Inspector.enable'),
    ])
    live.link = link
    guard = install
    await loadAgain()
  }

  function hearConsole(session: Session, level: string, text: string) {
    emit('console', level, text)
    // The browser keeps whatever its messages name. A warning about the unlock form kept the typed password in memory.
    if (!development) session.tell('Runtime.discardConsoleEntries')
  }

  async function load(target: string) {
    const { session } = current()
    wanted = target
    sent = true
    const { errorText } = await session.send('Page.navigate', { url: target }).finally(() => (sent = false))
    if (errorText) throw new Error(`PAGE_NOT_LOADED: ${errorText}`)
    await whenLoaded(session)
    guardOnce(session).catch(() => {})
    // Going back would leave the page, which the browser asks for as if the window were to close.
    session.tell('Page.resetNavigationHistory')
  }

  /** Its world takes as long to make as half the page, so the first document is painted before. */
  async function guardOnce(session: Session) {
    const install = guard
    guard = null
    if (!install) return
    await session.send('Runtime.evaluate', { expression: WHEN_IDLE, awaitPromise: true }).catch(() => {})
    await install()
  }

  async function loadAgain() {
    if (!wanted || destroyed) return
    await load(url.startsWith(`${options.origin}/`) ? url : wanted).catch(() => emit('crashed'))
  }

  const page: LivePage = {
    id,
    options,
    get url() {
      return url
    },
    get destroyed() {
      return destroyed
    },
    get session() {
      return current().session
    },
    get targetId() {
      return live?.targetId ?? ''
    },
    attach,
    load,
    loadAgain,
    on,
    send: (channel, ...values) => live?.link?.push(channel, values),
    askBeforeClosing: (decide) => {
      mayClose = decide
    },
    onNotice: (hear) => {
      noticed = hear
    },
    navigationRefused: (refused) => emit('navigate-refused', refused),
    destroy: () => {
      if (destroyed) return
      destroyed = true
      live?.browser.tell('Target.closeTarget', { targetId: live.targetId })
      emit('closed')
    },
  }
  return page
}

/** Restores the stored entries before the page's scripts first run, and tracks every change. */
async function keepStorage(session: Session, origin: string, { read, write }: KeptStorage) {
  // The events also tell of the page's session storage, which ends with it.
  const keep = ({ isLocalStorage }: Protocol.DOMStorage.StorageId, key: string, value: string | null) => {
    if (isLocalStorage) write(key, value)
  }
  session.on('DOMStorage.domStorageItemAdded', ({ storageId, key, newValue }) => keep(storageId, key, newValue))
  session.on('DOMStorage.domStorageItemUpdated', ({ storageId, key, newValue }) => keep(storageId, key, newValue))
  session.on('DOMStorage.domStorageItemRemoved', ({ storageId, key }) => keep(storageId, key, null))
  session.on('DOMStorage.domStorageItemsCleared', ({ storageId }) => {
    for (const key of Object.keys(read())) keep(storageId, key, null)
  })
  const entries = JSON.stringify(Object.entries(read()))
  const [{ identifier }] = await Promise.all([
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `if (self === top && origin === '${origin}') for (const [key, value] of ${entries}) localStorage.setItem(key, value)`,
    }),
    session.send('DOMStorage.enable'),
  ])
  // From then on the browser's copy is the newer one.
  const off = session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId || !frame.url.startsWith(`${origin}/`) || frame.url.endsWith(BLANK_PATH)) return
    off()
    session.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier })
  })
}
