import type { Notice, NoticeEvent, Off } from '#shell/api.ts'
import type { DeskEvent } from '#shell/desk.ts'
import { source as bridge } from '#shell/inPage/systemPage.ts?script'

import type { BrowserHost } from './browserHost.ts'
import type { LivePage } from './page.ts'

/** The shortest idle time that the browser reports. */
const IDLE_MS = 60_000

export type SystemPage = ReturnType<typeof createSystemPage>

/**
 * A hidden page for what we can reach on macOS and Windows only through the browser: notices, idle time and the screen
 * lock.
 */
export function createSystemPage(host: BrowserHost, name: string) {
  // A notice names the page's host.
  const origin = `https://notices.${name}.invalid`
  const listeners = new Map<number, (event: NoticeEvent) => void>()
  let page: Promise<LivePage> | null = null
  let lastNotice = 0
  /** Whether the page that is open has said if someone is at the computer. */
  let tellsPresence = false
  let idleSince: number | null = null
  let locked = false
  let tell = (_event: DeskEvent) => {}

  function open(): Promise<LivePage> {
    if (page) return page
    const opening = openPage()
    page = opening
    opening.catch(() => {
      if (page === opening) page = null
    })
    return opening
  }

  async function openPage() {
    const answer = () => ({ headers: { 'Content-Type': 'text/html' }, body: '<!doctype html>' })
    const opened = await host.openHidden({ origin, bridge, answer }, ['notifications', 'idle-detection'], hear)
    opened.on('closed', () => {
      page = null
      tellsPresence = false
      open().catch(() => {})
    })
    await opened.load(`${origin}/`)
    return opened
  }

  function hear(_page: unknown, channel: string, values: unknown[]) {
    if (channel === 'notice') {
      const [id, event] = values as [number, NoticeEvent]
      listeners.get(id)?.(event)
      if (event.kind === 'closed' || event.kind === 'failed') listeners.delete(id)
    } else {
      const [isIdle, isLocked] = values as [boolean, boolean]
      tellsPresence = true
      idleSince = isIdle ? Date.now() - IDLE_MS : null
      if (isLocked !== locked) tell(isLocked ? 'lock-screen' : 'unlock-screen')
      locked = isLocked
    }
  }

  return {
    start: async (hearDesk: typeof tell) => {
      tell = hearDesk
      await open()
    },
    /** Null while the browser doesn't tell: a person who is away must not count as active. */
    idleSeconds: (): number | null => {
      if (tellsPresence) return idleSince === null ? 0 : Math.floor((Date.now() - idleSince) / 1000)
      open().catch(() => {})
      return null
    },
    /** Without buttons, which only a page of a real server may add. */
    notify: ({ title, body, silent = false }: Notice, listener: (event: NoticeEvent) => void): Off => {
      const id = (lastNotice += 1)
      listeners.set(id, listener)
      open().then(
        (opened) => opened.send('show', id, title, body, silent),
        (error: unknown) => listener({ kind: 'failed', error: String(error) }),
      )
      return () => {
        listeners.delete(id)
        void page?.then((opened) => opened.send('take-away', id)).catch(() => {})
      }
    },
  }
}
