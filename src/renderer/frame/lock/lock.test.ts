/*
 * Checks the pure helpers behind the lock and unlock screens: how a wait is written, which message
 * wins, how a refusal is read and what a browser sign-in came to. None of them needs a rendered
 * component.
 */
import { expect, test } from 'vitest'

import { unlockProblem } from '#renderer/frame/unlock/UnlockScreen.tsx'

import { failedUnlock } from './useLock.ts'
import { lockSignInOutcome } from './useReSignIn.ts'
import { waitText } from './useUnlockLockout.ts'

// Part seconds round up, so 59.2 reads as a full minute and the countdown doesn't promise too
// little. Hours appear from 3600 on and aren't turned into days.
test.each([
  [0, '0s'],
  [45, '45s'],
  [59.2, '1:00'],
  [61, '1:01'],
  [3600, '1:00:00'],
  [86_400, '24:00:00'],
])('a wait of %d seconds reads %s', (seconds, text) => expect(waitText(seconds)).toBe(text))

test('the unlock screen shows the most relevant message', () => {
  const free = { lockedUntil: null, triesLeft: 1, secondsLeft: 0 }
  const wrong = 'Incorrect password or key error. Please try again.'
  expect(unlockProblem('', null, free)).toBeNull()
  // `seven77` has seven characters, one too few. The next case shows that an error goes before
  // this hint.
  expect(unlockProblem('seven77', null, free)).toBe('Passwords are at least 8 characters.')
  expect(unlockProblem('seven77', wrong, free)).toBe(`${wrong} (1 try left)`)
  expect(unlockProblem('seven77', wrong, { ...free, triesLeft: 3 })).toBe(`${wrong} (3 tries left)`)
  // A lock-out replaces the wrong-password message, even though that error is still passed in.
  expect(unlockProblem('', wrong, { lockedUntil: 1, triesLeft: 0, secondsLeft: 60 })).toBe(
    'Too many tries. Try again in 1:00.',
  )
})

// A null text stands for an ended session, which `useLock` answers with the signed-out view
// instead of a message. `wrong` decides whether the field is emptied.
test.each([
  { reason: 'Error: INVALID_CREDENTIALS', text: 'Incorrect password', wrong: true },
  { reason: 'Error: UNLOCK_LOCKED_OUT', text: 'Incorrect password', wrong: true },
  { reason: 'TypeError: fetch failed', text: expect.stringContaining('Check your connection'), wrong: false },
  { reason: 'Error: No active session', text: null, wrong: false },
])('a try refused with "$reason"', ({ reason, ...outcome }) =>
  expect(failedUnlock('password', reason)).toEqual(outcome),
)

test('a sign-in by someone else is told apart from one that failed', () => {
  // Fields the type asks for but `lockSignInOutcome` doesn't read.
  const flow = { windowOpen: false, canResume: false } as const
  expect(lockSignInOutcome({ ...flow, status: 'error', error: 'different_account' })).toBe('different_account')
  expect(lockSignInOutcome({ ...flow, status: 'error' })).toBe('failed')
  expect(lockSignInOutcome({ ...flow, status: 'aborted' })).toBe('idle')
})
