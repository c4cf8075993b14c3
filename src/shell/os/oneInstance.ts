import { accessSync, constants, existsSync, mkdirSync, rmSync, truncateSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Database from 'better-sqlite3'

const RETRY_MS = 50
const GIVE_UP_MS = 10_000
const DAMAGED = ['SQLITE_NOTADB', 'SQLITE_CORRUPT']

export interface InstanceDeps {
  /** The user-data folder: whoever holds its lock is the one instance over these data. */
  folder: string
  platform: NodeJS.Platform
  onLaunch: (args: string[]) => void
  log: (event: string, meta: Record<string, unknown>) => void
}

/**
 * Becomes the one instance, or hands the arguments to it. The system itself lets go of the lock when its holder dies, so
 * a crash leaves nothing to clean up.
 */
export async function claimInstance(deps: InstanceDeps, args: string[]): Promise<'first' | 'handed-over'> {
  const { folder, platform } = deps
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const lock = join(folder, 'instance.lock')
  // A lock that can't be written looks as if another instance held it.
  for (const path of [folder, lock]) if (existsSync(path)) accessSync(path, constants.W_OK)
  const address = await addressOf(folder, platform)
  for (const end = Date.now() + GIVE_UP_MS; Date.now() < end; await wait(RETRY_MS)) {
    if (locked(lock)) {
      await receive(address, deps)
      return 'first'
    }
    // The holder may be starting, or ending; then either its socket or its lock comes free soon.
    if (await handOver(address, args)) return 'handed-over'
  }
  throw new Error('INSTANCE_NOT_ANSWERING')
}

async function addressOf(folder: string, platform: NodeJS.Platform): Promise<string> {
  if (platform !== 'win32') return join(folder, 'instance.sock')
  const { createHash } = await import('node:crypto')
  return `\\\\.\\pipe\\kivo-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`
}

/** Held for the life of the process. */
const held: Database.Database[] = []

function locked(file: string): boolean {
  const lock = new Database(file, { timeout: 0 })
  try {
    // With its journal in memory the lock writes nothing, so a full disk doesn't hide who holds it.
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
    held.push(lock)
    return true
  } catch (error) {
    lock.close()
    // The file's content means nothing. Emptied rather than replaced, it stays the file that other launches lock.
    if (error instanceof Database.SqliteError && DAMAGED.includes(error.code)) truncateSync(file)
    return false
  }
}

function receive(address: string, { platform, onLaunch, log }: InstanceDeps): Promise<void> {
  if (platform !== 'win32') rmSync(address, { force: true })
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    textOf(socket)
      .then((message) => {
        const args: unknown = JSON.parse(message)
        if (!Array.isArray(args)) return socket.destroy()
        onLaunch(args.filter((arg) => typeof arg === 'string'))
        return socket.end('taken')
      })
      .catch(() => socket.destroy())
  })
  server.unref()
  return new Promise((ready) => {
    server.on('error', (error) => {
      log('launches_not_heard', { error: error.message })
      ready()
    })
    server.listen(address, ready)
  })
}

async function handOver(address: string, args: string[]): Promise<boolean> {
  const socket = connect({ path: address, allowHalfOpen: true })
  socket.setTimeout(GIVE_UP_MS, () => socket.destroy(new Error('TIMEOUT')))
  socket.end(JSON.stringify(args))
  return textOf(socket).then(
    (answer) => answer === 'taken',
    () => false,
  )
}

/** Reads to the end and, unlike the stream helpers, leaves the socket open for an answer. */
function textOf(socket: Socket): Promise<string> {
  return new Promise((done, failed) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', (part: string) => (text += part))
    socket.on('end', () => done(text))
    socket.on('error', failed)
  })
}
