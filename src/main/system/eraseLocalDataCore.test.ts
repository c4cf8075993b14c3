/*
 * Checks the order of an erase and what it reports, with made-up dependencies that write each call
 * into one list. eraseWith builds an erase that succeeds, and each test replaces just the part it
 * is about. Comparing the list shows both what ran and when.
 */
import { expect, test } from 'vitest'

import { createEraseLocalData, type EraseLocalDataDeps } from './eraseLocalDataCore.ts'

function eraseWith(given: Partial<EraseLocalDataDeps>) {
  const done: unknown[] = []
  const erase = createEraseLocalData({
    activeSession: async () => ({ practiceId: 'p', token: 't', tokenExpiry: null, userEmail: null }),
    alreadyRevoked: () => false,
    expectSessionEnd: (token) => void done.push(`expects the end of ${token}`),
    // The slash is deliberate: the id has to appear as d%2F1 in the path, or it would split into
    // two segments.
    ownDeviceIdFor: () => 'd/1',
    client: async (path, call) => {
      // Adds two entries for each call, the path and then the body.
      done.push(path, call?.body)
      return { status: 200, data: null }
    },
    // push returns the new length; void drops it, as this callback is to return nothing.
    stopWriters: () => void done.push('stopped'),
    steps: { rows: () => done.push('rows'), files: async () => done.push('files') },
    info: () => {},
    warn: () => {},
    ...given,
  })
  return { erase, done }
}

test('an erase stops all writers, removes the computer from the account, then deletes everything', async () => {
  const { erase, done } = eraseWith({})
  expect(await erase()).toEqual({ removedFromAccount: true })
  const revoked = ['expects the end of t', '/devices/d%2F1/revoke', { reason: 'erased_by_owner' }]
  expect(done).toEqual(['stopped', ...revoked, 'rows', 'files'])
})

// null means that no removal was tried, false that it was tried and failed. Neither may stop the
// local erase.
test.each([
  { why: 'the service removed it already', given: { alreadyRevoked: () => true }, gives: null },
  { why: 'nobody is signed in', given: { activeSession: async () => null }, gives: null },
  { why: 'the service can’t be reached', given: { client: () => Promise.reject(new Error('x')) }, gives: false },
])('the account keeps its record when $why, and the erase goes on', async ({ given, gives }) => {
  const { erase, done } = eraseWith(given)
  expect(await erase()).toEqual({ removedFromAccount: gives })
  // Only the last two entries are compared, because what comes before them differs from case to
  // case.
  expect(done.slice(-2)).toEqual(['rows', 'files'])
})

test('a failed erase step is reported after the other steps have run', async () => {
  const kept: string[] = []
  // The failing step stands first, so 'files gone' proves that the erase went on after it. The
  // caller gets the general ERASE_INCOMPLETE, not the 'locked' of the step.
  const steps = { keys: () => Promise.reject(new Error('locked')), files: () => kept.push('files gone') }
  await expect(eraseWith({ steps }).erase()).rejects.toThrow('ERASE_INCOMPLETE')
  expect(kept).toEqual(['files gone'])
})
