import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'

import { type Browser, chromium, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'

import { type OwnSession, startOwnSession } from '#shell/os/ownSession.ts'
import type { startStandin } from '#standin/standin.ts'

import type { DeskOperations } from './desk.ts'
import type { MailOperations } from './mailOperations.ts'
import type { MainOperations } from './mainProcess.ts'
import { type Operations, type Remote, remoteOf } from './remote.ts'
import { run, soon } from './steps.ts'

/** Of each window, in the log of a failure. */
const MOST_LINES = 40
const MOST_WARNINGS = 12

export interface Launched<T extends Operations> {
  /** What can be seen and done at the desktop around the application. */
  desk: Remote<T>
  /** The page of a window: the main one's, or of another origin. After a restart this finds the new one. */
  screen: (origin?: string) => Promise<Page>
  /** Both use SIGKILL. */
  killBrowser: () => void
  killApplication: () => Promise<void>
  /** Starts the ended application again, with all that it left on the computer. */
  startAgain: () => Promise<void>
  /** Launches the program while it runs, as a link does. Resolves with the exit code of that launch. */
  launchBeside: (...args: string[]) => Promise<number>
  applicationProcess: () => number
  /** The browsers' running processes. */
  browserProcesses: () => number[]
  /** The application's own folder. */
  userData: () => string
}

type LaunchOptions = Partial<Pick<KivoOptions, 'service' | 'sendsJunk'>> & { hasScreens?: boolean }

/**
 * Starts a bundle of dist/e2e, or another program, on a computer of its own: with its own folders, desktop session and keychain. All of it is
 * gone when the test ends. A failure leaves a picture of the screen in dist/e2e/failures, and prints what the windows showed.
 */
export async function launch<T extends Operations>(
  bundle: string,
  environment: Record<string, string> = {},
  { hasScreens = true, sendsJunk = false, service }: LaunchOptions = {},
): Promise<Launched<T>> {
  const home = mkdtempSync(join(tmpdir(), 'kivo-e2e-'))
  let userData = ''
  const session: OwnSession = await startOwnSession({ keychain: true, home })
  let child: ChildProcess
  let desk: Remote<T>
  let joined: Browser | null = null
  const warnings: string[] = []

  // A worktree's node_modules is a symbolic link. Node 20 sometimes fails to resolve one after it has looked at a socket,
  // and then an imported package is empty.
  const options = ['--enable-source-maps', '--preserve-symlinks']
  function spawnProgram(...args: string[]) {
    const program = spawn(
      process.execPath,
      [...options, bundle.includes('/') ? bundle : `dist/e2e/${bundle}.cjs`, ...args],
      {
        env: {
          ...process.env,
          // As on every desktop. Otherwise the browser saves "O'Brien’s fax.pdf" as "download.pdf".
          LANG: 'C.UTF-8',
          DISPLAY: '',
          ...session.env,
          XDG_CONFIG_HOME: home,
          TMPDIR: home,
          ...environment,
        },
        stdio: ['ignore', 'inherit', 'pipe', 'ipc'],
        serialization: 'advanced',
      },
    )
    if (program.stderr) createInterface(program.stderr).on('line', (line) => warnings.push(line))
    return program
  }

  async function start() {
    child = spawnProgram()
    desk = remoteOf<T>(child)
    const ended = once(child, 'exit').then(() => Promise.reject(new Error('The application ended while it started')))
    ended.catch(() => {})
    const [ready] = await Promise.race([once(child, 'message'), ended])
    ;({ userData } = ready as { userData: string })
  }

  async function screen(origin = 'https://kivo.invalid'): Promise<Page> {
    for (const until = Date.now() + soon.timeout; Date.now() < until; await wait(50)) {
      if (!joined?.isConnected()) joined = await joinBrowser(userData).catch(() => null)
      const pages = joined?.contexts().flatMap((context) => context.pages()) ?? []
      const page = pages.find((one) => one.url().startsWith(`${origin}/`) && !one.url().endsWith('/.blank'))
      if (page) return page
    }
    throw new Error(`No window shows ${origin}`)
  }

  async function killApplication() {
    child.kill('SIGKILL')
    await once(child, 'exit')
  }

  const browserCommands = () => commands().filter(({ line }) => line.includes(home) && line.includes('--user-data-dir'))
  const browserProcesses = () => browserCommands().map(({ pid }) => pid)

  /** The browser's children each have a type. Their ids are no guide, because ids wrap around. */
  function killBrowser() {
    const browser = browserCommands().find(({ line }) => !line.includes('--type='))
    if (!browser) throw new Error('No browser is running')
    process.kill(browser.pid, 'SIGKILL')
  }

  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await Promise.race([showFailure(task.name), wait(15_000)]).catch(() => {})
    await joined?.close().catch(() => {})
    if (child.exitCode === null && child.signalCode === null) {
      child.disconnect()
      await Promise.race([once(child, 'exit'), wait(5_000).then(killApplication)])
    }
    await session.stop()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    // A page whose argument a schema refuses may still look right.
    const refused = warnings.filter((line) => line.includes('ipc_argument_refused'))
    refused.push(...(service?.router.refused ?? []))
    if (!sendsJunk && refused.length > 0) throw new Error(refused.join('\n'))
  })

  async function showFailure(name: string) {
    console.log(['The last warnings:', ...warnings.slice(-MOST_WARNINGS)].join('\n'))
    if (!hasScreens) return
    const main = await screen()
    for (const page of main.context().pages()) console.log(await wordsOn(page))
    await main.screenshot({ path: `dist/e2e/failures/${name.replaceAll(/\W+/g, '-')}.png` })
  }

  await start()
  // Else Kivo asks for a recovery code at the third unlock, whatever the test is doing then.
  const answered = service?.world.records.people.map(({ sub }) => [sub, { prompt: { dontAsk: true } }]) ?? []
  writeFileSync(join(userData, 'key-backup.json'), JSON.stringify(Object.fromEntries(answered)), { mode: 0o600 })
  return {
    get desk() {
      return desk
    },
    screen,
    killBrowser,
    killApplication,
    startAgain: start,
    launchBeside: async (...args) => Number((await once(spawnProgram(...args), 'exit'))[0]),
    applicationProcess: () => child.pid ?? 0,
    browserProcesses,
    userData: () => userData,
  }
}

