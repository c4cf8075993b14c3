import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline/promises'
import { setTimeout as wait } from 'node:timers/promises'

import { expect, onTestFinished, vi } from 'vitest'
import type { TestInput } from 'x11'

import { openX11 } from '#shell/x11Display.ts'

import { soon } from './steps.ts'

const KEYS = {
  escape: 9,
  enter: 36,
  menu: 135,
  up: 111,
  left: 113,
  alt: 64,
  ctrl: 37,
  a: 38,
  f: 41,
  n: 57,
  p: 33,
  q: 24,
  r: 27,
  s: 39,
  w: 25,
  f5: 71,
  f12: 96,
}

export interface SeenWindow {
  id: number
  title: string
  states: string[]
  framed: boolean
}

/** A virtual X display with a window manager. */
export async function startScreen() {
  const server = spawn('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] })
  onTestFinished(() => void server.kill())
  const number = await createInterface({ input: server.stdout })[Symbol.asyncIterator]().next()
  const environment = { DISPLAY: `:${number.value}` }
  const manager = spawn('openbox', [], { env: { ...process.env, ...environment }, stdio: 'ignore' })
  onTestFinished(() => void manager.kill())
  vi.stubEnv('DISPLAY', environment.DISPLAY)
  const display = await openX11()
  vi.unstubAllEnvs()
  if (!display) throw new Error('NO_DISPLAY')
  const { client, root, ask } = display
  onTestFinished(() => client.terminate())
  // The library shares these numbers between all servers, though each gives its own.
  client.atoms = { ...client.atoms }

  const atom = (name: string) => ask<number>((done) => client.InternAtom(false, name, done))
  async function read(window: number, property: string): Promise<Buffer> {
    const name = await atom(property)
    return (await ask<{ data: Buffer }>((done) => client.GetProperty(0, window, name, 0, 0, 10_000, done))).data
  }
  const numbers = (data: Buffer) => Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(at * 4))
  // Kivo looks for a window manager only once.
  await vi.waitFor(async () => expect(numbers(await read(root, '_NET_SUPPORTING_WM_CHECK'))).toHaveLength(1), soon)

  /** What the taskbar and the screen show. */
  async function windows(): Promise<SeenWindow[]> {
    const names = ['ABOVE', 'SKIP_TASKBAR', 'MODAL', 'FULLSCREEN', 'MAXIMIZED_VERT', 'HIDDEN']
    const atoms = await Promise.all(names.map((name) => atom(`_NET_WM_STATE_${name}`)))
    return Promise.all(
      numbers(await read(root, '_NET_CLIENT_LIST')).map(async (id) => {
        const states = numbers(await read(id, '_NET_WM_STATE'))
        return {
          id,
          title: (await read(id, '_NET_WM_NAME')).toString(),
          states: names.filter((_, at) => states.includes(atoms[at] ?? 0)),
          framed: numbers(await read(id, '_NET_FRAME_EXTENTS')).some((width) => width > 0),
        }
      }),
    )
  }

  /** As a press on the button in the window's frame. */
  async function close(title: string): Promise<void> {
    const window = (await windows()).find((one) => one.title === title)
    const event = Buffer.alloc(32)
    event.writeUInt8(33, 0)
    event.writeUInt8(32, 1)
    event.writeUInt32LE(window?.id ?? 0, 4)
    event.writeUInt32LE(await atom('_NET_CLOSE_WINDOW'), 8)
    client.SendEvent(root, 0, 0x18_0000, event)
  }

  const keyboard = await ask<TestInput>((done) => client.require('xtest', done))

  /** Keys of the server's keyboard, held together. */
  function press(...keys: (keyof typeof KEYS)[]): void {
    for (const key of keys) keyboard.FakeInput(keyboard.KeyPress, KEYS[key], 0, root, 0, 0)
    for (const key of keys.toReversed()) keyboard.FakeInput(keyboard.KeyRelease, KEYS[key], 0, root, 0, 0)
  }

  /** Whether some program holds marked text for the middle mouse button. */
  const holdsMarkedText = async () => (await ask<number>((done) => client.GetSelectionOwner(1, done))) !== 0

  /** A window takes keys only a while after it has appeared, and nothing tells when. */
  const pressUntil = (keys: readonly (keyof typeof KEYS)[], check: () => unknown) =>
    vi.waitFor(
      async () => {
        press(...keys)
        await wait(500)
        await check()
      },
      { ...soon, interval: 500 },
    )

  return { end: () => server.kill(), environment, windows, close, press, pressUntil, holdsMarkedText }
}
