/*
 * Plays the desktop in memory, so that shell code runs without windows and a test can act as its
 * user. What the shell shows lands in `recorded`, the handlers it passes in are kept, and `person`
 * calls them back. Questions and file dialogs meet their answers in queues, so a test may answer
 * before or after the code asks. All state belongs to one `createRecordingDesk` call, so two desks
 * never see each other's records.
 */
import type { FileFilter, MenuItem, Notice, NoticeEvent, Question } from './api.ts'
import type { Desk, DeskEvent, Dialogs } from './desk.ts'
import { createEvents } from './events.ts'

/** What a person would have seen or found, in the order in which it came. */
export interface Recorded {
  /**
   * A notice stays in this list after it closes; only `open` turns false.
   */
  notices: (Notice & { open: boolean })[]
  questions: Omit<Question, 'parent'>[]
  errors: { title: string; text: string }[]
  /** What the file dialogs were opened for. */
  dialogs: { title: string; filters: FileFilter[]; several?: boolean; name?: string }[]
  printed: string[]
  opened: string[]
  /**
   * Null until the first `setTray`; each further call replaces it. An empty string in `menu` marks
   * a separator.
   */
  tray: { tooltip: string; menu: string[] } | null
  schemes: string[]
  badge: number
  clipboard: string
  opensAtLogin: boolean
}

/** What a person would answer; kept until someone asks. */
export interface Answers {
  question: number
  files: string[]
  savePath: string | null
}

export type RecordingDesk = ReturnType<typeof createRecordingDesk>

/** A fake desktop: records what it was asked to show, and lets a test simulate the person's actions. */
export function createRecordingDesk() {
  const { on, emit } = createEvents<Record<DeskEvent, []>>()
  const noticeListeners: ((event: NoticeEvent) => void)[] = []
  const shortcuts = new Map<string, () => void>()
  // Answers that nobody has asked for yet, oldest first. For each kind, `given` and `asking` are
  // never both filled, because each side empties the other's queue before it adds to its own.
  const given: { [K in keyof Answers]: Answers[K][] } = { question: [], files: [], savePath: [] }
  const asking: { [K in keyof Answers]: ((answer: Answers[K]) => void)[] } = { question: [], files: [], savePath: [] }
  let trayMenu: MenuItem[] = []
  let clickTray = () => {}
  let idle: number | null = 0
  const recorded: Recorded = {
    notices: [],
    questions: [],
    errors: [],
    dialogs: [],
    printed: [],
    opened: [],
    tray: null,
    schemes: [],
    badge: 0,
    clipboard: '',
    opensAtLogin: false,
  }

  function answerOf<K extends keyof Answers>(kind: K): Promise<Answers[K]> {
    const [ready] = given[kind].splice(0, 1)
    // Compares with undefined because 0 and null are real answers: a plain truth test would drop a
    // `savePath` of null and leave the dialog waiting.
    if (ready !== undefined) return Promise.resolve(ready)
    return new Promise((resolve) => asking[kind].push(resolve))
  }

  const desk: Desk & Dialogs = {
    start: async () => {},
    close: async () => {},
    on,
    noticesSupported: () => true,
    notify: (notice, listener) => {
      // A copy, so that closing changes the record and not the caller's notice.
      const shown = { ...notice, open: true }
      recorded.notices.push(shown)
      // Grows in step with `recorded.notices` and never shrinks, so one index finds a notice and
      // its listener, even after others have closed.
      noticeListeners.push(listener)
      // Runs after `notify` has returned, so the caller already holds the closing function when it
      // hears `shown`.
      queueMicrotask(() => listener({ kind: 'shown' }))
      return () => {
        shown.open = false
      }
    },
    setTray: ({ tooltip, menu, click }) => {
      trayMenu = menu
      clickTray = click
      recorded.tray = { tooltip, menu: menu.map((item) => (item === 'separator' ? '' : item.label)) }
    },
    hasTray: () => true,
    openExternal: async (target) => void recorded.opened.push(target),
    idleSeconds: async () => idle,
    shortcut: async (keys, pressed) => {
      // Keys that are taken give null and keep their first handler; the function returned below
      // frees them again.
      if (shortcuts.has(keys)) return null
      shortcuts.set(keys, pressed)
      return () => void shortcuts.delete(keys)
    },
    // Called without a value, it assigns the current setting to itself, so one function both reads
    // and writes.
    openAtLogin: async (set = recorded.opensAtLogin) => (recorded.opensAtLogin = set),
    registerSchemes: async (schemes) => void recorded.schemes.push(...schemes),
    forgetScheme: async () => false,
    setBadge: (count) => {
      recorded.badge = count
    },

    ask: (question) => {
      // Copied first, since deleting `parent` from the original would change the caller's
      // question.
      const asked = { ...question }
      delete asked.parent
      recorded.questions.push(asked)
      return answerOf('question')
    },
    showError: async (title, text) => void recorded.errors.push({ title, text }),
    printHtml: async (html) => void recorded.printed.push(html),
    chooseFiles: (dialog) => {
      recorded.dialogs.push(dialog)
      return answerOf('files')
    },
    chooseSavePath: (dialog) => {
      recorded.dialogs.push(dialog)
      return answerOf('savePath')
    },
    closeDialogs: async () => {
      // `splice(0)` empties the queue while handing out its content, so no dialog is answered
      // twice. Waiting questions stay open.
      for (const cancel of asking.savePath.splice(0)) cancel(null)
      for (const cancel of asking.files.splice(0)) cancel([])
    },
    readClipboard: async () => recorded.clipboard,
    writeClipboard: async (text) => {
      recorded.clipboard = text
    },
  }

  /** What a person can do at such a desktop. */
  const person = {
    answer: <K extends keyof Answers>(kind: K, answer: Answers[K]): void => {
      const [waiting] = asking[kind].splice(0, 1)
      if (waiting) waiting(answer)
      else given[kind].push(answer)
    },
    actOnNotice: (index: number, event: NoticeEvent): void => noticeListeners[index]?.(event),
    clickTray: (label?: string): void => {
      if (label === undefined) return clickTray()
      const item = trayMenu.find((one) => one !== 'separator' && one.label === label)
      // An unknown label throws, so a test can't pass by clicking nothing; `press` and
      // `actOnNotice` ignore what they don't find.
      if (!item || item === 'separator') throw new Error(`The tray's menu has no "${label}"`)
      item.click()
    },
    press: (keys: string): void => shortcuts.get(keys)?.(),
    beIdle: (seconds: number | null): void => {
      idle = seconds
    },
    tell: (event: DeskEvent): void => emit(event),
  }

  return { ...desk, recorded, person }
}
