/*
 * Shows notices through the desktop's notification service and passes its signals back to whoever
 * sent each notice. The signals name a notice only by the id that the service gave it, so a map
 * from id to listener connects the two. Signals are subscribed to before the service is watched,
 * and its capabilities are read anew each time it is reported as served.
 */
import { Variant } from '@jellybrick/dbus-next'

import type { Notice, NoticeEvent, Off } from '#shell/api.ts'

import type { Bus } from './bus.ts'

const NAME = 'org.freedesktop.Notifications'
const SERVICE = { name: NAME, path: '/org/freedesktop/Notifications', interface: NAME }

export interface NoticesDeps {
  bus: Bus
  appName: string
  /** The name of the application's desktop file, by which the desktop groups its notices. */
  appId: string
  /** A picture file, or empty. */
  icon: string
  log: (event: string, meta: Record<string, unknown>) => void
}

/** Notices of the desktop's own service. */
export async function createNotices({ bus, appName, appId, icon, log }: NoticesDeps) {
  const listeners = new Map<number, (event: NoticeEvent) => void>()
  let supported = false
  // Kept as a promise, so a notice sent while the capabilities are still being read waits for
  // them. A failed reading counts as no capabilities.
  let capabilities: Promise<unknown[]> = Promise.resolve([])

  await bus.hear(NAME, 'ActionInvoked', ([id, key]) => {
    listeners.get(Number(id))?.(key === 'default' ? { kind: 'clicked' } : { kind: 'action', index: Number(key) })
  })
  await bus.hear(NAME, 'NotificationClosed', ([id]) => {
    listeners.get(Number(id))?.({ kind: 'closed' })
    // An id is forgotten after its closing is reported, so later signals with it reach nobody.
    listeners.delete(Number(id))
  })
  await bus.watch(NAME, (served) => {
    supported = served
    if (served) capabilities = readCapabilities().catch(() => [])
    else log('notices_missing', {})
  })

  async function readCapabilities(): Promise<unknown[]> {
    const [answer] = await bus.call(SERVICE, 'GetCapabilities')
    return Array.isArray(answer) ? answer : []
  }

  async function show({ title, body, silent = false, actions = [] }: Notice): Promise<number> {
    const can = await capabilities
    // A flat list of keys and labels in turn: one action "Restart" gives 'default', '', '0',
    // 'Restart'. The index serves as the key, which ActionInvoked returns and the listener gets as
    // a number.
    const keys = ['default', '', ...actions.flatMap((label, index) => [String(index), label])]
    const hints = {
      'desktop-entry': new Variant('s', appId),
      ...(silent
        ? { 'suppress-sound': new Variant('b', true) }
        : { 'sound-name': new Variant('s', 'message-new-instant') }),
    }
    // The 0 means that no earlier notice is replaced, and the -1 leaves it to the service how long
    // the notice stays.
    const [id] = await bus.call(
      SERVICE,
      'Notify',
      'susssasa{sv}i',
      appName,
      0,
      icon,
      title,
      can.includes('body-markup') ? withoutMarkup(body) : body,
      can.includes('actions') ? keys : [],
      hints,
      -1,
    )
    return Number(id)
  }

  return {
    supported: () => supported,
    notify: (notice: Notice, listener: (event: NoticeEvent) => void): Off => {
      let gone = false
      const shown = show(notice)
      const takeAway = (id: number) => {
        // Removed before the call, so the closing that this causes isn't reported to the listener.
        listeners.delete(id)
        bus.call(SERVICE, 'CloseNotification', 'u', id).catch(() => {})
      }
      shown.then(
        (id) => {
          // Taken away before the service had answered: only now is there an id to close, and the
          // listener never hears 'shown'.
          if (gone) return takeAway(id)
          listeners.set(id, listener)
          listener({ kind: 'shown' })
        },
        (error: unknown) => {
          listener({ kind: 'failed', error: String(error) })
        },
      )
      return () => {
        gone = true
        shown.then(takeAway, () => {})
      }
    },
  }
}

/** Escapes untrusted content, so that it isn't rendered as markup. */
const withoutMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
