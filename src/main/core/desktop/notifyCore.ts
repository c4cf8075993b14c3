import type { LogEvent } from '#main/core/logEvent.ts'
import type { ComputerPrefs } from '#shared/account/computerPrefs.ts'
import type { Notice, NoticeEvent, Off } from '#shell/api.ts'

import { notificationContent, type NoticeText, type NotifyRequest, shouldNotify } from './noticeRules.ts'

const LEDGER_SIZE = 1000
/** Whoever used Kivo this recently may be at the desk, and sees the counts. The next input tells. */
const AT_WORK_MS = 60_000

export interface NotifyDeps {
  prefs: () => ComputerPrefs
  /** Then no notice names a client, whatever the person chose for themselves. */
  locked: () => boolean
  supported: () => boolean
  /** Whether one of our windows is in front. That doesn't mean that somebody is there. */
  focused: () => boolean
  isSomebodyThere: (withinMs: number) => boolean
  /** Returns a function that closes the notice. */
  show: (notice: Notice, listener: (event: NoticeEvent) => void) => Off
  /** Brings the main window forward, at a screen if one is named. */
  open: (route?: string) => void
  setBadge: (count: number) => void
  warn: LogEvent
}

const keyOf = ({ kind, key }: NotifyRequest) => (key === undefined ? null : `${kind}:${key}`)

/** Every notice of the system passes through here. */
export function createNotify(deps: NotifyDeps) {
  const shown = new Set<string>()
  /** Closes each notice that the desktop still shows or lists. */
  const open = new Map<Off, { request: NotifyRequest; text: NoticeText }>()
  /** By the key of the notice, if it has one. */
  const waiting = new Map<unknown, NodeJS.Timeout>()

  function remember(key: string) {
    shown.add(key)
    const [oldest] = shown
    if (shown.size > LEDGER_SIZE && oldest !== undefined) shown.delete(oldest)
  }

  /**
   * Nothing pops up while someone types. If no input follows, they had just left. The input may also have been the one
   * that locked Kivo or led to another program, and then nobody sees the counts.
   */
  function showUnlessUsed(request: NotifyRequest): void {
    const key = keyOf(request)
    if (key && waiting.has(key)) return
    const timer = setTimeout(() => {
      waiting.delete(key ?? timer)
      const isUsed = deps.isSomebodyThere(AT_WORK_MS)
      if (isUsed && deps.focused()) return
      if (request.isUnread?.() ?? (!isUsed || deps.locked())) show(request)
    }, AT_WORK_MS).unref()
    waiting.set(key ?? timer, timer)
  }

  /** False when it was suppressed, or waits. */
  function notify(request: NotifyRequest): boolean {
    if (request.evenWhenFocused || !deps.focused() || !deps.isSomebodyThere(AT_WORK_MS)) return show(request)
    showUnlessUsed(request)
    return false
  }

  function show(request: NotifyRequest): boolean {
    const { notifications, sounds } = deps.prefs()
    if (!deps.supported() || !shouldNotify(notifications, request)) return false
    const key = keyOf(request)
    if (key && shown.has(key)) return false
    if (key) remember(key)

    const text = notificationContent(notifications.show_names && !deps.locked(), request)
    put(request, text, !sounds.notification_sound)
    return true
  }

  function put(request: NotifyRequest, text: NoticeText, silent: boolean): void {
    const close = deps.show({ ...text, silent }, ({ kind }) => {
      if (kind === 'clicked') deps.open(request.routeTo)
      if (kind === 'closed' || kind === 'failed') open.delete(close)
      if (kind !== 'failed') return
      deps.warn('notice_failed', { kind: request.kind })
      const key = keyOf(request)
      if (key) shown.delete(key)
    })
    open.set(close, { request, text })
  }

  /** For a lock: desktops keep a list of notices, where anybody could read on. */
  function hideNames(): void {
    for (const [close, { request, text }] of open) {
      const hidden = notificationContent(false, request)
      if (hidden.title === text.title && hidden.body === text.body) continue
      close()
      open.delete(close)
      put(request, hidden, true)
    }
  }

  /** A notice may name a client, so none stays for the next person or practice. */
  function closeNotices() {
    for (const close of open.keys()) close()
    open.clear()
    for (const timer of waiting.values()) clearTimeout(timer)
    waiting.clear()
  }

  function setBadge(count: unknown): number {
    const whole = typeof count === 'number' && Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : 0
    try {
      deps.setBadge(whole)
    } catch (error) {
      deps.warn('badge_failed', { error: String(error) })
    }
    return whole
  }

  return {
    notify,
    setBadge,
    hideNames,
    closeNotices,
    /** For sign-out. */
    resetNotifications: () => {
      closeNotices()
      shown.clear()
      setBadge(0)
    },
  }
}
