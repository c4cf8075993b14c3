/*
 * Runs the payments operations against scripted answers of the service, keyed by method and path.
 * An answer is a fixed result, an error for a request that was lost or never sent, or a function
 * that decides at each call. The cases centre on what must hold when things go wrong: a repeated
 * write happens once, links stay out of results, and an answer for an earlier session is dropped.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import type { CallOptions } from '#main/core/api/makeClient.ts'
import { gives, refuses } from '#main/core/api/testRequest.ts'

import { createTestPayments } from './testPayments.ts'

/**
 * The code after /r/ has twelve characters, within the 8 to 128 that paymentLinks accepts; a
 * shorter one wouldn't be remembered.
 */
const PAY_URL = 'https://pay.kivo.example/r/abcdefgh1234'
const REQUEST = { id: 'r1', status: 'sent', amount_cents: 5000, created_at: '2026-03-01T10:00:00Z', pay_url: PAY_URL }
const ITEMS = [{ label: 'Visit', amountCents: 5000, quantity: 1 }]

/** Answers each idempotency key once; a repeated one is told what it did the first time. */
function keyedRoute(answers: ('lost' | 502 | 'done')[], result: object) {
  // Keys and bodies grow together, one entry for each attempt, so the same index means the same
  // attempt.
  const keys: (string | undefined)[] = []
  const bodies: unknown[] = []
  const route = ({ headers, body }: CallOptions) => {
    const key = headers?.['X-Idempotency-Key']
    // Has to be looked up before the key is added, or every attempt would look like a repeat.
    const isRepeat = keys.includes(key)
    keys.push(key)
    bodies.push(body)
    // Once the scripted answers are used up, every further attempt succeeds.
    const how = answers.shift() ?? 'done'
    // The key is already noted here, so the next attempt with it is told that the work was done.
    // That is the case where the service acted and only its answer got lost.
    if (how === 'lost') return new AnswerLostError('reset')
    if (how === 502) return refuses(502)
    return isRepeat
      ? {
          status: 409,
          data: { error: { code: 'ALREADY_DONE', details: { result_ids: { payment_request_id: 'r1' } } } },
        }
      : gives(result)
  }
  return { keys, bodies, route }
}

test.each([
  { answer: refuses(429, 'ASKED_RECENTLY'), code: 'ASKED_RECENTLY' },
  { answer: refuses(429), code: 'RATE_LIMITED' },
  { answer: refuses(404), code: 'NOT_ALLOWED' },
  { answer: new NotSentError('offline'), code: 'OFFLINE' },
  { answer: new AnswerLostError('reset'), code: 'UNKNOWN' },
])('asking for consent fails with $code', async ({ answer, code }) => {
  // A request that was never sent is plainly offline. One whose answer was lost may have worked,
  // so a write reports UNKNOWN instead.
  const { core } = createTestPayments({ 'POST /contacts/texting-consent/ask': answer })
  expect(await core.askTextingConsent('line', '+15125550143')).toEqual({ error: { code } })
})

test.each([
  { why: 'a sign-in that has ended doesn’t', status: 401, code: 'FAILED' },
  { why: 'the service does', status: 403, code: 'NOT_ALLOWED' },
])('who says that somebody may not see payments: $why', async ({ status, code }) => {
  // A 401 is about the session and says nothing about the person's rights, so only the 403 may end
  // in NOT_ALLOWED.
  const { core } = createTestPayments({ 'GET /capabilities': refuses(status) })
  expect(await core.capability()).toEqual({ error: { code } })
})

test('an unknown state allows nothing, and a script without its version is refused', async () => {
  // The service allows sending here, but under a state that isn't known, so the permission is
  // dropped with it.
  const { core } = createTestPayments({
    'GET /capabilities': gives({ payments: { state: 'new', actions: { send: true } } }),
    'GET /contacts/texting-consent/script': gives({ text: 'May we text you?', covers_payments: true }),
  })
  expect(await core.capability()).toMatchObject({ payments: { state: 'unavailable', actions: { send: false } } })
  expect(await core.consentScript()).toEqual({ error: { code: 'FAILED' } })
})

