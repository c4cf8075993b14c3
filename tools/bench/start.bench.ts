import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { launchBrowser, type RunningBrowser } from '#shell/browser/launchBrowser.ts'
import { startOwnSession } from '#shell/os/ownSession.ts'
import { startStandin } from '#standin/standin.ts'

import { type Ratio, sideBySide } from './sideBySide.ts'

const SETTLED_MS = 5_000

/** The whole application, from its start to its first screen. */
async function startApplication(environment: Record<string, string>): Promise<ChildProcess> {
  const application = spawn(process.execPath, ['dist/e2e/application.js'], {
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    serialization: 'advanced',
  })
  await once(application, 'message')
  return application
}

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

async function onOwnComputer<T>(work: (environment: Record<string, string>, folder: string) => Promise<T>): Promise<T> {
  execFileSync(process.execPath, ['tools/build.js', 'bridge', 'screens', 'e2e'])
  const folder = mkdtempSync(join(tmpdir(), 'kivo-bench-'))
  const [session, service] = await Promise.all([startOwnSession({ keychain: true, home: folder }), startStandin()])
  try {
    return await work({ ...session.env, XDG_CONFIG_HOME: folder, ...service.environment }, folder)
  } finally {
    await Promise.all([session.stop(), service.stop()])
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const timeToScreen = () =>
  onOwnComputer(async (environment, folder) => {
    const [ours, empty] = await sideBySide(
      7,
      async () => {
        const application = await startApplication(environment)
        return async () => {
          application.disconnect()
          await once(application, 'exit')
        }
      },
      async () => (await startEmptyBrowser(join(folder, 'empty'))).end,
    )
    return ours / empty
  })

const memoryAtRest = () =>
  onOwnComputer(async (environment, folder) => {
    const application = await startApplication(environment)
    const browser = await startEmptyBrowser(join(folder, 'empty'))
    await wait(SETTLED_MS)
    const ratio = memoryOf(application.pid ?? 0) / memoryOf(browser.pid)
    application.disconnect()
    await Promise.all([once(application, 'exit'), browser.end()])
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

export const ratios: Ratio[] = [
  {
    what: 'start to the first screen, against the browser with an empty page',
    atMost: 1.4,
    measure: timeToScreen,
  },
  { what: 'memory at rest, against the browser with an empty page', atMost: 1.6, measure: memoryAtRest },
]
