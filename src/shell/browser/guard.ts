import { source } from '#shell/inPage/guard.ts?script'

import type { Session } from './connection.ts'

export type GuardNotice = { kind: 'focus' | 'blur' } | { kind: 'open'; url: string }

const WORLD = 'shell'
const BINDING = '__shellNotice'

/** Keys by which the browser would reload, print or leave the page, or open windows of its own. */
const KEYS = { plain: 'f5 f6 f7', modified: 'r t n p s u o j h d l g', shifted: 'r t n p s o j b a' }
const TOOL_KEYS = { plain: 'f12', modified: '', shifted: 'i c' }

export async function installGuard(session: Session, development: boolean, hear: (notice: GuardNotice) => void) {
  const keys = Object.fromEntries(
    Object.entries(KEYS).map(([held, names]) => [
      held,
      development ? names.replace('r ', '') : `${names} ${TOOL_KEYS[held as keyof typeof KEYS]}`,
    ]),
  )
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== BINDING) return
    const [kind, url = ''] = payload.split(' ', 2)
    if (kind === 'open') hear({ kind, url })
    else hear({ kind: kind === 'focus' ? 'focus' : 'blur' })
  })
  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: WORLD,
      source: `(() => { const shellNotice = ${BINDING}, shellKeys = ${JSON.stringify(keys)}; ${source} })()`,
    }),
  ])
}
