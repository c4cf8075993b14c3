import { source } from '#shell/inPage/guard.ts?script'

import type { Connection, Session } from './connection.ts'

export type GuardNotice = { kind: 'focus' | 'blur' } | { kind: 'open'; url: string }

const WORLD = 'shell'
const BINDING = '__shellNotice'

/** Keys by which the browser would leave or print the page, or open windows of its own. */
const KEYS = [
  'n',
  't',
  'p',
  's',
  'o',
  'u',
  'j',
  'h',
  'd',
  'shift+n',
  'shift+t',
  'shift+p',
  'shift+o',
  'shift+b',
  'shift+d',
]
const DEVELOPERS_KEYS = ['r', 'shift+r', 'shift+i', 'shift+j', 'shift+c']
const ctrl = (keys: string[]) => keys.map((key) => `ctrl+${key}`)

type Hear = (notice: GuardNotice) => void

/** Guards all frames of a page, also those that the browser keeps in a process of their own. */
export async function installGuard(browser: Connection, session: Session, development: boolean, hear: Hear) {
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = browser.session(sessionId)
    const guarded = installGuard(browser, frame, development, hear).catch(() => {})
    void guarded.then(() => frame.tell('Runtime.runIfWaitingForDebugger'))
  })
  const keys = [...ctrl(KEYS), 'f7', ...(development ? [] : [...ctrl(DEVELOPERS_KEYS), 'f5', 'shift+f5', 'f12'])]
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== BINDING) return
    const [kind, url = ''] = payload.split(' ', 2)
    if (kind === 'open') hear({ kind, url })
    else hear({ kind: kind === 'focus' ? 'focus' : 'blur' })
  })
  await Promise.all([
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { exclude: true }],
    }),
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: WORLD,
      // A frame with a process of its own may have begun by now.
      runImmediately: true,
      source: `(() => { const shellNotice = ${BINDING}, shellKeys = ${JSON.stringify(keys)}; ${source} })()`,
    }),
  ])
}
