// The main process with its real services, database and keychain, on a fake desktop without a browser: three of them start
// in seconds. Its test calls what the screens would call.
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runInThisContext } from 'node:vm'

import { createKivoBridge } from '#bridge/kivoBridge.ts'
import { START_PAGE } from '#main/core/desktop/appPage.ts'
import { privateTempFolder } from '#main/core/desktop/privateTempFolder.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { stringEncryption } from '#main/core/secrets/stringEncryption.ts'
import { startApp } from '#main/startApp.ts'
import type { DesktopShell, Sender, ShellWindow } from '#shell/api.ts'
import { createRecordingDesk } from '#shell/recordingDesk.ts'

import { deskOperations } from './desk.ts'
import { mailOperations } from './mailOperations.ts'
import { answerTest } from './remote.ts'
import './warnings.ts'

/**
 * Serves as any subscription: it takes no notice of the listener and returns a function that does
 * nothing, so callers can still unsubscribe.
 */
const none = () => () => {}
const bounds = { x: 0, y: 0, width: 1024, height: 768 }
const window: ShellWindow = {
  id: 'main',
  role: 'main',
  url: START_PAGE,
  destroyed: false,
  visible: true,
  focused: true,
  load: async () => {},
  send: () => {},
  on: none,
  destroy: () => {},
  show: () => {},
  hide: () => {},
  focus: () => {},
  bounds: async () => bounds,
  normalBounds: () => bounds,
  frame: async () => ({ left: 0, right: 0, top: 0, bottom: 0 }),
  setBounds: () => {},
  state: async () => 'normal',
  setState: () => {},
  onClose: none,
  onFocus: none,
}

/**
 * Takes the place of the channel between page and main process: what is registered through
 * shell.handle lands here, and the bridge's invoke calls it directly. A second handler for the
 * same channel replaces the first.
 */
const handlers = new Map<string, (from: Sender, ...values: unknown[]) => unknown>()
const desk = createRecordingDesk()
const noBrowser = () => Promise.reject(new Error('There is no browser'))
const shell: DesktopShell = {
  ...desk,
  claimInstance: async () => 'first',
  quit: async () => {},
  on: none,
  openWindow: async () => window,
  openHidden: noBrowser,
  htmlToPdf: noBrowser,
  windows: () => [window],
  windowOf: (role) => (role === 'main' ? window : null),
  workAreas: async () => [bounds],
  handle: (channel, handler) => void handlers.set(channel, handler),
  listen: none,
  idleSeconds: async () => 0,
  clearData: async () => {},
}

/** The whole process has to see the wrong time, as on a real computer. */
const { now } = Date
/**
 * Milliseconds added to each Date.now() result. The real function is taken out first, because the
 * replacement would otherwise call itself without end. With 60000 here, a real 1000000 is reported
 * as 1060000.
 */
let clockIsOffBy = 0
Date.now = () => now() + clockIsOffBy

const userData = join(process.env.XDG_CONFIG_HOME ?? '', kivoConfig.appName)
const started = startApp({
  packaged: true,
  platform: process.platform,
  arch: process.arch,
  version: '0.0.0',
  args: [],
  userData,
  temp: privateTempFolder(tmpdir(), userData),
  resources: join(dirname(fileURLToPath(import.meta.url)), '..'),
  shell,
  stringEncryption,
  now: () => Date.now(),
  exit: (code) => process.exit(code),
  relaunch: () => {},
})

const kivo = createKivoBridge({
  // Each call arrives as if the start page in the main window had sent it. A channel without a
  // handler gives undefined instead of an error.
  invoke: async (channel, ...values) => handlers.get(channel)?.({ page: window, url: START_PAGE }, ...values),
  on: none,
  send: () => {},
})
// runInThisContext sees globals but not this module's constants, so evaluate finds the bridge only
// if it is a global.
Object.assign(globalThis, { kivo })
const operations = {
  ...deskOperations(desk, shell),
  ...mailOperations,
  // Replaces the offset rather than adding to it: 5000 and then 0 brings back the real time.
  setClock: (offBy: number) => void (clockIsOffBy = offBy),
  /** As on a page: "kivo.people.list()". */
  evaluate: (call: string): unknown => runInThisContext(call),
}
export type MainOperations = typeof operations
// answerTest reports the user data folder as soon as it is called, so it has to wait until the
// start has finished.
void started.then(() => answerTest(operations, userData))
// Without this, the process could outlive the test that started it.
process.on('disconnect', () => process.exit())
