/*
 * Checks how failure texts are sorted into troubles and how a full disk is noticed to be over. The
 * real troubles list is used, while the computer behind it is made up and differs only in whether
 * its disk has room. That list is shared by all the tests here, so it is emptied after each one.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'

import { computerTroubles as troubles } from '#main/core/computerTroubles.ts'

import { createComputerHealth } from './computerHealthCore.ts'

afterEach(() => {
  for (const trouble of troubles.list()) troubles.set(trouble, false)
  vi.useRealTimers()
})

function healthOf(computer: { room: boolean }) {
  const catchUp = vi.fn<() => void>()
  const health = createComputerHealth({
    troubles,
    // Reads room at each call, so a test can free the disk halfway through.
    diskHasRoom: async () => computer.room,
    keychainAnswers: async () => true,
    databaseIsWritable: () => true,
    clockOffsetMs: () => 0,
    catchUp,
  })
  // start returns its own stop function, which ends the timer and the listener with the test.
  onTestFinished(health.start())
  return { ...health, catchUp }
}

test.each([
  { error: 'SqliteError: database or disk is full', room: false, gives: ['disk_full'] },
  { error: 'SqliteError: disk I/O error', room: false, gives: ['disk_full'] },
  { error: 'SqliteError: disk I/O error', room: true, gives: [] },
  { error: 'SqliteError: database disk image is malformed', room: true, gives: ['database_damaged'] },
  { error: 'SqliteError: attempt to write a readonly database', room: true, gives: ['database_readonly'] },
  { error: 'Error: connect ECONNREFUSED', room: false, gives: [] },
])('$error (room: $room) is sorted as $gives', async ({ error, room, gives }) => {
  healthOf({ room }).noteFailure(error)
  // noteFailure doesn't hand back the promise of its disk probe. One turn of the event loop lets
  // that probe finish before the list is read.
  await new Promise(setImmediate)
  expect(troubles.list()).toEqual(gives)
})

test('a full disk is reported until there is room, and then the feeds are read', async () => {
  // Comes before healthOf, whose start call sets the interval that has to be faked.
  vi.useFakeTimers()
  const computer = { room: false }
  const { noteFailure, catchUp } = healthOf(computer)
  noteFailure('Error: ENOSPC: no space left on device')
  // Six rechecks, one every 10 seconds, find no room, so the trouble stays and nothing is fetched.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([troubles.list(), catchUp.mock.calls.length]).toEqual([['disk_full'], 0])
  computer.room = true
  // The seventh recheck finds room and clears the trouble, which calls catchUp once.
  await vi.advanceTimersByTimeAsync(10_000)
  expect([troubles.list(), catchUp.mock.calls.length]).toEqual([[], 1])
})
