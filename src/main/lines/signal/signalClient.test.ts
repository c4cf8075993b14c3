/*
 * Drives the signal client with fake sockets, a fake clock and a controllable legal hold. Each
 * test moves time forward, makes the newest socket open, close or speak, and then counts sockets
 * and polls. The fake clock also governs Date.now, which the client uses to measure silence.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createSignalClient, type SignalSocket } from './signalClientCore.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Keeps one listener per event, which is enough as the client registers each once. It stays open
 * after close, so tests tell a dropped socket by its closed flag.
 */
class FakeSocket implements SignalSocket {
  open = false
  sent: string[] = []
  closed = false
  private readonly listeners = new Map<string, (...values: never[]) => void>()
  isOpen = () => this.open
  private readonly hear = (event: string) => (listener: (...values: never[]) => void) =>
    void this.listeners.set(event, listener)
  onOpen = this.hear('open')
  onMessage = this.hear('message')
  onClose = this.hear('close')
  onError = this.hear('error')
  send = (text: string) => void this.sent.push(text)
  close = () => {
    this.closed = true
    // Closing raises an error at once, as a handshake that is cut short does. The client must
    // ignore it, having let go of the socket before closing it.
    this.emit('error')
  }
  emit(event: string, ...values: unknown[]) {
    if (event === 'open') this.open = true
    this.listeners.get(event)?.(...(values as never[]))
  }
}

function client({ token = () => Promise.resolve<string | null>('t') } = {}) {
  const sockets: FakeSocket[] = []
  const heard: string[] = []
  const hold = { held: false, release: () => {} }
  let synced = 0
  const signal = createSignalClient({
    url: 'wss://signal.example/ws',
    fetchToken: token,
    openSocket: () => {
      const socket = new FakeSocket()
      sockets.push(socket)
      return socket
    },
    handleMessage: (text) => void heard.push(text),
    syncAll: () => void (synced += 1),
    opened: () => {},
    legalHold: {
      isHeld: () => hold.held,
      onRelease: (listener) => {
        hold.release = listener
        return () => {}
      },
    },
    now: Date.now,
    info: () => {},
    warn: () => {},
  })
  return {
    ...signal,
    sockets,
    heard,
    hold,
    synced: () => synced,
    // The async variant also lets promises settle between timers; the token is awaited before a
    // socket opens, so even seconds(0) has an effect.
    seconds: (count: number) => vi.advanceTimersByTimeAsync(count * 1000),
  }
}

test('reconnect attempts back off to once a minute, and the lines are polled meanwhile', async () => {
  const { start, sockets, seconds, synced } = client()
  start()
  const at: number[] = []
  for (let second = 0; second < 150; second += 1) {
    await seconds(1)
    if (sockets.length > at.length) {
      at.push(second)
      sockets.at(-1)?.emit('close', 1006, '')
    }
  }
  // The pauses are 2, 4, 8, 16 and 32 seconds, then 60 instead of 64. Each runs from the close
  // before it: 0 + 2 is 2, 2 + 4 is 6, and 62 + 60 is 122.
  expect(at).toEqual([0, 2, 6, 14, 30, 62, 122])
  await seconds(35)
  // Polling began with the first close, one second in, so by second 185 it has run at 61, 121 and
  // 181.
  expect(synced()).toBe(3)

  sockets.at(-1)?.emit('open')
  const before = synced()
  sockets.at(-1)?.emit('close', 1006, '')
  await seconds(2)
  // One more socket came at second 183, and another two seconds after its close: opening had reset
  // the pause. No poll has run since.
  expect([sockets.length, synced()]).toEqual([at.length + 2, before])
})

test('once the service answers again or the computer wakes, the reconnect doesn’t wait out its pause', async () => {
  const { start, reconnectNow, sockets, seconds } = client()
  start()
  for (let second = 0; second < 65; second += 1) {
    await seconds(1)
    sockets.at(-1)?.emit('close', 1006, '')
  }
  // The sixth socket closed at second 63, so the next attempt would be a minute away.
  const before = sockets.length
  reconnectNow()
  await seconds(0)
  expect(sockets).toHaveLength(before + 1)

  sockets.at(-1)?.emit('open')
  reconnectNow()
  await seconds(65)
  // An open socket that was heard from lately is kept: the heartbeats at 30 and 60 seconds find
  // less than 75 seconds of silence.
  expect(sockets).toHaveLength(before + 1)

  // No timer runs while the computer sleeps.
  vi.setSystemTime(Date.now() + 3_600_000)
  // The beat inside finds an hour of silence and drops the socket, and the pause which that sets
  // is cancelled at once.
  reconnectNow()
  await seconds(0)
  expect(sockets).toHaveLength(before + 2)
})

test('a server that never finishes the handshake, or falls silent, only causes a reconnect', async () => {
  const { start, sockets, seconds, isConnected, heard } = client()
  start()
  await seconds(17)
  // The handshake is given up after 15 seconds, and the first pause adds 2.
  expect([sockets.length, sockets[0]?.closed]).toEqual([2, true])
  sockets[0]?.emit('message', 'late')
  sockets[1]?.emit('open')
  sockets[1]?.emit('message', 'now')
  expect(heard).toEqual(['now'])
  await seconds(89)
  // Pings went out 30 and 60 seconds after opening. The beat at 90 is the first to find more than
  // 75 seconds of silence.
  expect([isConnected(), sockets[1]?.sent.length]).toEqual([true, 2])
  await seconds(1)
  expect([isConnected(), sockets[1]?.closed]).toEqual([false, true])
})

test('a token fetched for the practice that was left opens nothing', async () => {
  const answers: ((token: string) => void)[] = []
  const { start, stop, sockets, seconds } = client({ token: () => new Promise((answer) => answers.push(answer)) })
  start()
  stop()
  start()
  // The screens start it as often as they ask for the session.
  start()
  // The third start asks for no token, as the second is still waiting for its own.
  expect(answers.length).toBe(2)
  answers[0]?.('old')
  await seconds(1)
  expect(sockets.length).toBe(0)
  answers[1]?.('new')
  await seconds(1)
  expect(sockets.length).toBe(1)
})

test('nothing connects while updated terms wait, and everything at once when they are accepted', async () => {
  const { start, hold, sockets, seconds, synced } = client()
  hold.held = true
  start()
  await seconds(130)
  // Two polls fell due in that time, and both were skipped because of the hold.
  expect([sockets.length, synced()]).toEqual([0, 0])
  hold.held = false
  hold.release()
  await seconds(0)
  expect(sockets.length).toBe(1)
})
