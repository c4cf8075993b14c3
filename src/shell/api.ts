// What a desktop runtime offers. Services know only these types, so another runtime can stand behind them.

export type Off = () => void

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface Frame {
  left: number
  right: number
  top: number
  bottom: number
}

/**
 * A window is found by its role. The card has no frame, stays on top, is left out of the taskbar and appears without the
 * keyboard's focus; dialogs are the shell's own and in no list.
 */
export type WindowRole = 'main' | 'card' | 'dialog'

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** Who sent a message. Only a page's own scripts in its top frame can; a frame inside it reaches no channel. */
export interface Sender {
  page: ShellPage
  url: string
}

export interface Reply {
  status?: number
  headers?: Record<string, string>
  body: Uint8Array | string
}

export interface PageOptions {
  /** Where the page lives, such as "https://kivo.invalid": a made-up host, one for each role. */
  origin: string
  /** Serves every request to that origin; null is "not found". Without it a real server answers: the screens' in development. */
  answer?: (url: string) => Reply | null | Promise<Reply | null>
  /** Bundled code that builds the page's bridge, run before the page's own scripts. */
  bridge?: string
  storage?: KeptStorage
}

/**
 * A page's local storage lives only in memory. The caller stores what must outlive the browser, and it is restored at
 * load.
 */
export interface KeptStorage {
  read: () => Record<string, string>
  /** Null when the page has removed it. */
  write: (key: string, value: string | null) => void
}

export interface PageEvents {
  loaded: []
  crashed: []
  closed: []
  /** A new window was asked for and refused; its address. */
  'open-window': [url: string]
  /** A navigation away from the page's own host was refused; its address. */
  'navigate-refused': [url: string]
  console: [level: string, text: string]
}

export interface ShellPage {
  readonly id: string
  readonly url: string
  readonly destroyed: boolean
  load: (url: string) => Promise<void>
  send: (channel: string, ...values: unknown[]) => void
  on: <E extends keyof PageEvents>(event: E, listener: (...details: PageEvents[E]) => void) => Off
  destroy: () => void
}

/** The main window is on the screen at once, empty until its page has loaded; the others come with `show`. */
export interface WindowOptions extends PageOptions {
  role: WindowRole
  bounds: Rect
  minSize?: { width: number; height: number }
}

export type CloseAction = 'hide' | 'minimize' | 'close'

export interface ShellWindow extends ShellPage {
  readonly role: WindowRole
  readonly visible: boolean
  readonly focused: boolean
  show: () => void
  hide: () => void
  focus: () => void
  bounds: () => Promise<Rect>
  /** Its place when it is neither maximized nor full-screen, as last seen. */
  normalBounds: () => Rect
  /** What the desktop's title bar and borders add around the bounds. */
  frame: () => Promise<Frame>
  setBounds: (bounds: Partial<Rect>) => void
  state: () => Promise<WindowState>
  setState: (state: WindowState) => void
  /** Called at every attempt to close; without a callback the window only hides. */
  onClose: (decide: () => CloseAction) => Off
  onFocus: (listener: (focused: boolean) => void) => Off
}

export type MenuItem = { label: string; enabled?: boolean; click: () => void } | 'separator'

export interface Notice {
  title: string
  body: string
  silent?: boolean
  actions?: string[]
}

export type NoticeEvent =
  | { kind: 'shown' | 'clicked' | 'closed' }
  | { kind: 'action'; index: number }
  | { kind: 'failed'; error: string }

export interface Question {
  message: string
  detail?: string
  buttons: string[]
  /** The button that Enter presses, and the one that closing the box stands for. */
  defaultButton?: number
  cancelButton?: number
  parent?: ShellWindow
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface ShellEvents {
  /** The arguments of a second launch, which has already ended. */
  'second-launch': [args: string[]]
  'open-url': [url: string]
  activate: []
  /** The windows stay open until the work handed to `waitFor` has settled. */
  'before-quit': [waitFor: (work: Promise<unknown>) => void]
  suspend: []
  resume: []
  'lock-screen': []
  'unlock-screen': []
}

export interface DesktopShell {
  /** Whether this is the one running instance, or has handed its arguments to it and must end. */
  claimInstance: () => Promise<'first' | 'handed-over'>
  /** Resolves when the browser runs and windows can be opened. */
  start: () => Promise<void>
  /** Emits 'before-quit', closes every window and resolves when the shell has stopped. */
  quit: () => Promise<void>
  on: <E extends keyof ShellEvents>(event: E, listener: (...details: ShellEvents[E]) => void) => Off

