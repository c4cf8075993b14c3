/*
 * Checks how poll answers that bring no session are sorted into errors, waiting and a choice of
 * practices, and that a session is read from nested fields.
 */
import { expect, test } from 'vitest'

import { readPoll, sessionFrom } from './pollAnswer.ts'

test.each([
  { why: 'a used code', answer: { status: 404, data: null }, gives: { status: 'error', error: 'invalid_device_code' } },
  { why: 'too fast', answer: { status: 429, data: { interval: 5 } }, gives: { debug: 'slow_down', interval: 5 } },
  { why: 'an outage keeps polling', answer: { status: 502, data: null }, gives: { debug: 'server_502' } },
  {
    why: 'too fast, said in words',
    answer: { status: 400, data: { error: { message: 'Polled too frequently' } } },
    gives: { status: 'pending' },
  },
  {
    why: 'a refusal on the portal',
    answer: { status: 400, data: { error: 'access_denied' } },
    gives: { status: 'error', error: 'access_denied' },
  },
  {
    why: 'a choice of practices',
    answer: { status: 409, data: { practices: [{ id: 7, name: 'Willow' }, { practice_id: '' }, 'x'] } },
    gives: { practices: [{ id: '7', name: 'Willow', role: '', products: [], baa_status: 'inactive' }] },
  },
])('readPoll: $why', ({ answer, gives }) => {
  // Compares only the named fields, so a row may leave out the status. Arrays must still match in
  // length: the practice with a blank id and the bare 'x' have to be dropped.
  expect(readPoll(answer)).toMatchObject(gives)
})

test('a session is found wherever a broker puts it', () => {
  const body = {
    session: { kivo_access_token: 'token', expires_in: 60 },
    setup_result: { practice: { id: 'willow' } },
  }
  // 60 seconds from a clock at 1000 ms gives 1000 + 60 × 1000 = 61,000.
  expect(sessionFrom(body, 1000)).toEqual({ token: 'token', tokenExpiry: 61_000, practiceId: 'willow' })
})
