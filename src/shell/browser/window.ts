import type { CloseAction, Frame, Rect, ShellWindow, WindowOptions, WindowState } from '#shell/api.ts'
import { createEvents } from '#shell/events.ts'

import type { Connection } from './connection.ts'
import type { LivePage } from './page.ts'
import type { X11Windows } from './x11Windows.ts'

export interface LiveWindow extends ShellWindow, LivePage {
  readonly options: WindowOptions
  /** Takes the window that a started browser has opened for this page. */
  takePlace: (browser: Connection, targetId: string, handle: number | null, main?: number | null) => Promise<void>
  closeAction: () => CloseAction
  secondsSinceInput: () => number
  /** The X11 window handle, where there is one. */
  handle: () => number | null
}

export interface WindowDeps {
  x11: X11Windows | null
  /** Without a screen, being hidden is only remembered. */
  onScreen: boolean
}

/** A page that crashes again at once is reloaded after a pause, to avoid a crash loop. */
const CALM_MS = 10_000
const AGAIN_MS = 3_000

/** Outside X11 the browser's own bounds include the frame. */
const NO_FRAME: Frame = { left: 0, right: 0, top: 0, bottom: 0 }

/** A page with a place on the screen. Closing it only hides it, unless someone decides otherwise. */
export function createWindow(page: LivePage, options: WindowOptions, { x11, onScreen }: WindowDeps): LiveWindow {
  const { on, emit } = createEvents<{ focus: [focused: boolean] }>()
  let place: { browser: Connection; windowId: number; handle: number | null } | null = null
  let visible = options.role === 'main'
  let focused = false
  let lastInputAt = performance.now()
  let normalBounds = options.bounds
  let decide: () => CloseAction = () => (options.role === 'main' ? 'hide' : 'close')

  async function takePlace(browser: Connection, targetId: string, handle: number | null, main?: number | null) {
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })
    place = { browser, windowId, handle }
    // The last browser could no longer tell that its window lost the focus.
    if (focused) emit('focus', (focused = false))
    if (handle && options.role === 'card') await x11?.makeCard(handle)
    if (handle && options.role === 'dialog') await x11?.makeDialog(handle, main ?? 0)
    if (handle) await x11?.setMinSize(handle, options.minSize ?? { width: 1, height: 1 })
    setBounds(normalBounds)
    if (!visible) hide()
  }

  function mayClose(): boolean {
    const action = decide()
    if (action === 'close') return true
    if (action === 'minimize') setState('minimized')
    else hide()
    return false
  }

  function hide() {
    visible = false
    if (place?.handle) void x11?.withdraw(place.handle)
    else if (onScreen) setState('minimized')
  }

  function show() {
    visible = true
    // What is being typed goes on where it was begun when a card appears.
    if (place?.handle) return void x11?.present(place.handle, options.role !== 'card')
    if (onScreen) restore().catch(() => {})
    if (place && !page.destroyed) page.session.tell('Page.bringToFront')
  }

  /** A maximized window stays maximized. */
  async function restore() {
    if ((await look()).state === 'minimized') setState('normal')
  }

  function setState(windowState: WindowState) {
    place?.browser.tell('Browser.setWindowBounds', { windowId: place.windowId, bounds: { windowState } })
  }

  function setBounds(bounds: Partial<Rect>) {
    normalBounds = { ...normalBounds, ...bounds }
    const { x: left, y: top, width, height } = normalBounds
    place?.browser.tell('Browser.setWindowBounds', { windowId: place.windowId, bounds: { left, top, width, height } })
  }

  async function look(): Promise<{ bounds: Rect; state: WindowState }> {
    if (!place) return { bounds: normalBounds, state: 'normal' }
    const { bounds } = await place.browser.send('Browser.getWindowBounds', { windowId: place.windowId })
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds
    if (state === 'normal') normalBounds = { x, y, width, height }
    return { bounds: { x, y, width, height }, state }
  }

  page.askBeforeClosing(mayClose)
  page.onNotice((notice) => {
    if (notice.kind === 'input') return void (lastInputAt = performance.now())
    if (notice.kind === 'open' || focused === (notice.kind === 'focus')) return
    focused = notice.kind === 'focus'
    // Records the bounds: whoever moves a window also focuses or leaves it.
    void look().catch(() => {})
    emit('focus', focused)
  })
  let lastCrash = 0
  page.on('crashed', () => {
    const pause = Date.now() - lastCrash < CALM_MS ? AGAIN_MS : 0
    lastCrash = Date.now()
    setTimeout(() => void page.loadAgain(), pause).unref()
  })

  // The window and its page are one object, so a message's sender is also its window.
  return Object.defineProperties(
    page as LiveWindow,
    Object.getOwnPropertyDescriptors({
      role: options.role,
      get visible() {
        return visible
      },
      // A page needn't notice that its window was put away.
      get focused() {
        return visible && focused
      },
      takePlace,
      closeAction: () => decide(),
      secondsSinceInput: () => Math.floor((performance.now() - lastInputAt) / 1000),
      handle: () => place?.handle ?? null,
      show,
      hide,
      focus: show,
      bounds: async () => (await look()).bounds,
      normalBounds: () => normalBounds,
      frame: async () => (place?.handle && x11 ? x11.frameOf(place.handle) : NO_FRAME),
      setBounds,
      state: async () => (await look()).state,
      setState,
      onClose: (answer: typeof decide) => {
        decide = answer
        return () => void (decide = () => 'hide')
      },
      onFocus: (listener: (focused: boolean) => void) => on('focus', listener),
    }),
  )
}