  openWindow: (options: WindowOptions) => Promise<ShellWindow>
  /** A page that no one sees, in a browser context of its own. */
  openHidden: (options: PageOptions) => Promise<ShellPage>
  /** Draws a document without running its scripts or loading anything but what it holds. Sizes follow its `@page` rules. */
  htmlToPdf: (html: string) => Promise<Uint8Array>
  /** Opens the system's print dialog and resolves when it has closed; whether it printed can't be known. */
  printHtml: (html: string) => Promise<void>
  windows: () => ShellWindow[]
  windowOf: (role: WindowRole) => ShellWindow | null
  workAreas: () => Promise<Rect[]>

  /** Handles the bridges' `invoke`. Only an error's message reaches the page. */
  handle: (channel: string, handler: (from: Sender, ...values: unknown[]) => unknown) => void
  /** Listens to the bridges' `send`. */
  listen: (channel: string, listener: (from: Sender, ...values: unknown[]) => void) => Off

  noticesSupported: () => boolean
  /** Returns a function that closes the notice. */
  notify: (notice: Notice, listener: (event: NoticeEvent) => void) => Off
  setTray: (tray: { icon: string; tooltip: string; menu: MenuItem[]; click: () => void }) => void
  /** Whether the desktop shows the tray icon right now. */
  hasTray: () => boolean
  ask: (question: Question) => Promise<number>
  showError: (title: string, text: string) => Promise<void>
  chooseFiles: (options: { title: string; filters: FileFilter[]; several?: boolean }) => Promise<string[]>
  /** Proposes the neutral name where `closeDialogs` couldn't close the dialog. */
  chooseSavePath: (options: {
    title: string
    name: string
    neutralName: string
    filters: FileFilter[]
  }) => Promise<string | null>
  /**
   * Cancels every question, print and file dialog, and keeps marked text from being pasted. Only X11 lets file dialogs and
   * menus be closed.
   */
  closeDialogs: () => Promise<void>

  /** Opens a web address or a file with the system's default program; rejects when that fails. */
  openExternal: (urlOrPath: string) => Promise<void>
  readClipboard: () => Promise<string>
  writeClipboard: (text: string) => Promise<void>
  /** Since the last input anywhere or, where the system doesn't tell, in our own windows. */
  idleSeconds: () => Promise<number>
  /**
   * Registers a global shortcut such as "CmdOrCtrl+Shift+A". Null when it is taken or unsupported; rejects an invalid
   * accelerator.
   */
  shortcut: (keys: string, pressed: () => void) => Promise<Off | null>
  openAtLogin: (set?: boolean) => Promise<boolean>
  registerSchemes: (schemes: string[]) => Promise<void>
  /** Stops opening the scheme's links; false when they didn't open this application. */
  forgetScheme: (scheme: string) => Promise<boolean>
  setBadge: (count: number) => void
  clearData: () => Promise<void>
}

/** The system's keychain. Every operation rejects when it can't be reached. */
export interface KeychainAccess {
  get: (service: string, account: string) => Promise<string | null>
  set: (service: string, account: string, secret: string) => Promise<void>
  /** The same entries for an ASCII secret that must not become a string, which nothing can zero. */
  getBytes: (service: string, account: string) => Promise<Buffer | null>
  setBytes: (service: string, account: string, secret: Buffer) => Promise<void>
  delete: (service: string, account: string) => Promise<boolean>
  list: (service: string) => Promise<{ account: string; password: string }[]>
}

/** Encrypts short strings under a key that the system's keychain holds. */
export interface StringEncryption {
  available: () => Promise<boolean>
  encrypt: (text: string) => Promise<Uint8Array>
  decrypt: (bytes: Uint8Array) => Promise<{ text: string; encryptAgain: boolean }>
}