test('a reminder whose answer is lost twice is sent once, and a later one counts as a new request', async () => {
  // The first attempt is lost, the second gets a 502, and the third finds its key used and counts
  // as replayed. All three send the key 'first', whatever draft key they bring. That settles the
  // reminder, so the fourth goes out under its own key.
  const { keys, route } = keyedRoute(['lost', 502], { request: REQUEST })
  const { core } = createTestPayments({
    'POST /payments/requests/r1/remind': route,
    'GET /payments/requests/r1': gives({ request: REQUEST }),
  })
  expect(await core.remind('r1', 'first')).toEqual({ error: { code: 'UNKNOWN' } })
  // A 502 reads as slow and not as UNKNOWN, yet the outcome is still open, as the reused key
  // shows.
  expect(await core.remind('r1', 'second')).toEqual({ error: { code: 'STRIPE_SLOW' } })
  expect(await core.remind('r1', 'third')).toMatchObject({ ok: true, replayed: true, request: { id: 'r1' } })
  expect(await core.remind('r1', 'fourth')).toMatchObject({ ok: true, replayed: false })
  expect(keys).toEqual(['first', 'first', 'first', 'fourth'])
})

test('a request whose answer is lost is created once, with the very same sealed note', async () => {
  const { keys, bodies, route } = keyedRoute(['lost'], { id: 'r1', pay_url: PAY_URL })
  // Counts how often a note is sealed. Sealing again for the second attempt would give note2, and
  // the bodies would differ under one idempotency key.
  let sealed = 0
  const { core } = createTestPayments(
    { 'POST /payments/requests': route, 'GET /payments/requests/r1': gives({ request: REQUEST }) },
    { seal: async () => ({ ciphertext_b64: `note${(sealed += 1)}`, key_version: 2 }) },
  )
  const input = { items: ITEMS, channel: 'link', teamNote: 'Paid half in cash' } as const
  await core.create({ ...input, items: [...ITEMS], draftKey: 'first' })
  // The 409 names only the id of the request. The rest is fetched, and with no link in that answer
  // there is none to copy.
  expect(await core.create({ ...input, items: [...ITEMS], draftKey: 'second' })).toEqual({
    ok: true,
    request: { id: 'r1', number: null, status: 'sent', amount_cents: 5000, expires_at: null, warnings: [] },
    link_ready: false,
    replayed: true,
  })
  expect(keys).toEqual(['first', 'first'])
  expect(bodies[1]).toEqual(bodies[0])
  // Made of the key version 2 and the first sealed text.
  expect(bodies[0]).toMatchObject({ memo_sealed: 'pk2.note1' })
})

test('a payment link is copied, and never shown', async () => {
  const copy = vi.fn<(text: string) => Promise<void>>(async () => {})
  // Links sit at several depths of these answers, in the request and in its dispute, and the list
  // also has an entry that isn't a record.
  const { core } = createTestPayments(
    {
      'POST /payments/requests': gives({ id: 'r1', pay_url: PAY_URL }),
      'GET /payments/requests/r1': gives({ request: { ...REQUEST, dispute: { dashboard_url: 'https://x.example' } } }),
      'GET /payments/requests': gives({ tab: 'waiting', rows: [REQUEST, 'odd'], next_cursor: null }),
    },
    { copy },
  )
  const created = await core.create({ items: ITEMS, channel: 'link', draftKey: 'k' })
  expect(created).toMatchObject({ link_ready: true })
  expect(await core.copyLink('r1')).toEqual({ ok: true, copied: true })
  // The clipboard gets the real link, while the results only say that one is ready.
  expect(copy).toHaveBeenCalledWith(PAY_URL)
  // Everything returned is joined into one text, so a link would be found at any depth. The check
  // for the id shows that the text isn't just errors.
  const shown = JSON.stringify([created, await core.get('r1'), await core.list()])
  expect(shown).toContain('"id":"r1"')
  expect(shown).not.toMatch(/https:/)
})

