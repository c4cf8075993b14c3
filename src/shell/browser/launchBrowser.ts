import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Duplex } from 'node:stream'

import { createConnection, type Connection } from './connection.ts'

export interface BrowserOptions {
  platform: NodeJS.Platform
  /** The browser's own folder; nothing of a client gets into it. */
  profile: string
  headless: boolean
  /** Besides the made-up hosts, the only ones that pages can reach. */
  reachableHosts: string[]
  /** The first page's made-up host. A port of this computer stands for it until the shell can answer its requests. */
  silentHost?: { name: string; port: number }
  /** For tools that join the browser beside the shell; the product adds none. */
  extraFlags: string[]
}

export interface RunningBrowser {
  pid: number
  connection: Connection
  /** Ends the browser with all its processes, and resolves when it is gone. */
  end: () => Promise<void>
}

export interface StartingBrowser extends RunningBrowser {
  /** Rejects if the browser can't be started or is too old. */
  ready: Promise<void>
}

/** The first version with native base64 for byte arrays, which the bridge uses for every picture. */
const OLDEST_VERSION = 140
const ENDS_WITHIN_MS = 3_000

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: [process.env.ProgramFiles, process.env['ProgramFiles(x86)'], process.env.LOCALAPPDATA].flatMap((folder) =>
    folder
      ? [join(folder, 'Google/Chrome/Application/chrome.exe'), join(folder, 'Microsoft/Edge/Application/msedge.exe')]
      : [],
  ),
}

function findBrowser(platform: NodeJS.Platform): string | null {
  const inPath = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)))
  return (PLACES[platform] ?? inPath).find((path) => existsSync(path)) ?? null
}

/** Without these the browser offers to keep the practice's password and clients' addresses. */
const PREFERENCES = {
  // Its menu on marked text would copy the page's address, and with it a client's number, also from the lock screen.
  scroll_to_text_fragment_enabled: false,
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  profile: {
    password_manager_enabled: false,
    default_content_setting_values: { automatic_downloads: 1, notifications: 2, local_fonts: 2 },
  },
}

const UNWANTED_FEATURES = [
  'CalculateNativeWinOcclusion',
  'IntensiveWakeUpThrottling',
  // Each thread would keep large freed blocks for itself: 8 MB on Today.
  'PartitionAllocLargeThreadCacheSize',
]

const FLAGS = [
  '--remote-debugging-pipe',
  // Otherwise the profile keeps routes with telephone numbers and typed words in clear text.
  '--incognito',
  '--class=kivo',
  // Otherwise every page waits for a keyring's password box.
  '--password-store=basic',
  // Otherwise a bar across the window warns about the resolver rules below. The sandbox is not affected.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-extensions',
  '--disable-sync',
  '--disable-quic',
  // Calls live in a page that is hidden most of the day, and its timers must run on time.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--autoplay-policy=no-user-gesture-required',
  // The microphone is granted where the page's own policy allows it; all else is refused without a question.
  '--use-fake-ui-for-media-stream',
  '--deny-permission-prompts',
]

export async function launchBrowser(options: BrowserOptions, startUrl: string): Promise<RunningBrowser> {
  const { ready, ...browser } = await spawnBrowser(options, startUrl)
  await ready
  return browser
}

