/*
 * Checks how createSignedInRequest turns what its client returns or throws into an outcome, and
 * what refusalOf and dataOf then make of that answer. A fake client and token stand in for the
 * network and the session, so each case fixes exactly what comes back. The first table covers
 * single requests, the second the one repeat after a lost answer, and the last test a token that
 * can't be read.
 */
import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from './api/httpRequest.ts'
import { legalHold } from './api/legalHold.ts'
import type { ApiResponse } from './api/makeClient.ts'
import { createSignedInRequest, dataOf, refusalOf, type ServiceCall } from './signedInRequest.ts'

/**
 * The service's usual error body, with the code nested under `error`. Cases that write their data
 * out by hand cover the other places a code may stand in.
 */
const refused = (status: number, code = 'X') => ({ status, data: { error: { code, message: 'No' } } })
/**
 * A `usable` check: null fails it, so a 200 without a body becomes "unknown" although the status
 * is a success.
 */
const withId = (data: unknown) => typeof data === 'object' && data !== null && 'id' in data

test.each<{ why: string; given: ApiResponse | Error; call?: ServiceCall; outcome: string; code: string }>([
  {
    why: 'a success',
    given: { status: 204, data: null },
    call: { method: 'POST' },
    outcome: 'done',
    code: 'UNKNOWN',
  },
  { why: 'a read that says nothing', given: { status: 200, data: null }, outcome: 'unknown', code: 'UNKNOWN' },
  {
    why: 'a success whose body can’t be read may have happened in another way',
    given: { status: 200, data: null },
    call: { usable: withId },
    outcome: 'unknown',
    code: 'UNKNOWN',
  },
  { why: 'a decision', given: refused(409, 'TAKEN'), outcome: 'refused', code: 'TAKEN' },
  { why: 'a decision as a word', given: { status: 409, data: { error: 'taken' } }, outcome: 'refused', code: 'taken' },
  {
    why: 'a decision as a text’s error',
    given: { status: 422, data: { error_code: 'OPTED_OUT' } },
    outcome: 'refused',
    code: 'OPTED_OUT',
  },
  {
    why: 'a decision of its own',
    given: refused(503, 'NO_FUNDS'),
    call: { refusals: ['NO_FUNDS'] },
    outcome: 'refused',
    code: 'NO_FUNDS',
  },
  { why: 'an outage', given: refused(503, 'BUSY'), outcome: 'unknown', code: 'UNKNOWN' },
  { why: 'a time-out on the way', given: refused(408), outcome: 'unknown', code: 'UNKNOWN' },
  { why: 'too many requests', given: refused(429, 'RATE_LIMITED'), outcome: 'notSent', code: 'RATE_LIMITED' },
  { why: 'updated terms', given: legalHold.heldResponse(), outcome: 'notSent', code: 'LEGAL_ACCEPTANCE_REQUIRED' },
  { why: 'no connection', given: new NotSentError('ENOTFOUND'), outcome: 'notSent', code: 'NOT_SENT' },
  { why: 'a lost answer', given: new AnswerLostError('ECONNRESET'), outcome: 'unknown', code: 'UNKNOWN' },
])('$why: $outcome', async ({ given, call, outcome, code }) => {
  // A response is returned and an Error thrown, as send tells the two apart: only a thrown
  // NotSentError or AnswerLostError becomes an answer.
  const client = async () => {
    if (given instanceof Error) throw given
    return given
  }
  const answer = await createSignedInRequest({ client, token: async () => 't' })('/x', call)
  expect(answer.outcome).toBe(outcome)
  // refusalOf gives UNKNOWN for "done" too, which is why the success row also expects that code.
  expect(refusalOf(answer)).toMatchObject({ ok: false, code })
  // Holds for the success as well, because its body is null.
  expect(dataOf(answer)).toBeNull()
})

test.each([
  {
    why: 'answered at the second try',
    second: { status: 200, data: { id: 1 } },
    call: { repeatable: true },
    is: 'done',
  },
  {
    why: 'still unknown when it then can’t be sent',
    second: new NotSentError('x'),
    call: { repeatable: true },
    is: 'unknown',
  },
  { why: 'never sent twice if that could do it twice', second: { status: 200, data: null }, call: {}, is: 'unknown' },
])('a request whose answer is lost: $why', async ({ second, call, is }) => {
  const answers = [new AnswerLostError('ECONNRESET'), second]
  const client = async () => {
    const given = answers.shift()
    // A third call finds the list empty and throws a plain Error, which send passes on, so the
    // test fails instead of reading it as an outcome.
    if (!given || given instanceof Error) throw given ?? new Error('sent too often')
    return given
  }
  expect((await createSignedInRequest({ client, token: async () => 't' })('/x', call)).outcome).toBe(is)
})

test('nobody signed in: nothing is sent', async () => {
  // A plain Error isn't turned into an outcome, so any call to the client would make the test
  // reject.
  const client = () => Promise.reject(new Error('sent'))
  const unreadable = createSignedInRequest({ client, token: () => Promise.reject(new Error('keychain')) })
  expect(await unreadable('/x')).toMatchObject({ status: 401, outcome: 'refused' })
})
