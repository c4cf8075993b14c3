import { expect, test } from 'vitest'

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
    leavePractice: async () => void done.push('leave'),
    practiceLeft: () => void done.push('tell the page'),
    storeSession: async () => void done.push('store'),
    now: Date.now,
    info() {},
  } as unknown as PracticeSwitchDeps)
  await upgradeSession()
  expect(done).toEqual(steps)
})
