/*
 * Checks the PIN lock and the stored count of wrong tries against real SQLite databases in memory.
 * A second store over the same database stands for a restart.
 */
import Sqlite from 'better-sqlite3'
import { expect, test } from 'vitest'

import { createPinLock } from './pinLockStore.ts'
import { dbAttemptStore } from './unlockAttemptsStore.ts'

test('a PIN opens, another one does not, and a bad one leaves the old in place', () => {
  const db = new Sqlite(':memory:')
  const lock = createPinLock(() => db, Date.now)
  expect(() => lock.verifyPin('0123')).toThrow('No PIN configured')
  lock.setPin('0123')
  // The full-width digits and the trailing newline show that only four to six ASCII digits, and
  // nothing around them, pass.
  for (const bad of ['123', '1234567', '12a4', ' 1234', '１２３４', '1234\n'])
    expect(() => lock.setPin(bad)).toThrow('PIN must be 4–6 digits')
  expect([lock.verifyPin('0123'), lock.verifyPin('0124'), lock.verifyPin('')]).toEqual([true, false, false])
  lock.clearPin()
  expect(lock.hasPin()).toBe(false)
})

test('wrong tries are kept over a restart, and counted in memory without a database', () => {
  const db = new Sqlite(':memory:')
  dbAttemptStore(() => db).save({ failures: 4, lockedUntil: 99 })
  expect(dbAttemptStore(() => db).load()).toEqual({ failures: 4, lockedUntil: 99 })

  // Readable but not writable, so the stored count is lower than the real one.
  const store = dbAttemptStore(() => db)
  db.pragma('query_only = 1')
  store.save({ failures: 5, lockedUntil: 200 })
  // The row still says 4, so the 5 can come only from memory.
  expect(store.load()).toEqual({ failures: 5, lockedUntil: 200 })
})