/** What lies on top, such as a dialog, comes last in the page and first here; the sidebar is cut off if need be. */
async function wordsOn(page: Page): Promise<string> {
  const shown = page.locator('body').ariaSnapshot({ timeout: 3000 })
  const parts = (await shown.catch(String)).split(/\n(?=- )/).reverse()
  return [`${page.url()} showed:`, ...parts.join('\n').split('\n').slice(0, MOST_LINES)].join('\n')
}

async function joinBrowser(userData: string): Promise<Browser> {
  const [port] = readFileSync(join(userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  // Without a listener, Playwright would accept the beforeunload dialog and really close the window.
  for (const context of browser.contexts()) {
    context.on('dialog', () => {})
    context.setDefaultTimeout(soon.timeout)
  }
  return browser
}

function commands(): { pid: number; line: string }[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => {
      try {
        return [{ pid: Number(name), line: readFileSync(`/proc/${name}/cmdline`, 'utf8') }]
      } catch {
        return []
      }
    })
}

export interface KivoOptions {
  /** Several computers may share one service. */
  service: Awaited<ReturnType<typeof startStandin>>
  build?: 'practice' | 'line-only'
  /** A staging build offers 933 in place of 911. */
  staging?: boolean
  /** Off unless asked for: the question about the 911 location would cover a corner of every page. */
  e911Prompts?: boolean
  /** An installation that updates itself, with the public key of its releases. */
  installation?: { folder: string; updateKey: string }
  /** The test calls the bridge with arguments that no screen sends. */
  sendsJunk?: boolean
}

/** The whole application. A second call is a second computer, which knows nothing of the first one's keys. */
export const launchKivo = (options: KivoOptions) =>
  launch<DeskOperations & MailOperations>(
    options.installation?.folder ?? 'application',
    environmentOf(options),
    options,
  )

/** The main process alone, which starts in a third of the time. `run` calls it as it calls a page. */
export async function launchMainProcess(options: KivoOptions) {
  const computer = await launch<MainOperations>('mainProcess', environmentOf(options), {
    ...options,
    hasScreens: false,
  })
  const page = { evaluate: (call: string) => computer.desk.evaluate(call) } as Page
  /** After each start and sign-in, the screens ask who is signed in, and with that the rest begins. */
  const screen = async () => {
    await run(page, 'auth.getSession()')
    return page
  }
  return Object.assign(computer, { screen })
}

function environmentOf({
  service,
  build = 'practice',
  staging = false,
  e911Prompts = false,
  installation,
}: KivoOptions): Record<string, string> {
  const appId = build === 'practice' ? 'kivo' : 'kivo_line'
  return {
    ...service.environment,
    // A packaged build only accepts an https portal; the tests open it over http.
    BUILD_KIVO_AUTH_URL: `${service.origin.replace('http:', 'https:')}/portal/`,
    BUILD_KIVO_APP_ID: appId,
    BUILD_KIVO_EMERGENCY_CALLING: e911Prompts ? '1' : '0',
    ...(staging && { BUILD_KIVO_ENV: 'staging' }),
    ...(installation && { KIVO_E2E_UPDATES: '1', BUILD_KIVO_UPDATE_KEY: installation.updateKey }),
  }
}
