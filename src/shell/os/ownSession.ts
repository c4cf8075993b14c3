import { spawn, spawnSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline/promises'

export interface OwnSession {
  /** What a process needs to live in this session. */
  env: { DBUS_SESSION_BUS_ADDRESS: string; HOME: string; XDG_DATA_HOME: string; XDG_RUNTIME_DIR: string }
  stop: () => Promise<void>
}

/**
 * A desktop session of its own for tests and development, with a keychain if asked; a later session with the same home
 * finds its secrets.
 */
export async function startOwnSession({ keychain = false, home = '' } = {}): Promise<OwnSession> {
  const folder = home || (await mkdtemp(join(tmpdir(), 'kivo-session-')))
  const places = { HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder }
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    env: { ...process.env, ...places },
    stdio: ['ignore', 'pipe', 'ignore'],
    // Ctrl+C in a terminal must not end the session before the programs in it.
    detached: true,
  })
  const gone = new Promise((done) => bus.once('exit', done))
  const address = await createInterface({ input: bus.stdout })[Symbol.asyncIterator]().next()
  const env = { ...places, DBUS_SESSION_BUS_ADDRESS: String(address.value) }

  // The daemon returns once it answers, and ends with its bus.
  const unlock = ['--unlock', '--components=secrets']
  if (keychain) spawnSync('gnome-keyring-daemon', unlock, { env: { ...process.env, ...env }, input: 'test' })

  return {
    env,
    stop: async () => {
      bus.kill()
      await gone
      if (!home) await rm(folder, { recursive: true, force: true })
    },
  }
}
