import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { ROUTES } from '#renderer/frame/shell/navRoutes.ts'
import { launchBrowser, type RunningBrowser } from '#shell/browser/launchBrowser.ts'

import { figuresOf, type Ratio, sideBySide } from './measure.ts'
import { UNLOCK } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const SETTLED_MS = 5_000
/** Long enough for a page to show what this computer has stored. */
const CHANGE_MS = 60

const PAINTED = `new Promise((done) => new PerformanceObserver(() => done()).observe({ type: 'paint', buffered: true }))`
/** The password's field has the focus. */
const TAKES_KEYS = `new Promise((done) => {
  const look = () => document.activeElement?.matches('input:enabled') ? done() : setTimeout(look, 1)
  look()
})`

async function startEmptyBrowser(profile: string): Promise<RunningBrowser> {
  const { platform } = process
  const options = { platform, profile, headless: true, reachableHosts: [], extraFlags: [] }
  const browser = await launchBrowser(options, 'data:text/html,<title>Empty</title>')
  const { targetInfos } = await browser.connection.send('Target.getTargets')
  const page = await browser.connection.attach(targetInfos.find(({ type }) => type === 'page')?.targetId ?? '')
  await page.send('Runtime.evaluate', {
    expression: `document.readyState === 'complete' || new Promise((loaded) => addEventListener('load', loaded))`,
    awaitPromise: true,
  })
  return browser
}

/** From the start of the whole application until its page has come so far. */
const timeUntil = (moment: string) =>
  withSignedIn(async (start, folder) => {
    const [ours, empty] = await sideBySide(
      9,
      async () => {
        const { inPage, end } = start()
        await inPage(moment)
        return end
      },
      async () => (await startEmptyBrowser(join(folder, 'empty'))).end,
    )
    return ours / empty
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
    const browser = await startEmptyBrowser(join(folder, 'empty'))
    async function settled() {
      await wait(SETTLED_MS)
      await application.collectGarbage()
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

export const ratios: Ratio[] = [
  { what: `start to the first paint, ${AGAINST}`, atMost: 1.4, measure: () => timeUntil(PAINTED) },
  { what: `start to a field that takes the password, ${AGAINST}`, atMost: 1.4, measure: () => timeUntil(TAKES_KEYS) },
  { what: `memory on the first screen, ${AGAINST}`, atMost: 1.6, measure: memoryOfStart('atPassword') },
  { what: `memory at rest on Today, ${AGAINST}`, atMost: 1.6, measure: memoryOfStart('onToday') },
  {
    what: `memory after ${CHANGES} further changes of the page, against before`,
    atMost: 1.03,
    measure: memoryOfStart('growth'),
  },
]
