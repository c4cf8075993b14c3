/*
 * Drives createIdleLock with fake timers and a made-up computer whose idle time, calls and keys
 * each test sets. The stored rows are a Map, so giving a copy of them to a new lock plays a
 * restart of the app.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createIdleLock } from './idleLock.ts'

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }))
afterEach(() => void vi.useRealTimers())

function lockOn(rows = new Map<string, string>()) {
  const computer = { idle: 0, isOnCall: false, keysAreProven: true }
  const pushed: string[] = []
  const power = new Map<string, () => void>()
  const lock = createIdleLock({
    now: Date.now,
    meta: {
      get: (key) => rows.get(key) ?? null,
      set: (key, value) => void rows.set(key, value),
      delete: (key) => void rows.delete(key),
    },
    idleSeconds: () => Promise.resolve(computer.idle),
    onPower: (event, listener) => (power.set(event, listener), () => void power.delete(event)),
    isOnCall: () => computer.isOnCall,
    keysAreProven: () => computer.keysAreProven,
    locked: (reason) => void pushed.push(reason),
    unlocked: (keysShut) => void pushed.push(keysShut ? 'unlocked, keys shut' : 'unlocked'),
    info: () => {},
  })
  return {
    lock,
    computer,
    pushed,
    power,
    rows,
    // Advances asynchronously, so the promise of idleSeconds can settle between ticks.
    minutes: (count: number) => vi.advanceTimersByTimeAsync(count * 60_000),
  }
}

test('an idle computer locks, one on a call does not, nor in the two minutes after it', async () => {
  const { lock, computer, minutes } = lockOn()
  lock.setTimeoutMinutes(5)
  lock.start()
  // One second short of the five minutes, which are 300 seconds.
  computer.idle = 299
  await minutes(1)
  expect(lock.isLocked()).toBe(false)
  Object.assign(computer, { idle: 3000, isOnCall: true })
  await minutes(20)
  expect(lock.isLocked()).toBe(false)
  computer.isOnCall = false
  // The idle time is still 3000 seconds, so only the grace period after the call holds the lock
  // back. The third minute ends it.
  await minutes(2)
  expect(lock.isLocked()).toBe(false)
  await minutes(1)
  expect(lock.lockReason()).toBe('idle_timeout')
  // A second lock does not replace the reason of the first.
  lock.lockNow()
  expect(lock.lockReason()).toBe('idle_timeout')
  lock.stop()
})

test('a lock survives a restart, and the unlock password also lifts it', () => {
  const first = lockOn()
  first.lock.start()
  first.power.get('suspend')?.()
  expect(first.pushed).toEqual(['system_suspend'])

  // The stored lock returns as 'locked_at_quit', not under its first reason, 'system_suspend'.
  const second = lockOn(new Map(first.rows))
  second.lock.start()
  expect(second.lock.lockReason()).toBe('locked_at_quit')
  second.lock.stop()

  const third = lockOn(new Map(first.rows))
  // Proving the password before start lifts the stored lock. Later, against a lock made while
  // running, it does nothing, and only signedIn lifts that one.
  third.lock.passwordProven()
  third.lock.start()
  expect(third.lock.isLocked()).toBe(false)
  third.power.get('lock-screen')?.()
  third.lock.passwordProven()
  expect(third.lock.lockReason()).toBe('os_lock_screen')
  third.lock.signedIn()
  expect(third.lock.isLocked()).toBe(false)
  for (const { lock } of [first, third]) lock.stop()
})

test('who unlocks without the keys that were open before is told apart', () => {
  const { lock, computer, pushed } = lockOn()
  // The first round keeps its keys. In the second they were open at locking and are gone at
  // unlocking, which is reported. In the third they were already shut when it locked, so nothing
  // was lost.
  for (const keysAreProven of [true, false, false]) {
    lock.lockNow()
    computer.keysAreProven = keysAreProven
    lock.unlock()
  }
  expect(pushed.filter((event) => event !== 'session_ended')).toEqual(['unlocked', 'unlocked, keys shut', 'unlocked'])
})

test('a computer left for longer than the limit starts locked', () => {
  // The last activity lies 30 minutes back, beyond the limit that applies when none is set.
  const { lock } = lockOn(new Map([['kivo_last_activity', String(1_000_000_000 - 30 * 60_000)]]))
  lock.start()
  expect(lock.lockReason()).toBe('idle_at_quit')
  lock.stop()
  expect(lock.lockPending()).toBe(false)
})

test('a clock that is set back a year does not stretch the grace period', async () => {
  const { lock, computer, minutes } = lockOn()
  lock.start()
  lock.resetGrace()
  // The grace period now starts a year in the future, yet two idle hours must still lock at the
  // next check.
  vi.setSystemTime(Date.now() - 365 * 86_400_000)
  computer.idle = 7200
  await minutes(1)
  expect(lock.isLocked()).toBe(true)
})