test('a payout account is created once, and its answer is then the account’s state', async () => {
  // The repeated attempt is answered with a 409 that says nothing about the account, so its state
  // comes from the second route, where 'creating' is shown as 'onboarding'.
  const { keys, route } = keyedRoute(['lost'], { status: 'creating' })
  const { core } = createTestPayments({
    'POST /payments/account': route,
    'GET /payments/account': gives({ status: 'creating' }),
  })
  expect(await core.accountCreate('first')).toEqual({ error: { code: 'UNKNOWN' } })
  expect(await core.accountCreate('second')).toEqual({ ok: true, status: 'onboarding' })
  expect(keys).toEqual(['first', 'first'])
})

test('onboarding opens only at the processor', async () => {
  // Each call takes the next address: one at the processor, one whose host merely begins with the
  // processor's name, and one without TLS. Only the first may open.
  const urls = ['https://connect.pay.example/setup/1', 'https://pay.example.evil.test/', 'http://pay.example/']
  const { core, opened } = createTestPayments({
    'POST /payments/account/onboarding-link': () => gives({ url: urls.shift() }),
  })
  expect(await core.accountOnboard('k')).toEqual({ ok: true, opened: true })
  expect(await core.accountOnboard('k')).toEqual({ error: { code: 'FAILED' } })
  expect(await core.accountOnboard('k')).toEqual({ error: { code: 'FAILED' } })
  expect(opened).toEqual(['https://connect.pay.example/setup/1'])
})

test('an answer that comes after a practice switch stores, shows and remembers nothing', async () => {
  const store = vi.fn<(rows: readonly unknown[], isCurrent: () => boolean) => Promise<void>>(async () => {})
  // The session changes while the request is under way, so the guard taken before it no longer
  // holds when the answer arrives. The function runs only during a call, by which time
  // changeSession below has its value.
  const leaving = (data: unknown) => () => {
    changeSession()
    return gives(data)
  }
  const { core, changeSession } = createTestPayments(
    {
      'GET /payments/requests': leaving({ rows: [REQUEST], next_cursor: null }),
      'POST /payments/requests': leaving({ id: 'r1', pay_url: PAY_URL }),
    },
    {
      cache: {
        store,
        forget: async () => {},
        forgetAll: async () => {},
        role: async () => {},
        // The cache would have a hit to offer, but the list still has to fail, since the session
        // it was asked for is over.
        read: async () => ({ rows: [], expired_recent: [], cached_at: 1 }),
      },
    },
  )
  expect(await core.list()).toEqual({ error: { code: 'NOT_ALLOWED' } })
  // Not UNKNOWN, although it is a write: the answer is replaced by a refusal, whose outcome counts
  // as known.
  expect(await core.create({ items: ITEMS, channel: 'link', draftKey: 'k' })).toEqual({
    error: { code: 'NOT_ALLOWED' },
  })
  // The dropped answer had a link in it, so this shows that it wasn't remembered.
  expect(await core.copyLink('r1')).toEqual({ ok: true, copied: false })
  expect(store).not.toHaveBeenCalled()
})

test('a search asks for each matching client, in groups, and says when there are more', async () => {
  // Five more than the 20 clients that one search asks for, hence capped.
  const found = Array.from({ length: 25 }, (_, at) => `p${at}`)
  // Every answer also has the shared request r1 from 2026, while the others date from the first
  // seconds of 1970. So r1 comes first and only once, although client p1 has an older row with the
  // same id, and then r19 and r18 follow, newest first.
  const routes = Object.fromEntries(
    found.map((id, at) => [
      `GET /payments/requests?tab=all&person_id=${id}&limit=100`,
      gives({ rows: [{ ...REQUEST, id: `r${at}`, created_at: new Date(at * 1000).toISOString() }, REQUEST] }),
    ]),
  )
  const { core, paths } = createTestPayments(routes, { matchPeople: async () => found })
  const answer = await core.search('a', { tab: 'all' })
  expect(answer).toMatchObject({ matched_people: 20, capped: true })
  expect('rows' in answer && answer.rows.map(({ id }) => id).slice(0, 3)).toEqual(['r1', 'r19', 'r18'])
  expect(paths()).toHaveLength(20)
})
