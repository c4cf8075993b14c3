// Starts Kivo for development, with a stand-in for its service. Its data stay in data/ for the next start.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { getPrograms, setUp } from './setUp.js'

setUp(process.platform === 'linux' ? ['chromium'] : [])

const { createServer, runnerImport } = await import('vite')
const load = async (path) => (await runnerImport(path)).module
const closing = []
let app = null
async function end(code) {
  for (const close of closing.toReversed()) await close()
  process.exit(code)
}
// The terminal sends Ctrl+C to the application as well, which ends in its own order; the rest waits for it.
process.on('SIGINT', () => app ?? end(130))
const onTerminate = () => (app ? app.kill() : end(143))
process.on('SIGTERM', onTerminate)

const built = new Promise((done) => {
  const job = spawn(process.execPath, ['tools/build.js', 'main', 'bridge', 'icons'], { stdio: 'inherit' })
  job.on('close', done)
})

mkdirSync('data', { recursive: true })
const { startStandin } = await load('./standin/standin.ts')
const standin = await startStandin({ livedIn: true, port: 5180, file: resolve('data/service.json') }).catch((error) => {
  console.error(`Port 5180 can't be had, so Kivo may be running already (${error.code}).`)
  process.exit(1)
})
closing.push(standin.stop)

const screens = await createServer({ logLevel: 'warn' })
// Vite's own listener would end this process before the rest has stopped.
process.removeAllListeners('SIGTERM').on('SIGTERM', onTerminate)
await screens.listen()
closing.push(() => screens.close())

const keychain = await findKeychain()
const failed = await built
if (failed !== 0) await end(failed ?? 1)

const [person] = standin.world.records.people
console.log(`
Kivo's screens come from ${screens.resolvedUrls.local[0]}, its service is played at ${standin.origin}
Sign in as ${person.email} with the password "${person.password}". Ctrl+C ends all.`)
const { DISPLAY, WAYLAND_DISPLAY } = process.env
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
  console.log('There is no display here, so no window shows.')

app = spawn(process.execPath, ['--enable-source-maps', 'dist/main/start.js', ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, KIVO_DATA: resolve('data/application'), ...standin.environment, ...keychain },
})
const [code] = await once(app, 'close')
await end(code ?? 1)

/** The variables with which the application finds a keychain: the session's, one of our own, or only its memory. */
async function findKeychain() {
  const { keychainAccess } = await load('./src/shell/os/keychainAccess.ts')
  const answers = () =>
    keychainAccess.set('kivo-set-up', 'probe', 'x').then(
      () => keychainAccess.delete('kivo-set-up', 'probe'),
      () => false,
    )
  if (await answers()) return {}
  if (process.platform === 'linux' && getPrograms(['dbus', 'gnome-keyring']).length === 0) {
    const { startOwnSession } = await load('./src/shell/os/ownSession.ts')
    const session = await startOwnSession({ keychain: true, home: resolve('data/keychain') })
    closing.push(session.stop)
    return { DBUS_SESSION_BUS_ADDRESS: session.env.DBUS_SESSION_BUS_ADDRESS }
  }
  console.log('No keychain answers here, so secrets stay in memory, and this run begins and ends without data.')
  const folder = mkdtempSync(join(tmpdir(), 'kivo-'))
  closing.push(() => rmSync(folder, { recursive: true, force: true }))
  return { KIVO_E2E_MODE: '1', KIVO_DATA: folder }
}
