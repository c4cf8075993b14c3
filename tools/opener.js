// On Linux, Kivo opens addresses with xdg-open, which fails for root and where no default browser is set. During
// development a script of that name passes them here instead.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { text } from 'node:stream/consumers'

import { findProgram } from './setUp.js'

const OPENED_MS = 3000

/** A browser that opens its first window keeps running, so only a quick failure counts as one. */
function starts(program, args) {
  return new Promise((done) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    child.on('error', () => done(false)).on('exit', (code) => done(code === 0))
    child.unref()
    setTimeout(() => done(true), OPENED_MS).unref()
  })
}

/** Returns the variables that make the application use this opener, and a function that stops it. */
export async function startOpener(folder) {
  const root = process.getuid?.() === 0

  async function open(target) {
    console.log(`Opening ${target}`)
    if (!root && (await starts('xdg-open', [target]))) return
    const flags = ['--no-first-run', '--no-default-browser-check', '--password-store=basic', '--test-type']
    const profile = `--user-data-dir=${join(folder, 'browser')}`
    await starts(findProgram('chromium'), [...flags, ...(root ? ['--no-sandbox'] : []), profile, target])
  }

  const sockets = mkdtempSync(join(tmpdir(), 'kivo-opener-'))
  const address = join(sockets, 'socket')
  const server = createServer((socket) => void text(socket).then(open, console.error)).listen(address)
  await once(server, 'listening')
  mkdirSync(folder, { recursive: true })
  const script = `import('node:net').then(({ connect }) => connect(${JSON.stringify(address)}).end(process.argv[2]))`
  writeFileSync(join(folder, 'xdg-open'), `#!${process.execPath}\n${script}\n`, { mode: 0o755 })
  return {
    environment: { PATH: folder + delimiter + process.env.PATH },
    stop: () => rmSync(sockets, { recursive: true }),
  }
}