/** Commands can be sent at once, and the browser runs them as soon as it can. */
export async function spawnBrowser(options: BrowserOptions, startUrl: string): Promise<StartingBrowser> {
  const program = findBrowser(options.platform)
  if (!program) throw new Error('BROWSER_NOT_FOUND')
  keepPreferences(options.profile)
  forgetAddedWords(options.profile)

  const flags = [...flagsFor(options), `--app=${startUrl}`]
  const crashReports = join(options.profile, 'crashes')
  const child = spawn(program, flags, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, BREAKPAD_DUMP_LOCATION: crashReports },
  })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const failed = new Promise<never>((_, reject) => child.once('error', reject))
  const [, , , toBrowser, fromBrowser] = child.stdio as unknown as Duplex[]
  if (!toBrowser || !fromBrowser) throw new Error('BROWSER_NOT_STARTED')

  function killIfLate() {
    const late = setTimeout(() => child.kill('SIGKILL'), ENDS_WITHIN_MS)
    void ended.then(() => clearTimeout(late))
  }

  async function end() {
    connection.tell('Browser.close')
    killIfLate()
    await ended
  }

  const connection = createConnection(toBrowser, fromBrowser)
  // A browser that has closed the pipe can't be asked to exit.
  void connection.gone.then(killIfLate)
  async function answers() {
    const { product } = await Promise.race([connection.send('Browser.getVersion'), failed])
    // A crash report holds parts of a page's memory, and so clients' words. Without this folder, which the browser makes
    // only once at its start, it writes none.
    removeFolder(crashReports)
    if (Number(/\/(\d+)/.exec(product)?.[1]) >= OLDEST_VERSION) return
    await end()
    throw new Error('BROWSER_TOO_OLD')
  }
  const ready = answers()
  ready.catch(() => {})
  return { pid: child.pid ?? 0, connection, end, ready }
}

/** A folder that can't be removed must not keep the browser from starting. */
function removeFolder(folder: string) {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {}
}

function flagsFor(options: BrowserOptions): string[] {
  const { platform, profile, headless, reachableHosts, silentHost, extraFlags } = options
  const silent = silentHost ? [`MAP ${silentHost.name} 127.0.0.1:${silentHost.port}`] : []
  // Calls need the names that end in ".local": browsers hide a computer's own addresses behind them.
  const hosts = [...silent, 'MAP * ~NOTFOUND', ...['*.local', ...reachableHosts].map((host) => `EXCLUDE ${host}`)]
  const root = platform === 'linux' && process.getuid?.() === 0
  const onX11 = !headless && platform === 'linux' && Boolean(process.env.DISPLAY)
  // A process in reserve delays the start. Where a whole window waits for the next call (`openAhead`), nobody needs it.
  const unwanted = onX11 || headless ? [...UNWANTED_FEATURES, 'SpareRendererForSitePerProcess'] : UNWANTED_FEATURES
  return [
    ...FLAGS,
    `--disable-features=${unwanted.join(',')}`,
    `--user-data-dir=${profile}`,
    `--host-resolver-rules=${hosts.join(', ')}`,
    ...(headless ? ['--headless=new'] : []),
    ...(onX11 ? ['--ozone-platform=x11'] : []),
    ...(root ? ['--no-sandbox'] : []),
    // A process less to start. Elsewhere it has a sandbox of its own, which is worth more.
    ...(platform === 'linux' ? ['--enable-features=NetworkServiceInProcess2'] : []),
    ...extraFlags,
  ]
}

/**
 * Checked before every start and written atomically: without these preferences the browser offers to save passwords.
 */
function keepPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences')
  const found = readJson(file)
  const wanted = JSON.stringify(withOurs(found, PREFERENCES))
  if (wanted === JSON.stringify(found)) return
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.new`, wanted, { mode: 0o600 })
  renameSync(`${file}.new`, file)
}

/**
 * Words that someone adds to the dictionary, such as a client's name, would be kept in clear text. A folder in the place of
 * their file makes the browser forget them when it ends.
 */
function forgetAddedWords(profile: string) {
  const file = join(profile, 'Default', 'Custom Dictionary.txt')
  if (statSync(file, { throwIfNoEntry: false })?.isDirectory()) return
  removeFolder(file)
  mkdirSync(file, { recursive: true, mode: 0o700 })
}

type Json = { [key: string]: unknown }

function readJson(file: string): Json {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Json
  } catch {
    return {}
  }
}

function withOurs(theirs: unknown, ours: Json): Json {
  const merged: Json = typeof theirs === 'object' && theirs !== null ? { ...theirs } : {}
  for (const [key, value] of Object.entries(ours))
    merged[key] = typeof value === 'object' && value !== null ? withOurs(merged[key], value as Json) : value
  return merged
}
