/*
 * Checks counting, locking and resetting with a clock that moves only when a test moves it, so
 * every end of a lock-out can be stated exactly. The state lives in a variable that `save`
 * replaces, in place of a database.
 */
import { expect, test } from 'vitest'

import { createUnlockAttempts, failsWith, lockoutMsFor, type AttemptState } from './unlockAttempts.ts'

function attempts(state: AttemptState = { failures: 0, lockedUntil: null }) {
  const clock = { now: 1_000_000 }
  const store = { load: () => state, save: (next: AttemptState) => void (state = next) }
  return { clock, ...createUnlockAttempts(store, () => clock.now) }
}
const wrong = () => Promise.reject(new Error('INVALID_CREDENTIALS'))
const isWrong = failsWith('INVALID_CREDENTIALS')

test('the fifth wrong try locks every way in, and each later one for twice as long', async () => {
  const { clock, guarded, status } = attempts()
  for (let tries = 0; tries < 5; tries += 1) await expect(guarded(wrong, isWrong)).rejects.toThrow('INVALID')
  expect(status()).toEqual({ failures: 5, lockedUntil: clock.now + 60_000, triesLeft: 0 })
  await expect(guarded(() => 'right', isWrong)).rejects.toThrow('UNLOCK_LOCKED_OUT')
  expect(status().failures).toBe(5)

  clock.now += 60_000
  // The count stays at 5 after the lock-out, but one try is always granted, and the next failure
  // locks again.
  expect(status().triesLeft).toBe(1)
  await expect(guarded(wrong, isWrong)).rejects.toThrow('INVALID')
  expect(status().lockedUntil).toBe(clock.now + 120_000)
  // Doubling 35 times would go far beyond a day, so the cap of 24 hours applies.
  expect(lockoutMsFor(40)).toBe(86_400_000)
})

test('only a wrong answer counts, only a right one resets', async () => {
  const { guarded, status } = attempts({ failures: 3, lockedUntil: 5 })
  await expect(guarded(() => Promise.reject(new Error('offline')), isWrong)).rejects.toThrow('offline')
  expect(status()).toEqual({ failures: 3, lockedUntil: null, triesLeft: 2 })
  await guarded(() => 'right', isWrong)
  expect(status()).toEqual({ failures: 0, lockedUntil: null, triesLeft: 5 })
})

test('a lock-out lasts its own length after the clock is set back', () => {
  const { clock, recordFailure, status } = attempts()
  for (let tries = 0; tries < 5; tries += 1) recordFailure()
  clock.now -= 900_000
  // The stored end was 1,060,000. With the clock at 100,000 it is cut to 160,000, one full minute
  // from now.
  expect(status().lockedUntil).toBe(clock.now + 60_000)
  clock.now += 60_000
  expect(status().lockedUntil).toBeNull()
})
