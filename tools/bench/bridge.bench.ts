/*
 * Compares echo calls over the desktop shell's bridge with the same calls over a local WebSocket.
 * One Node process serves the page, echoes its socket messages and hosts the shell, whose window
 * runs both kinds of call. The page reports `done` once when its socket opens and once after each
 * run, and the timing rests on those reports.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { WebSocketServer } from 'ws'

import { source as bridge } from '#e2e/support/probeBridge.ts?script'
import { createDesktopShell } from '#shell/desktopShell.ts'
import { createRecordingDesk } from '#shell/recordingDesk.ts'

import { type Ratio, sideBySide } from './measure.ts'

/** 10,000 calls of 1 KB, 32 of them on their way at any time. */
const CALLS = `
  const text = 'x'.repeat(1000)
  async function calls(call) {
    let left = 10_000
    await Promise.all(Array.from({ length: 32 }, async () => { while (left-- > 0) await call({ text }) }))
  }
  const socket = new WebSocket(location.origin.replace('http', 'ws'))
  const waiting = new Map()
  let last = 0
  socket.onmessage = ({ data }) => { const { id, value } = JSON.parse(data); waiting.get(id)(value); waiting.delete(id) }
  const overSocket = (value) => new Promise((done) => { waiting.set(++last, done); socket.send(JSON.stringify({ id: last, value })) })
  probe.on('run', async (over) => {
    await calls(over === 'socket' ? overSocket : (value) => probe.invoke('echo', value))
    probe.send('done')
  })
  socket.onopen = () => probe.send('done')`

async function againstSocket(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-bench-'))
  const server = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end(`<title>Bench</title><script>${CALLS}</script>`)
  })
  // The page derives its socket address from its own origin, so this must share the page's port.
  new WebSocketServer({ server }).on('connection', (socket) => {
    // Without `binary: false` the page would get a Blob, which its `JSON.parse` cannot read.
    socket.on('message', (data) => socket.send(data, { binary: false }))
  })
  // Port 0 lets the system pick a free port, known only once listening.
  await new Promise<void>((listening) => void server.listen(0, '127.0.0.1', listening))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const shell = await createDesktopShell({
    app: { name: 'Kivo', id: 'kivo', icon: '', command: [] },
    platform: process.platform,
    userData: folder,
    args: [],
    origin: 'https://kivo.invalid',
    reachableHosts: ['127.0.0.1'],
    development: false,
    log: () => {},
    desk: createRecordingDesk(),
  })
  shell.handle('echo', (_from, value) => value)
  // There is one slot, so only one wait can be pending at a time.
  let finished = () => {}
  shell.listen('done', () => finished())
  const done = () => new Promise<void>((resolve) => (finished = resolve))

  await shell.start()
  const page = await shell.openWindow({
    role: 'main',
    origin,
    bounds: { x: 0, y: 0, width: 800, height: 600 },
    bridge,
  })
  // Taken before loading: a `done` sent earlier would hit the empty function, and the wait would
  // never end.
  const ready = done()
  await Promise.all([page.load(`${origin}/`), ready])
  const run = (over: string) => () => {
    const ran = done()
    page.send('run', over)
    return ran
  }
  const [bySocket, byBridge] = await sideBySide(5, run('socket'), run('bridge'))
  await shell.quit()
  server.closeAllConnections()
  server.close()
  rmSync(folder, { recursive: true, force: true })
  // Less time means more calls a second: 70 ms by socket and 100 ms by bridge give 0.7, which just
  // passes.
  return bySocket / byBridge
}

export const ratios: Ratio[] = [
  { what: 'calls a second over the bridge, against a local WebSocket', atLeast: 0.7, measure: againstSocket },
]
