import { source } from '#shell/inPage/guard.ts?script'

import type { Connection, Session } from './connection.ts'

export type GuardNotice = { kind: 'focus' | 'blur' | 'input' | 'quit' } | { kind: 'open'; url: string }

export interface GuardOptions {
  browser: Connection
  /** Keeps the keys for reloading and the developer tools. */
  development: boolean
  hear: (notice: GuardNotice) => void
}

/** The shell's own JavaScript context in each page. Without a name the browser makes a new one each time, and keeps it. */
export const SHELL_WORLD = 'shell'
const BINDING = '__shellNotice'

/**
 * Browser shortcuts that print or save the page, or open the browser's own windows and bars. Input in its search bar
 * would bypass this guard.
 */
const KEYS = `f1 f3 f6 f7 shift+escape ctrl+f ctrl+g ctrl+n ctrl+t ctrl+p ctrl+s ctrl+o ctrl+u ctrl+j ctrl+h ctrl+d ctrl+q
  ctrl+shift+g ctrl+shift+n ctrl+shift+t ctrl+shift+p ctrl+shift+o ctrl+shift+b ctrl+shift+d ctrl+shift+delete`
const DEVELOPERS_KEYS =
  'f5 shift+f5 ctrl+f5 browserrefresh f12 ctrl+r ctrl+shift+r ctrl+shift+i ctrl+shift+j ctrl+shift+c'

/** Watches a page and all its frames. The returned function puts the guard in place, also where a document has begun. */
export async function prepareGuard(session: Session, options: GuardOptions): Promise<() => Promise<unknown>> {
  const { browser, development, hear } = options
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const frame = browser.session(sessionId)
    // The browser pauses new workers too, whatever the filter says. They have no keys to guard.
    if (targetInfo.type === 'worker') return frame.tell('Runtime.runIfWaitingForDebugger')
    const guarded = prepareGuard(frame, options)
      .then((install) => install())
      .catch(() => {})
    void guarded.then(() => frame.tell('Runtime.runIfWaitingForDebugger'))
  })
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== BINDING) return
    const [kind, url = ''] = payload.split(' ', 2)
    if (kind === 'open') hear({ kind, url })
    else if (kind === 'focus' || kind === 'blur' || kind === 'input' || kind === 'quit') hear({ kind })
  })

  const keys = (development ? KEYS : `${KEYS} ${DEVELOPERS_KEYS}`).split(/\s+/)
  await Promise.all([
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { type: 'worker' }, { exclude: true }],
    }),
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    // Stack traces aren't used here, and capturing them makes the browser parse whole scripts again.
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: SHELL_WORLD }),
  ])
  return () =>
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: SHELL_WORLD,
      runImmediately: true,
      source: `(() => { const shellNotice = ${BINDING}, shellKeys = ${JSON.stringify(keys)}; ${source} })()`,
    })
}
