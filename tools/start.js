// Starts Kivo for development, with a stand-in for its service. Its data stay in data/ for the next start.
//   npm start [-- --line-only] [-- --verbose]
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { join, resolve } from 'node:path'

import { startOpener } from './opener.js'
import { getPrograms, setUp } from './setUp.js'

const PORT = 5180

setUp(process.platform === 'linux' ? ['chromium'] : [])

const { createServer } = await import('vite')
const { load } = await import('./loadTypeScript.js')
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

const lineOnly = process.argv.includes('--line-only')
const data = resolve(lineOnly ? 'data/line-only' : 'data')
const withoutKeychain = join(data, 'without-keychain')
mkdirSync(data, { recursive: true })

const { startStandin } = await load('./standin/standin.ts')
const standin = await startStandin({ livedIn: true, port: PORT, file: join(data, 'service.json') }).catch(
  showRunningKivo,
)
closing.push(standin.stop)

// A staging build has keychain entries of its own, so the two builds don't remove each other's keys.
const lineOnlySettings = { BUILD_KIVO_APP_ID: 'kivo_line', BUILD_KIVO_ENV: 'staging' }
const environment = { ...process.env, ...standin.environment, ...(lineOnly ? lineOnlySettings : {}) }
const built = once(
  spawn(process.execPath, ['tools/build.js', '-screens', '-e2e'], { stdio: 'inherit', env: environment }),
  'close',
)

const screens = await createServer({ logLevel: 'warn', server: { headers: await pageHeaders() } })
// Vite's own listener would end this process before the rest has stopped.
process.removeAllListeners('SIGTERM').on('SIGTERM', onTerminate)
await screens.listen()
closing.push(() => screens.close())

const opener = process.platform === 'linux' ? await startOpener(join(data, 'opener')) : null
if (opener) closing.push(opener.stop)
const keychain = await findKeychain()
const [failed] = await built
if (failed !== 0) await end(failed ?? 1)

const [person, ...others] = standin.world.records.people
const newOwner = lineOnly && others.find(({ sub }) => sub === 'kivo:nora')
console.log(`
  Sign in as ${person.email} with the password "${person.password}", and choose Willow Counseling.
${newOwner ? `  ${newOwner.email} has the same password and a new practice, which still has to get its first number.\n` : ''}\
  Play a client, a colleague or a broken network at ${standin.origin}
  Ctrl+C ends everything. "npm start -- --verbose" logs every event.
`)
const { DISPLAY, WAYLAND_DISPLAY } = process.env
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
  console.log('There is no display here, so no window shows.')

app = launch({ ...environment, ...opener?.environment, ...keychain })
const [code] = await once(app, 'close')
await end(code ?? 1)

function launch(env) {
  return spawn(process.execPath, ['--enable-source-maps', 'dist/main/start.cjs', ...process.argv.slice(2)], {
    stdio: 'inherit',
    env: { KIVO_DATA: join(data, 'application'), ...env },
  })
}

/** A second launch hands over to the running application, which brings its window back. */
async function showRunningKivo(error) {
  for (const folder of [withoutKeychain, join(data, 'application')]) {
    if (!(await isListening(join(folder, 'instance.sock')))) continue
    await once(launch({ ...process.env, KIVO_DATA: folder }), 'close')
    console.log('Kivo is already running. Its window is back.')
    process.exit(0)
  }
  console.error(`Port ${PORT} is not available (${error.code}). Is another build of Kivo running?`)
  process.exit(1)
}

function isListening(path) {
  const socket = connect(path)
  return once(socket, 'connect')
    .then(
      () => true,
      () => false,
    )
    .finally(() => socket.destroy())
}

/** The policies that a packaged build sends with its pages, in their development form. */
async function pageHeaders() {
  const { resolveKivoConfig } = await load('./src/shared/account/kivoConfig.ts')
  const { screenHeaders } = await load('./src/main/core/desktop/screenHeaders.ts')
  return screenHeaders(resolveKivoConfig(environment), { dev: true })
}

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
    const session = await startOwnSession({ keychain: true, home: join(data, 'keychain') })
    closing.push(session.stop)
    return { DBUS_SESSION_BUS_ADDRESS: session.env.DBUS_SESSION_BUS_ADDRESS }
  }
  console.log('No keychain answers here, so secrets stay in memory, and this run begins and ends without data.')
  const remove = () => rmSync(withoutKeychain, { recursive: true, force: true })
  remove()
  closing.push(remove)
  return { KIVO_E2E_MODE: '1', KIVO_DATA: withoutKeychain }
}
