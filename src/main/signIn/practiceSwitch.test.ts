/*
 * Runs the practice switch on fakes that record or fail its steps. The first test pins the order
 * of steps after a token exchange; the second makes one step of a resumed switch fail once and
 * expects the retry to finish it.
 */
import { expect, test } from 'vitest'

import { testToken } from '#main/core/session/testToken.ts'

import { createPracticeSwitch, type PracticeSwitchDeps } from './practiceSwitch.ts'

test.each([
  { moves: 'to another practice', practice_id: 'harbor', steps: ['leave', 'tell the page', 'store'] },
  { moves: 'nowhere', practice_id: 'willow', steps: ['store'] },
])('an exchanged sign-in that moves $moves', async ({ practice_id, steps }) => {
  const done: string[] = []
  const { upgradeSession } = createPracticeSwitch({
    activeSession: async () => ({ practiceId: 'willow', token: 'old', tokenExpiry: null, userEmail: null }),
    broker: async () => ({ status: 200, data: { session: { kivo_access_token: 'new', practice_id } } }),
    epochGuard: () => () => true,
    // The old practice has to be left and the page told before the new session is stored. With
    // 'willow' on both sides there is nothing to leave.
    leavePractice: async () => void done.push('leave'),
    practiceLeft: () => void done.push('tell the page'),
    storeSession: async () => void done.push('store'),
    now: Date.now,
    info() {},
  } as unknown as PracticeSwitchDeps)
  await upgradeSession()
  expect(done).toEqual(steps)
})

test.each(['unwrap', 'leave', 'store'])(
  'a keychain that fails once signs nobody out between two practices: %s',
  async (failing) => {
    // The claim must name the record's target practice, or the resume would discard the token and
    // end signed out.
    const token = testToken({ practice_id: 'harbor' })
    let record: object | null = {
      to_practice_id: 'harbor',
      from_practice_id: 'willow',
      at: 1,
      token_wrapped: 'wrapped',
    }
    let fails = true
    const signedIn: unknown[] = []
    const step = (name: string) => {
      // Throws on the first call of the chosen step only, so the next attempt gets through.
      if (name !== failing || !fails) return
      fails = false
      throw new Error('The keychain is locked')
    }
    const { resumePendingSwitch, finishSwitch } = createPracticeSwitch({
      activeSession: async () => null,
      sessionRenewedAt: () => null,
      epochGuard: () => () => true,
      leavePractice: async () => step('leave'),
      storeSession: async (session: object) => {
        step('store')
        signedIn.push(session)
      },
      pending: {
        read: () => record,
        // Clearing really empties the record, so a later read finds no switch to resume.
        clear: async () => void (record = null),
        unwrap: async () => {
          step('unwrap')
          return token
        },
      },
      revokePending: () => false,
      now: Date.now,
      info() {},
      warn() {},
    } as unknown as PracticeSwitchDeps)
    // The failure must reach the caller and leave the record in place for the retry.
    await expect(resumePendingSwitch()).rejects.toThrow('locked')
    // Two calls at once share one running resume; without that, the session would be stored twice.
    await Promise.all([finishSwitch(), finishSwitch()])
    // Once finished, a further call does nothing.
    await finishSwitch()
    // The list has exactly one entry, which proves both the recovery and the single store.
    expect(signedIn).toEqual([expect.objectContaining({ practiceId: 'harbor', token })])
  },
)
