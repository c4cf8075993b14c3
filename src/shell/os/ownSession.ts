import { spawn } from 'node:child_process'
import { once } from 'node:events'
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
  const gone = once(bus, 'exit')
  const address = await createInterface({ input: bus.stdout })[Symbol.asyncIterator]().next()
  const env = { ...places, DBUS_SESSION_BUS_ADDRESS: String(address.value) }

  // The daemon returns once it answers, and ends with its bus.
  if (keychain) {
    const daemon = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
      env: { ...process.env, ...env },
      stdio: ['pipe', 'ignore', 'ignore'],
      detached: true,
    })
    daemon.stdin.end('test')
    await once(daemon, 'exit')
  }

  return {
    env,
    stop: async () => {
      bus.kill()
      await gone
      if (!home) await rm(folder, { recursive: true, force: true })
    },
  }
}
