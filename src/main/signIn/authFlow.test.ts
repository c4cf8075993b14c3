/*
 * Runs the sign-in flow on fake timers against scripted answers, so hours of polling pass at once
 * and the poll times can be compared exactly. Each flow from flowWith keeps its own record of
 * polls and completed requests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { DevicePollResult } from '#shared/account/session.ts'

import { createAuthFlow } from './authFlow.ts'

// The fake clock also drives Date, so it must be in place before flowWith reads the start time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Answers are used up in order, and an Error stands for a poll that rejects. Once they run out,
 * the portal keeps answering pending.
 */
function flowWith(answers: (DevicePollResult | Error)[]) {
  const completed: string[] = []
  const polls: number[] = []
  const started = Date.now()
  const flow = createAuthFlow({
    deviceStart: () => Promise.resolve({ userCode: 'ABCD', deviceCode: 'c', verificationUrl: 'u', interval: 1 }),
    devicePoll: () => {
      polls.push((Date.now() - started) / 1000)
      const answer = answers.shift() ?? { status: 'pending', debug: 'authorization_pending' }
      return answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer)
    },
    openPortal: () => Promise.resolve(),
    lastIdentity: () => Promise.resolve(null),
    completed: (requestId) => void completed.push(requestId),
    focusWindow: () => {},
    openLock: () => {},
    now: Date.now,
    info: () => {},
  })
  // The async form lets promises settle between timers, which each poll needs to schedule the next
  // one.
  return { ...flow, completed, polls, seconds: (count: number) => vi.advanceTimersByTimeAsync(count * 1000) }
}

test('polls slow down when asked to, go on without a network, and end with the approval', async () => {
  const flow = flowWith([
    { status: 'pending', debug: 'slow_down', interval: 5 },
    new Error('offline'),
    { status: 'authorized', token: 't' },
  ])
  const { requestId } = await flow.startFlow()
  await flow.seconds(30)
  // The interval of 1 second is raised to 2, so the first poll comes at 2. The slow_down sets 5
  // and adds 5 once, which gives 12. After the network error the plain 5 apply again, which gives
  // 17.
  expect(flow.polls).toEqual([2, 12, 17])
  expect(flow.completed).toEqual([requestId])
  expect(flow.getStatus()).toMatchObject({ status: 'authorized', canResume: false })
})

test('a cancelled flow polls no more, and one left alone ends by itself', async () => {
  const cancelled = flowWith([])
  await cancelled.startFlow()
  cancelled.cancelFlow()
  await cancelled.seconds(60)
  expect(cancelled.polls).toEqual([])

  const forgotten = flowWith([])
  await forgotten.startFlow()
  // Polls come every 2 seconds and the limit is 8100. The poll at 8100 is still allowed, and the
  // one at 8102 ends the flow.
  await forgotten.seconds(8104)
  expect(forgotten.getStatus()).toMatchObject({ status: 'aborted', canResume: true })
  expect(await forgotten.startFlow({ reauth: true })).toMatchObject({ error: 'no_previous_session' })
})
