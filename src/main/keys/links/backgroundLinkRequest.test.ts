/*
 * Runs the background link request against fakes, with no real clock or network. A mutable `state`
 * object supplies the answers, so a test changes a field and the next start or poll sees it.
 * Timers are queued instead of scheduled, and each `tick` fires the oldest one and lets its
 * promises settle. The tests mostly start a request, change the state, tick, and then judge by the
 * queued timers, the polls counted and the id from `current()`.
 */
import { expect, test } from 'vitest'

import { createBackgroundLinkRequest } from './backgroundLinkRequest.ts'

const HOUR = 3_600_000

function newRequest() {
  const state = {
    waiting: true,
    identity: 'dana|harbor' as string | null,
    now: 0,
    status: 'waiting',
    requests: 0,
    unreachable: false,
    offline: false,
    polls: 0,
    code: '123456',
  }
  const codes: (string | null)[] = []
  const timers: (() => void)[] = []
  const request = createBackgroundLinkRequest({
    waiting: () => state.waiting,
    identity: async () => state.identity,
    requestOwn: async () => {
      state.requests += 1
      if (state.unreachable) throw new Error('offline')
      return { request_id: `r${state.requests}`, verification_code: state.code }
    },
    pollOwn: async () => {
      if (state.offline) throw new Error('offline')
      state.polls += 1
      return { status: state.status, request: { verification_code: state.code } }
    },
    onCodeChanged: () => void codes.push(request.code()),
    now: () => state.now,
    setTimer: (work) => {
      timers.push(work)
      return {} as NodeJS.Timeout
    },
    // Empties the whole queue, whichever timer is passed. That holds only while a test has at most
    // one timer pending.
    clearTimer: () => void timers.splice(0),
    info: () => {},
    warn: () => {},
    pollMs: 1,
    maxMs: 25 * HOUR,
    retryMs: 1,
  })
  const tick = async () => {
    timers.shift()?.()
    // A poll or a retry awaits several promises in a row. With too few turns, the assertions would
    // run before the work behind the timer is done.
    for (let turns = 0; turns < 10; turns += 1) await Promise.resolve()
  }
  return { state, timers, request, codes, tick }
}

test('one request for one person, and another one for the next', async () => {
  const { state, request } = newRequest()
  // The second call finds a flight whose identity is not known yet, so it backs off without asking
  // the service.
  expect(await Promise.all([request.start(), request.start()])).toEqual([{ started: true }, { started: false }])
  expect(await request.start()).toEqual({ started: false })
  state.identity = 'sam|harbor'
  expect(await request.start()).toEqual({ started: true })
  expect(request.current()).toBe('r2')
  request.stop()
  state.waiting = false
  expect(await request.start()).toEqual({ started: false })
})

test.each([
  { why: 'an answer', change: { status: 'consumed' } },
  { why: 'another way in', change: { waiting: false } },
  { why: 'another person', change: { identity: 'sam|harbor' } },
  { why: 'a refusal', change: { status: 'denied' } },
])('$why ends the polling', async ({ change }) => {
  const { state, timers, request, tick } = newRequest()
  await request.start()
  await tick()
  expect([state.polls, timers.length]).toEqual([1, 1])
  Object.assign(state, change)
  await tick()
  expect([timers.length, request.current()]).toEqual([0, null])
})

// Both cases need two ticks: the first poll ends r1 and queues a retry, the second tick runs it
// and gets r2. While offline there is no status, so only the age decides: 25 hours exactly would
// still go on polling, one millisecond more ends it.
test.each([{ status: 'expired' }, { offline: true, now: 25 * HOUR + 1 }])(
  'a request that nobody answered within a day is made again: %o',
  async (change) => {
    const { state, request, tick } = newRequest()
    await request.start()
    Object.assign(state, change)
    await tick()
    await tick()
    expect(request.current()).toBe('r2')
  },
)

test('an approval that is known from elsewhere still brings the keys, even if the first try fails', async () => {
  const { state, request, tick } = newRequest()
  await request.start()
  Object.assign(state, { waiting: false, status: 'consumed', offline: true })
  await tick()
  state.offline = false
  await tick()
  // The count is 1 because the offline try throws before it is counted. That try brought no
  // status, so the poll was repeated although nothing was waiting any more.
  expect([state.polls, request.current()]).toEqual([1, null])
})

test('the code to compare follows the service, and is gone once the request has been answered', async () => {
  const { state, request, codes, tick } = newRequest()
  await request.start()
  state.code = '654321'
  await tick()
  state.status = 'consumed'
  await tick()
  expect(codes).toEqual(['123456', '654321', null])
})

test('a sign-out during a poll sets no new timer', async () => {
  const { timers, request, tick } = newRequest()
  await request.start()
  // Not awaited on purpose: the poll has begun and hangs on the identity lookup when `stop` marks
  // its flight as stopped.
  const polling = tick()
  request.stop()
  await polling
  expect(timers).toEqual([])
})

test('a request that failed is made again, but not after a sign-out', async () => {
  const { state, timers, request, tick } = newRequest()
  state.unreachable = true
  expect(await request.start()).toEqual({ started: false })
  state.unreachable = false
  await tick()
  // The failed try took number 1, so the retry gets r2.
  expect(request.current()).toBe('r2')

  request.stop()
  state.unreachable = true
  await request.start()
  request.stop()
  expect(timers).toEqual([])
})
