import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { UpdateEvent } from '#shell/os/updateClient.ts'

import { createUpdates } from './updatesCore.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 15) }))
afterEach(() => void vi.useRealTimers())

const memoryFile = (value: unknown = null) => ({
  read: () => value,
  write: async (next: unknown) => void (value = next),
  remove: async () => void (value = null),
})

function setUp({ pending }: { pending?: object } = {}) {
  const computer = { isOnCall: false, idle: 0, sending: false, installs: 0, restarts: 0 }
  const administrator = { agrees: async () => true }
  let tell: (event: UpdateEvent) => void = () => {}
  const [pendingFile, planFile] = [memoryFile(pending), memoryFile()]
  const updates = createUpdates({
    packaged: true,
    platform: 'win32',
    version: '1.0.0',
    feed: { address: 'https://updates.example/mac', channel: 'mac' },
    client: {
      on: (listener) => void (tell = listener),
      check: async () => tell({ kind: 'checking' }),
      install: async () => {
        computer.installs += 1
        return administrator.agrees()
      },
    },
    guard: { blockers: () => (computer.sending ? ['sending'] : []), channels: () => [] },
    isOnCall: () => computer.isOnCall,
    idleSeconds: async () => computer.idle,
    needsAdmin: async () => false,
    pendingFile,
    planFile,
    onWake: () => {},
    restart: async () => void (computer.restarts += 1),
    push: () => {},
    log: { info: () => {}, warn: () => {} },
    now: Date.now,
  })
  updates.init()
  const download = () => tell({ kind: 'downloaded', version: '2.0.0', notes: '' })
  return { updates, computer, administrator, download, tell: (event: UpdateEvent) => tell(event), pendingFile }
}

test('a restart that is asked for during a call waits for its end, and for a message that is being sent', async () => {
  const { updates, computer, download } = setUp()
  computer.isOnCall = true
  download()
  updates.installUpdate()
  expect(updates.getStatus()).toMatchObject({ status: 'downloaded', restartQueued: true, onCall: true })
  await vi.advanceTimersByTimeAsync(120_000)
  Object.assign(computer, { isOnCall: false, sending: true })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(computer.installs).toBe(0)
  computer.sending = false
  await vi.advanceTimersByTimeAsync(5000)
  expect(computer).toMatchObject({ installs: 1, restarts: 1 })
})

test('a call that rings in the last moment postpones the install', async () => {
  const { updates, computer, download } = setUp()
  download()
  updates.installUpdate()
  computer.isOnCall = true
  await vi.advanceTimersByTimeAsync(2000)
  expect([computer.installs, updates.getStatus().status]).toEqual([0, 'downloaded'])
  computer.isOnCall = false
  await vi.advanceTimersByTimeAsync(5000)
  expect(computer.installs).toBe(1)
})

test('an install that no administrator allows stays ready, and a call that comes before the answer is not cut off', async () => {
  const { updates, computer, administrator, download } = setUp()
  administrator.agrees = async () => false
  download()
  updates.installUpdate()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(computer).toMatchObject({ installs: 1, restarts: 0 })
  expect(updates.getStatus()).toMatchObject({ status: 'downloaded', restartQueued: false, waitingFor: 'needs_admin' })

  administrator.agrees = async () => {
    computer.isOnCall = true
    return true
  }
  updates.installUpdate()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(computer.restarts).toBe(0)
  computer.isOnCall = false
  administrator.agrees = async () => true
  await vi.advanceTimersByTimeAsync(5000)
  expect(computer.restarts).toBe(1)
})

test('a downloaded update installs overnight, once nobody has used the computer for ten minutes', async () => {
  const { updates, computer, download } = setUp()
  download()
  expect(updates.getStatus().plan).toMatchObject({ choice: 'auto', installAt: new Date(2026, 2, 3, 2).getTime() })
  await vi.advanceTimersByTimeAsync(12 * 3_600_000)
  expect([computer.installs, updates.getStatus().waitingFor]).toEqual([0, 'in_use'])
  computer.idle = 600
  await vi.advanceTimersByTimeAsync(62_000)
  expect(computer.installs).toBe(1)
})

test('a restart that was asked for before the download is dropped when the check fails', async () => {
  const { updates, tell, computer, download } = setUp()
  updates.installUpdate()
  expect(updates.getStatus()).toMatchObject({ restartQueued: true, interactive: true })
  tell({ kind: 'error', error: new Error('offline') })
  expect(updates.getStatus()).toMatchObject({ status: 'error', error: 'check_failed', restartQueued: false })
  computer.idle = 999
  download()
  await vi.advanceTimersByTimeAsync(70_000)
  expect(computer.installs).toBe(0)
})

test('an install that did not happen is named after the next start, and repeated only if the person asks', async () => {
  const { updates, computer, download } = setUp({
    pending: { version: '2.0.0', downloadedAt: 1, installRequestedAt: 2 },
  })
  expect(updates.getStatus().unfinishedVersion).toBe('2.0.0')
  download()
  computer.idle = 999
  await vi.advanceTimersByTimeAsync(24 * 3_600_000)
  await updates.installAtQuit()
  expect(computer.installs).toBe(0)
  updates.installUpdate()
  await vi.advanceTimersByTimeAsync(5000)
  expect(computer.installs).toBe(1)

  const { pendingFile } = setUp({ pending: { version: '1.0.0', downloadedAt: 1 } })
  expect(pendingFile.read()).toBeNull()
})
