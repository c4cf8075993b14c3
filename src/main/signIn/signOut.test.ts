/*
 * Runs sign-out and practice switching against fakes that note their names in one list, and checks
 * what still happens when a step throws. The order of the names is part of the result. The last
 * test lets a sign-out and a switch overlap.
 */
import { expect, test } from 'vitest'

import { createSignOut, type SignOutDeps } from './signOut.ts'

/**
 * A fake replaced through given no longer notes its name, so it is missing from done.
 */
function computer(given: Partial<SignOutDeps> = {}) {
  const done: string[] = []
  const step = (name: string) => () => {
    done.push(name)
    return Promise.resolve()
  }
  const still = () => {}
  let epoch = 0
  const deps: SignOutDeps = {
    activeSession: () =>
      Promise.resolve({ practiceId: 'willow', token: 'token', tokenExpiry: null, userEmail: 'dana@example.com' }),
    stopSignal: still,
    epoch: {
      raise: () => void (epoch += 1),
      guard: () => {
        // The guard keeps the number it was taken at, and turns false with the next raise.
        const taken = epoch
        return () => taken === epoch
      },
    },
    flushBeforeSignOut: step('send'),
    forgetSession: () => Promise.resolve(),
    forgetRenewalKey: step('renewal key'),
    releaseSession: step('release'),
    clearGates: still,
    releaseLegalHold: still,
    forgetDeviceKeys: () => Promise.resolve(),
    purgePractice: () => void done.push('purge'),
    eraseKeys: step('keys'),
    wipeKeyScopes: step('vault'),
    dropPendingSwitch: () => Promise.resolve(),
    forgetRegistrations: still,
    clearSession: still,
    markSignedOut: () => void done.push('mark'),
    markSwept: () => void done.push('swept'),
    rememberIdentity: () => Promise.resolve(),
    resetNotices: still,
    stopIdleLock: still,
    resetAttempts: still,
    clearBrowserStorage: step('pages'),
    warn: still,
    ...given,
  }
  return { ...createSignOut(deps), done }
}

const full = () => {
  throw new Error('SQLITE_FULL')
}

test('on a full disk sign-out still removes the keys, and reports that it failed', async () => {
  const { logout, done } = computer({ clearSession: full, purgePractice: full })
  await expect(logout()).rejects.toThrow('SESSION_NOT_ENDED')
  // 'mark' stands twice because it is written again after the purge. 'purge' is missing because
  // its fake was replaced, and 'swept' because logout throws before it gets there.
  expect(done).toEqual(['mark', 'renewal key', 'send', 'release', 'mark', 'keys', 'vault', 'pages'])

  // A failed purge alone is enough to reject; a failed clearSession alone isn't.
  await expect(computer({ purgePractice: full }).logout()).rejects.toThrow('SESSION_NOT_ENDED')

  // The purge takes the session's rows along.
  await computer({ clearSession: full }).logout()
})

test.each([
  { why: 'its rows couldn’t go', given: { purgePractice: full } },
  { why: 'its keys couldn’t go', given: { eraseKeys: () => Promise.reject(new Error('locked')) } },
])('a practice isn’t left when $why', async ({ given }) => {
  const { leavePractice } = computer(given)
  await expect(leavePractice({ practiceId: 'willow', token: 'token' }, 'harbor')).rejects.toThrow('PRACTICE_NOT_LEFT')
})

test('whoever signs out during a switch stays signed out', async () => {
  const { leavePractice, logout } = computer()
  // Runs up to its first await at once, so its guard is taken before logout starts. The epoch that
  // logout raises then makes the guard false, and the switch rejects.
  const leaving = leavePractice({ practiceId: 'willow', token: 'token' }, 'harbor')
  await Promise.all([expect(leaving).rejects.toThrow('PRACTICE_NOT_LEFT'), logout()])
})
