/*
 * Tests number porting when answers are lost, refused or asked for twice at once. The helper
 * surrounds createPortIn with played routes and stubs, and records the requests and warnings. The
 * tests check the calls made as well as the results, since a request sent twice wouldn't show in
 * the result alone.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { PortRecord } from '#shared/lines/porting.ts'

import { createPortIn, type PortInDeps } from './portInCore.ts'

const NUMBER = '+15035550141'
const answers = (fields?: Partial<PortRecord>) => gives({ data: testPort(fields) })
/**
 * The request may have reached the service although no answer came back.
 */
const lost = () => new AnswerLostError('reset')

function newPortIn(routes: Parameters<typeof createTestRequest>[0], deps: Partial<PortInDeps> = {}) {
  const played = createTestRequest(routes)
  const warned: unknown[] = []
  const porting = createPortIn({
    request: played.request,
    requireSession: async () => ({}),
    unsettled: createUnsettled({ now: () => 0, newId: () => 'id' }),
    ensureLineKeypair: async () => 'created',
    earliestAt: (at) => at,
    epochGuard: () => () => true,
    warn: (_event, fields) => void warned.push(fields),
    ...deps,
  })
  return { ...played, porting, warned }
}

test('a start whose answer is lost makes one request, also when the list can’t be read at first', async () => {
  let ports: PortRecord[] | null = null
  const { porting, paths } = newPortIn({
    'POST /lines/port': () => {
      // The port is created before the answer is lost, and an older, cancelled one stands first in
      // the list, so taking the first entry would be wrong.
      ports = [testPort({ stage: 'cancelled', port_id: 'old' }), testPort()]
      return lost()
    },
    'GET /lines/ports': () => (paths().length < 3 ? lost() : gives({ ports })),
  })
  // Neither the answer nor the list can be read yet, so the first start fails. The second has to
  // find p1 in the list instead of posting again.
  await expect(porting.start(NUMBER, 'Front desk', 'voice')).rejects.toThrow('port_start_failed|0|UNKNOWN')
  expect(await porting.start(NUMBER, 'Front desk', 'voice')).toMatchObject({ port_id: 'p1' })
  expect(paths().filter((path) => path.startsWith('POST'))).toHaveLength(1)
})

test.each([
  {
    why: 'a submission that arrived',
    run: 'submit',
    now: { stage: 'with_carrier', submitted_at: '2026-03-03T09:00:00Z' },
  },
  { why: 'corrections that arrived', run: 'resubmit', now: { stage: 'corrections_sent' } },
  { why: 'a cancellation that arrived', run: 'cancel', now: { stage: 'cancelling' } },
] as const)('after a lost answer the request is read: $why', async ({ run, now }) => {
  const { porting, paths } = newPortIn({ [`POST /lines/port/p1/${run}`]: lost(), 'GET /lines/port/p1': answers(now) })
  expect(await porting[run]('p1')).toMatchObject(now)
  // The exact sequence shows that the action isn't repeated: one POST, then one read that finds it
  // done.
  expect(paths()).toEqual([`POST /lines/port/p1/${run}`, 'GET /lines/port/p1'])
})

test('refusals keep their words, and an id can’t leave its place in the path', async () => {
  // The route has the escaped form of 'a/b?', so an id put in unescaped would miss it. The untidy
  // spaces in the refusal must come out as single ones.
  const { porting, seen } = newPortIn({
    'PATCH /lines/port/a%2Fb%3F': refuses(409, 'BUSY', ' One \n  moment '),
    'POST /lines/port/p1/comments': { status: 204, data: null },
    'POST /lines/port': answers(),
  })
  await expect(porting.update('a/b?', { pin: '1234' })).rejects.toThrow(
    'kivo_api_error|port_update_failed|409|BUSY|One moment',
  )
  await expect(porting.comment('p1', 'Thanks')).resolves.toBeUndefined()
  await porting.start(NUMBER, 'Fax', 'fax')
  expect(seen.at(-1)?.body).toMatchObject({ phone_number: NUMBER, display_name: 'Fax', kind: 'fax' })
  const file = { name: 'a.txt', mime: 'text/plain', dataB64: 'YQ==' }
  await expect(porting.uploadBill('p1', file)).rejects.toThrow('PDF, PNG or JPEG')
  // The three are the update, the comment and the start; the text file is refused before a request
  // is made.
  expect(seen).toHaveLength(3)
})

test('each finished number’s line gets one key pair, whatever happens to the others', async () => {
  const done = (line_id: string | null) => testPort({ stage: 'done', line_id })
  // Answers are used up from the front, one for each time a line is asked about.
  const outcomes: Record<string, ('created' | 'has_key' | 'unknown' | Error)[]> = {
    broken: [new Error('down'), 'created'],
    locked: ['unknown', 'unknown', 'has_key'],
    new: ['created'],
  }
  const asked: string[] = []
  // Only the first three ports count: the fourth is done but has no line, and the last isn't done.
  const { porting, warned } = newPortIn(
    { 'GET /lines/ports': gives({ data: [done('broken'), done('locked'), done('new'), done(null), testPort()] }) },
    {
      ensureLineKeypair: async (lineId) => {
        asked.push(lineId)
        const outcome = outcomes[lineId]?.shift()
        if (outcome instanceof Error) throw outcome
        return outcome ?? 'unknown'
      },
    },
  )
  // Two lists at once start one run after the other.
  await Promise.all([porting.list(), porting.list()])
  // The first run asks about all three lines, the second about broken and locked again, which
  // makes five. The asking goes on after the list has returned, hence the poll.
  await expect.poll(() => asked).toHaveLength(5)
  await porting.list()
  // The third list asks only about locked, which now has its key.
  await expect.poll(() => asked.toSorted()).toEqual(['broken', 'broken', 'locked', 'locked', 'locked', 'new'])
  await porting.list()
  // A fourth list asks nothing more. The one warning comes from the error thrown for broken; an
  // 'unknown' gives none.
  expect([asked.length, warned.length]).toEqual([6, 1])
})
