import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { DesktopShell, Rect, ShellWindow } from '#shell/api.ts'

import { cardPosition, resizedCard } from './cardGeometry.ts'
import type { CallWindowUpdate, CardState } from './page/cardState.ts'

const CARD_ORIGIN = 'https://card.kivo.invalid'
/** Until the first page has said how high it is. A ringing card mostly is, so it needn't wait for its window. */
const FIRST_HEIGHT = 104

export interface CardSource {
  /** What the card should show right now; null when there should be none. */
  shown: () => CardState | null
  /** The person or the desktop closed the window. */
  onClosed: () => void
}

export interface CardSurfaceDeps extends CardSource {
  shell: () => Pick<DesktopShell, 'openWindow' | 'windowOf' | 'workAreas' | 'listen'>
  bridge: () => string
  onAction: (action: string, argument: unknown) => void
  onFocus: (focused: boolean) => void
  warn: LogEvent
}

/**
 * The card's window. Opening it and loading a page take time while the call moves on, so every step waits its turn and
 * then acts on what is to be shown by then. No update is lost to a page that is still loading.
 */
export function createCardSurface({ shell, shown, warn, ...deps }: CardSurfaceDeps) {
  let window: ShellWindow | null = null
  let windowClosed = Promise.resolve()
  /** The window's, and the one that its page last asked for. */
  let [height, wanted] = [FIRST_HEIGHT, FIRST_HEIGHT]
  let fitting: Promise<unknown> = Promise.resolve()
  /** Counts pages. Steps and clicks that belong to an earlier one are dropped. */
  let pageNumber = 0
  let steps = Promise.resolve()

  const pageUrl = () => `${CARD_ORIGIN}/${pageNumber}`

  function inTurn(step: (isCurrent: () => boolean) => Promise<void> | void): void {
    const number = pageNumber
    const isCurrent = () => number === pageNumber
    steps = steps
      .then(() => (isCurrent() ? step(isCurrent) : undefined))
      .catch((error: unknown) => {
        if (isCurrent()) warnOf(warn, 'call_window_failed')(error)
      })
  }

  async function anchor(): Promise<Rect | null> {
    const main = shell().windowOf('main')
    if (!main?.visible) return null
    const [bounds, state] = await Promise.all([main.bounds(), main.state()])
    return state === 'minimized' ? null : bounds
  }

  async function open(): Promise<ShellWindow> {
    const pages = Promise.all([import('./page/cardPage.ts'), import('./page/cardFonts.ts')])
    const [main, areas] = await Promise.all([
      anchor().catch(() => null),
      shell()
        .workAreas()
        .catch(() => []),
    ])
    height = wanted
    const opened = await shell().openWindow({
      role: 'card',
      origin: CARD_ORIGIN,
      bridge: deps.bridge(),
      bounds: cardPosition(height, main, areas),
      answer: async (url) => {
        const [{ cardPage }, { cardFont }] = await pages
        const card = url === pageUrl() && shown()
        return card ? cardPage(card) : (cardFont(url) ?? { status: 204, body: '' })
      },
    })
    const stopListening = shell().listen('call-window-action', (from, action, argument) => {
      if (from.page !== opened || from.url !== pageUrl() || typeof action !== 'string') return
      if (action !== 'height') return deps.onAction(action, argument)
      wanted = Number(argument) || wanted
      void fit()
    })
    windowClosed = new Promise((resolve) => opened.on('closed', resolve))
    opened.onFocus(deps.onFocus)
    opened.on('closed', () => {
      stopListening()
      deps.onFocus(false)
      if (window !== opened) return
      window = null
      deps.onClosed()
    })
    return opened
  }

  async function setWindowHeight(): Promise<void> {
    const card = window
    if (!card || wanted === height) return
    height = wanted
    // Read from the window, since the person may have dragged it.
    const [bounds, areas] = await Promise.all([card.bounds(), shell().workAreas()])
    card.setBounds(resizedCard(bounds, height, areas))
    // The answer comes once the window has its new size.
    await card.bounds()
  }

  /** A request to a window that closes meanwhile may take long to fail, and the next call's card can't wait for that. */
  const whileOpen = (work: Promise<unknown>) => Promise.race([work, windowClosed]).then(() => {})

  /** One resizing after the other, since each begins from where the window is. */
  const fit = () =>
    (fitting = fitting.then(() => whileOpen(setWindowHeight())).catch(warnOf(warn, 'call_window_failed')))

  async function showPage(isCurrent: () => boolean): Promise<void> {
    const card = (window ??= await open())
    if (!isCurrent()) return
    await whileOpen(card.load(pageUrl()).then(fit))
    if (isCurrent() && !card.destroyed && !card.visible) card.show()
  }

  function destroy(): void {
    const card = window
    window = null
    card?.destroy()
  }

  return {
    load(): void {
      pageNumber += 1
      inTurn((isCurrent) =>
        // Without its card a call can be neither answered nor ended, so it gets a second try in a new window.
        showPage(isCurrent).catch((error: unknown) => {
          warnOf(warn, 'call_window_retry')(error)
          destroy()
          return isCurrent() ? showPage(isCurrent) : undefined
        }),
      )
    },
    send: (update: CallWindowUpdate) => inTurn(() => window?.send('call-window-update', update)),
    close(): void {
      pageNumber += 1
      destroy()
      // For a window that is still opening.
      inTurn(destroy)
    },
  }
}

export type CardSurface = ReturnType<typeof createCardSurface>
