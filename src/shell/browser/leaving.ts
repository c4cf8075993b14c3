import type { Session } from './connection.ts'

export interface Leaving {
  frameId: string
  origin: string
  /** Whether this process started the navigation. */
  isSent: () => boolean
  mayClose: () => boolean
  refused: (url: string) => void
}

/** How soon the beforeunload dialog follows a navigation that the page's own scripts started. */
const SAME_MOMENT_MS = 50

/** The beforeunload dialog doesn't say whether the window is closing or the page is navigating. */
export function handleBeforeUnload(session: Session, { frameId, origin, isSent, mayClose, refused }: Leaving) {
  let navigation = { at: 0, url: '' }

  function mayGo(url: string): boolean {
    const own = URL.canParse(url) && new URL(url).origin === origin
    if (!own) refused(url)
    return own
  }

  session.on('Page.frameRequestedNavigation', (requested) => {
    if (requested.frameId === frameId) navigation = { at: Date.now(), url: requested.url }
  })
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    const requested = Date.now() - navigation.at < SAME_MOMENT_MS
    const may = () => isSent() || (requested ? mayGo(navigation.url) : mayClose())
    session.tell('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' && may() })
  })
}
