import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { launchBrowser, type RunningBrowser } from '#shell/browser/launchBrowser.ts'

import { type Ratio, sideBySide } from './measure.ts'
import { withSignedIn } from './startedKivo.ts'

const SETTLED_MS = 5_000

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

const memoryAtRest = () =>
  withSignedIn(async (start, folder) => {
    const application = start()
    await application.inPage(TAKES_KEYS)
    const browser = await startEmptyBrowser(join(folder, 'empty'))
    await wait(SETTLED_MS)
    const ratio = memoryOf(application.process.pid ?? 0) / memoryOf(browser.pid)
    await Promise.all([application.end(), browser.end()])
    return ratio
  })

/** Of a process and all that it started, each shared page counted once. */
function memoryOf(pid: number): number {
  const processes = readdirSync('/proc').filter((name) => /^\d+$/.test(name))
  const children = processes.filter((name) => partOf(`/proc/${name}/status`, /^PPid:\s+(\d+)/m) === pid)
  const own = partOf(`/proc/${pid}/smaps_rollup`, /^Pss:\s+(\d+)/m)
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
  { what: `memory at rest, ${AGAINST}`, atMost: 1.6, measure: memoryAtRest },
]
