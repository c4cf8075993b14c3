/*
 * Runs the block list and the blocked-call log against canned answers, keyed by method and path.
 * The first test pins which outcome or sentence each answer to a block request leads to. The
 * second follows the cached list from failed reads to a good one, and the third mixes lines whose
 * servers answer differently.
 */
import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createBlockedCalls } from './blockedCallsCore.ts'
import { createBlockedNumbers } from './blockedNumbersCore.ts'

const NUMBER = '+15035550142'
const SPAM = '+15035550199'
const lost = new AnswerLostError('reset')
/**
 * With a `line_count` of 1, a number on the single line `l` is blocked everywhere.
 */
const listOf = (...numbers: string[]) =>
  gives({ line_count: 1, numbers: numbers.map((number) => ({ number, lines: [{ line_id: 'l' }] })) })

test.each([
  { why: 'a coded 404 is no old server', answer: refuses(404, 'NO_LINES'), ends: 'Add a line' },
  { why: 'an old server', answer: { status: 404, data: null }, ends: 'newer Kivo server' },
  { why: 'offline', answer: new NotSentError('refused'), ends: 'You’re offline' },
  { why: 'a lost answer is settled by the list', answer: lost, list: listOf(NUMBER), ends: 'blocked' },
  { why: 'a request that never arrived', answer: lost, list: listOf(), ends: 'Something went wrong' },
  { why: 'a lost answer and no list', answer: lost, ends: 'can’t tell' },
])('blocking a number: $why', async ({ answer, list = lost, ends }) => {
  // A case without a `list` loses that answer as well, so nothing can settle whether the block was
  // saved.
  const routes = { 'POST /practice/blocked-numbers': answer, 'GET /practice/blocked-numbers': list }
  const blocking = createBlockedNumbers({
    ...createTestRequest(routes),
    epochGuard: () => () => true,
    changed: () => {},
  }).block(NUMBER, 'call', null)
  // Success becomes the word 'blocked' and an error becomes its text, so one check serves both.
  expect(await blocking.then(() => 'blocked', String)).toContain(ends)
})

test('nobody counts as blocked while the list can’t be read, which is then asked for again', async () => {
  const routes = { 'GET /practice/blocked-numbers': lost as Error | ReturnType<typeof gives> }
  let changes = 0
  const { whoIsBlocked, knownBlocked } = createBlockedNumbers({
    ...createTestRequest(routes),
    epochGuard: () => () => true,
    changed: () => (changes += 1),
  })
  expect([await whoIsBlocked(), knownBlocked()('l', NUMBER), changes]).toEqual([null, false, 0])
  // A failed reading isn't reused, so this asks again, and fails again.
  await whoIsBlocked()
  routes['GET /practice/blocked-numbers'] = gives({
    line_count: 2,
    numbers: [
      { number: NUMBER, lines: [{ line_id: 'l' }] },
      { number: SPAM, lines: [{ line_id: 'l' }, { line_id: 'm' }] },
    ],
  })
  await whoIsBlocked()
  const isBlocked = knownBlocked()
  // The practice has two lines. SPAM is blocked on both, so it also counts on a removed one;
  // NUMBER is blocked on `l` alone. Three readings make one change, as only the last brought news.
  expect([isBlocked('l', NUMBER), isBlocked('m', NUMBER), isBlocked('removed', SPAM), changes]).toEqual([
    true,
    false,
    true,
    1,
  ])
})

test('blocked calls skip an old server, a line that is gone and undated items, but one failing line fails the list', async () => {
  const { request, paths } = createTestRequest({
    'GET /lines/a/blocked-calls?days=30': gives({
      items: [{ id: '1', created_at: 1 }, { id: '2', created_at: 2 }, { id: '3' }],
    }),
    'GET /lines/gone/blocked-calls?days=30': refuses(404, 'LINE_NOT_FOUND'),
    'GET /lines/old/blocked-calls?days=30': { status: 404, data: null },
    'GET /lines/down/blocked-calls?days=30': refuses(500),
  })
  const { list } = createBlockedCalls({ request, openOrNull: () => null })
  // The 45 days are cut to 30, as the routes show. The undated item is dropped, the later one
  // comes first, and an unopened seal leaves the number empty.
  expect(await list(['gone', 'a', 'old', 'a'], 45)).toMatchObject({
    supported: true,
    items: [{ id: '2', from_number: '' }, { id: '1' }],
  })
  // Four ids make three requests, because the repeated `a` is asked once.
  expect(paths()).toHaveLength(3)
  // Unsupported only because no line had a log; one that did would be enough.
  expect(await list(['old'])).toEqual({ items: [], supported: false })
  await expect(list(['a', 'down'])).rejects.toThrow('blocked_calls_500')
})
