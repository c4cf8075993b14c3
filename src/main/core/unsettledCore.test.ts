/*
 * Checks when createUnsettled reuses an id and body and when it starts afresh. Most tests go
 * through setUp, whose press sends one refund with a chosen outcome and whose list of bodies shows
 * what really went out. Time and ids are counted by hand, so the expected bodies can be written
 * down exactly. The last test builds a new instance for every press, to act as a restart.
 */
import { expect, test } from 'vitest'

import type { Outcome, ServiceAnswer } from './signedInRequest.ts'
import { createUnsettled, type KeptAttempt, type ReadBack } from './unsettledCore.ts'

function setUp(readBack?: ReadBack<string>) {
  const clock = { now: 0 }
  let ids = 0
  const bodies: string[] = []
  // Ids count up from id1, so a new number in a body means that a new attempt was begun.
  const { send, clear } = createUnsettled({ now: () => clock.now, newId: () => `id${(ids += 1)}` })
  async function press(
    outcome: Outcome,
    {
      content = 'refund 5',
      status = 0,
      data = {},
      ...more
    }: Partial<ServiceAnswer> & { content?: string; added?: string } = {},
  ) {
    const answer = await send(
      { operation: 'refund', target: 'invoice1', content, ...more },
      (id) => `${id} at ${clock.now}`,
      async ({ body }) => {
        bodies.push(body)
        return { status, outcome, data }
      },
      readBack,
    )
    return answer.outcome
  }
  return { press, bodies, clock, clear }
}

// The second "refund 5" reuses "id1 at 0" although the clock is at 1; its "done" settles it, so
// the next press gets id3.
test('a request keeps its id and body until its outcome is known, for ten minutes', async () => {
  const { press, bodies, clock, clear } = setUp()
  await press('unknown')
  clock.now = 1
  await press('unknown', { content: 'refund 6' })
  await press('done')
  await press('unknown')
  expect(bodies.splice(0)).toEqual(['id1 at 0', 'id2 at 1', 'id1 at 0', 'id3 at 1'])
  // The open attempts were last sent at 1 and are now 600,001 ms old, just past the limit, so the
  // next press begins id4.
  clock.now = 600_002
  await press('unknown')
  clear()
  await press('notSent')
  // "notSent" settled id5, as it was a first attempt. The two presses here overlap and join one
  // attempt, so they add a single body, id6.
  await Promise.all([press('done'), press('done')])
  expect(bodies).toEqual(['id4 at 600002', 'id5 at 600002', 'id6 at 600002'])
})

// id1 is filed with and without its note, so the bare request finds it. "another" begins id2 but
// doesn't take over the bare key. "done" then frees that key, and the last press gets id3.
test('what was added makes another request, and a repeat may lack it', async () => {
  const { press, bodies } = setUp()
  for (const more of [{ added: 'a note' }, {}, { added: 'another' }, {}]) await press('unknown', more)
  await press('done')
  await press('unknown')
  expect(bodies.map((body) => body.split(' ')[0])).toEqual(['id1', 'id1', 'id2', 'id1', 'id1', 'id3'])
})

test('after a lost answer, an attempt that is not sent, has no session or meets a proxy settles nothing', async () => {
  const { press, bodies } = setUp()
  await press('unknown')
  expect(await press('notSent')).toBe('unknown')
  expect(await press('refused', { status: 401 })).toBe('unknown')
  expect(await press('refused', { status: 405, data: null })).toBe('unknown')
  // The only answer here that settles the request: a status other than 401 with a body counts as
  // the service's own decision.
  expect(await press('refused', { status: 422 })).toBe('refused')
  expect(new Set(bodies).size).toBe(1)
})

// The first press is sent before any read-back. The second must read back first, and a failure
// there answers "unknown" without calling the request.
test('nothing is repeated while the read-back fails', async () => {
  const { press, bodies } = setUp(() => Promise.reject(new Error('offline')))
  expect([await press('unknown'), await press('done')]).toEqual(['unknown', 'unknown'])
  expect(bodies).toHaveLength(1)
})

test('nothing is repeated once the session has ended during the read-back', async () => {
  // The first read follows the lost answer and finds nothing. The second comes before the repeat
  // and clears the register, so the attempt is no longer kept when its turn to be sent comes.
  const reads = [() => {}, () => clear()]
  const { press, bodies, clear } = setUp(async () => (reads.shift()?.(), null))
  await press('unknown')
  expect([await press('done'), bodies.length]).toEqual(['unknown', 1])
})

// The map outlives each instance, as a database would. "third" therefore goes out under the id
// "first", and its "done" forgets the kept attempt, so "fourth" uses its own id.
test('after a restart, a repeat has the id of the attempt that may have arrived, also if its caller makes ids', async () => {
  const stored = new Map<string, KeptAttempt>()
  const kept = {
    find: async (key: string) => stored.get(key) ?? null,
    keep: async (key: string, attempt: KeptAttempt) => stored.set(key, attempt),
    forget: async (key: string) => stored.delete(key),
  }
  const sentIds: string[] = []
  async function press(run: string, outcome: Outcome, build = async () => {}) {
    const { send } = createUnsettled({ now: () => 0, newId: () => 'unused', kept })
    const request = async ({ id }: { id: string }) => {
      sentIds.push(id)
      return { status: 0, outcome, data: null }
    }
    await send({ operation: 'fax', target: 'a', content: 1, id: run, outlivesRestart: true }, build, request)
  }
  await press('first', 'unknown')
  // The body can't be built, so nothing is sent and the kept attempt stays for the next run to
  // find.
  await expect(press('second', 'done', () => Promise.reject(new Error('no such file')))).rejects.toThrow('no such file')
  await press('third', 'done')
  await press('fourth', 'refused')
  await press('fifth', 'done')
  expect(sentIds).toEqual(['first', 'first', 'fourth', 'fifth'])
})
