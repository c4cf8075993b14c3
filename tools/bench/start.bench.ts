import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { ROUTES } from '#renderer/frame/shell/navRoutes.ts'
import { launchBrowser } from '#shell/browser/launchBrowser.ts'

import { ORDINARY_BROWSER, PAINTED } from './browserPage.ts'
import { figuresOf, mediansOf, type Ratio } from './measure.ts'
import { UNLOCK } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const EMPTY_PAGE = 'data:text/html,<title>Empty</title>'
const SETTLED_MS = 5_000
/** The engine returns what it has freed from a thread of its own, which takes up to half a second. */
const RETURNED_MS = 1_000
/** Long enough for a page to show what this computer has stored. */
const CHANGE_MS = 60

/** The password's field has the focus. */
const TAKES_KEYS = `new Promise((done) => {
  const now = () => done(performance.timeOrigin + performance.now())
  const look = () => (document.activeElement?.matches('input:enabled') ? now() : setTimeout(look, 1))
  look()
})`
const now = () => performance.timeOrigin + performance.now()

/** Resolves with when its line of text was painted. */
async function startOnlyBrowser(profile: string): Promise<number> {
  const child = spawn(process.execPath, ['dist/e2e/onlyBrowser.cjs', profile], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
  const [paintedAt] = await once(child, 'message')
  await once(child, 'exit')
  return Number(paintedAt)
}

/** From the start of the whole application until its page has come so far, against a program that only starts the browser. */
const timeUntil = (moment: string) =>
  withSignedIn(async (start, folder) => {
    const [ours, least] = await mediansOf(
      21,
      async () => {
        const startedAt = now()
        const { inPage, end } = start()
        const reachedAt = await inPage<number>(moment)
        await end()
        return reachedAt - startedAt
      },
      async () => {
        const startedAt = now()
        return (await startOnlyBrowser(join(folder, 'empty'))) - startedAt
      },
    )
    return ours / least
  })

const PAGES = ROUTES.map(({ path }) => path)
const CHANGES = 500
const changePages = (times: number) => `(async () => {
  const pages = ${JSON.stringify(PAGES)}
  for (let change = 0; change < ${times}; change += 1) {
    location.hash = pages[change % pages.length]
    await new Promise((later) => setTimeout(later, ${CHANGE_MS}))
  }
  location.hash = '/dashboard'
})()`

const memoryOfStart = figuresOf(() =>
  withSignedIn(async (start, folder) => {
    const application = start()
    await application.inPage(TAKES_KEYS)
    // Until the end, because the two browsers share the pages of their program.
    const browser = await launchBrowser({ ...ORDINARY_BROWSER, profile: join(folder, 'empty') }, EMPTY_PAGE)
    async function settled() {
      await wait(SETTLED_MS)
      await application.collectGarbage()
      await wait(RETURNED_MS)
      return memoryOf(application.process.pid ?? 0)
    }
    await wait(SETTLED_MS)
    const [atPassword, empty] = [memoryOf(application.process.pid ?? 0), memoryOf(browser.pid)]
    await application.inPage(UNLOCK)
    const onToday = await settled()
    // The code of a page loads once and stays, and so does what the engine compiles of it during some hundred visits.
    await application.inPage(changePages(CHANGES))
    const before = await settled()
    await application.inPage(changePages(CHANGES))
    const after = await settled()
    await Promise.all([application.end(), browser.end()])
    return { atPassword: atPassword / empty, onToday: onToday / empty, growth: after / before }
  }),
)

/**
 * Of a process and all that it started, each shared page counted once. Their programs' files don't count: a process's share
 * of them depends on what else runs on the computer.
 */
function memoryOf(pid: number): number {
  const processes = readdirSync('/proc').filter((name) => /^\d+$/.test(name))
  const children = processes.filter((name) => partOf(`/proc/${name}/status`, /^PPid:\s+(\d+)/m) === pid)
  const rollup = `/proc/${pid}/smaps_rollup`
  const own = partOf(rollup, /^Pss_Anon:\s+(\d+)/m) + partOf(rollup, /^Pss_Shmem:\s+(\d+)/m)
  return children.reduce((sum, child) => sum + memoryOf(Number(child)), own)
}

function partOf(file: string, part: RegExp): number {
  try {
    return Number(part.exec(readFileSync(file, 'utf8'))?.[1])
  } catch {
    return 0
  }
}

const AGAINST = 'against the browser with an empty page'
const AGAINST_LEAST = 'against a program that only shows a line of text in the browser'

export const ratios: Ratio[] = [
  { what: `start to the first paint, ${AGAINST_LEAST}`, atMost: 1.1, measure: () => timeUntil(PAINTED) },
  {
    what: `start to a field that takes the password, ${AGAINST_LEAST}`,
    atMost: 1.15,
    measure: () => timeUntil(TAKES_KEYS),
  },
  { what: `memory on the first screen, ${AGAINST}`, atMost: 1.5, measure: memoryOfStart('atPassword') },
  { what: `memory at rest on Today, ${AGAINST}`, atMost: 1.5, measure: memoryOfStart('onToday') },
  {
    what: `memory after ${CHANGES} further changes of the page, against before`,
    atMost: 1.03,
    measure: memoryOfStart('growth'),
  },
]
