/*
 * Plays a scripted service against the real code for sending, retrying, scheduling and cancelling
 * texts, over a test database. `computer` wires those parts to one store, so a text that one
 * leaves failed or pending can be picked up by another. Tests queue the service's answers, move a
 * hand-set clock and sign out by raising a number. `start` builds the parts anew over the same
 * database, which shows what must survive a restart. Results are read back as stored rows, as the
 * message ids of the requests, and as lists that the callbacks fill.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { recordOf } from '#shared/values/read.ts'

import { createRetryTexts } from './retryTextsCore.ts'
import { createScheduledTexts } from './scheduledTextsCore.ts'
import { createSendTexts } from './sendTextsCore.ts'
import { createTextDelivery } from './textDelivery.ts'
import { createTextFiles } from './textFilesCore.ts'
import { createTextFilesStore } from './textFilesStore.ts'
import { createThreadsStore } from './threadsStore.ts'

const MAYA = '+15035550142'
/**
 * 21 hours after the clock's start, so it stays in the future unless a test passes more time than
 * that.
 */
const TOMORROW = '2026-12-02T09:00:00.000Z'
const HOUR = 3_600_000
const DAY = 24 * HOUR
/**
 * A lost answer leaves open whether the service has the text, so delivery asks a second time.
 * `offline` is certain not to have arrived and isn't asked again, so it uses up one queued answer
 * per attempt where `lost` takes two.
 */
const lost = new AnswerLostError('cut')
const offline = new NotSentError('offline')

/**
 * A promise that never settles plays a request that was still in flight when the run ended.
 */
type Played = ApiResponse | Error | Promise<ApiResponse>

/** A computer whose next texts get these answers; after them, every text is accepted. */
function computer(...answers: Played[]) {
  // Created once, outside `start`, so that rows outlive a restart while in-memory state doesn't.
  const { getDb } = createTestDatabase()
  const store = createThreadsStore(getDb)
  const cancelled: (ApiResponse | Error)[] = []
  // The id matches the DELETE route below. Delivery keeps it just for scheduled texts, which can
  // then be cancelled under it.
  const accept = gives({ telnyx_message_id: 't1' })
  const uploads: Played[] = []
  // Each queue is read when the request comes in, so a test can push answers between two steps. An
  // empty queue means success.
  const { request, seen } = createTestRequest({
    'POST /lines/l1/media/upload': () => uploads.shift() ?? gives({ media_url: 'https://media/new' }),
    'POST /lines/l1/sms/send': () => answers.shift() ?? accept,
    'DELETE /lines/l1/sms/scheduled/t1': () => cancelled.shift() ?? gives({}),
  })
  // Fields are stored as readable bytes. The result must be a Buffer, because `openText` calls
  // `toString()` on it to get the text back.
  const plain = async (_practice: string, text: string | Uint8Array) => Buffer.from(text)
  const plainFor = (practice: string, _purpose: string, text: string | Uint8Array) => plain(practice, text)
  // Files and texts draw from this one counter, also after a restart. Ids therefore never repeat,
  // but a test that keeps files first can't count on its text being `m1`.
  let ids = 0
  let now = Date.parse('2026-12-01T12:00:00Z')
  const requireSession = async () => ({ practiceId: 'willow' })
  const fields = { encryptField: plain, decryptField: plain, encryptFieldFor: plainFor, decryptFieldFor: plainFor }
  let epoch = 0
  const changed: string[] = []
  const unreached = vi.fn<() => void>()
  const leftOut: string[] = []
  const late: string[] = []
  const leftUnsent: string[] = []
  /** The ids of texts that the service took, although its answer got lost. */
  const onFeed: string[] = []
  // The number is taken when an operation begins. A sign-out raises it, after which the check that
  // the operation holds gives false for good.
  const epochGuard = () => {
    const taken = epoch
    return () => taken === epoch
  }
  /** Restarts the application, which loses its in-memory state. */
  const start = () => {
    const files = createTextFilesStore(getDb)
    const newFileId = () => `f${(ids += 1)}`
    const textFiles = createTextFiles({ store: files, fields, request, requireSession, epochGuard, newId: newFileId })
    // Sending, scheduling and retrying share one `delivery`, and so one set of texts that are on
    // their way. A restart begins with an empty set, as a new process would.
    const deps = {
      store,
      files,
      fields,
      delivery: createTextDelivery({ store, fields, files: textFiles, request }),
      requireSession,
      epochGuard,
      // Read through a function, so that `pass` also moves the clock for parts that were built
      // earlier.
      now: () => now,
      info: () => {},
      warn: () => {},
    }
    return {
      keepFile: textFiles.keepFile,
      ...createScheduledTexts({ ...deps, request, textSent: () => {} }),
      ...createSendTexts({ ...deps, textSent: () => {}, unreached, newId: () => `m${(ids += 1)}` }),
      ...createRetryTexts({
        ...deps,
        changed: (lineId) => changed.push(lineId),
        filesLeftOut: (_to, files) => leftOut.push(...files),
        sentLate: async (_practice, { id }) => void late.push(id),
        leftUnsent: async (_practice, texts) => void leftUnsent.push(...texts.map(({ id }) => id)),
        // Plays the feed confirming texts: those listed in `onFeed` become sent without a new
        // request.
        readFeed: async () => {
          for (const id of onFeed) store.settle(id, 'sent')
          return true
        },
      }),
    }
  }
  // One entry per request with a body, not per text, so a repeated id reveals a repeated request.
  const sentIds = () => seen.filter(({ body }) => body).map(({ body }) => recordOf(body).msg_id)
  return {
    ...start(),
    start,
    signOut: () => (epoch += 1),
    changed,
    unreached,
    leftOut,
    late,
    leftUnsent,
    onFeed,
    rows: () => store.list(`l1::${MAYA}`, 99, 0).map(({ id, status }) => `${id} ${status}`),
    seen,
    sentIds,
    answers,
    uploads,
    cancelled,
    pass: (ms: number) => (now += ms),
  }
}

// Each case is played for an immediate text (`now`) and a scheduled one (`later`). An immediate
// text without a decision is `failed` and may be retried. A scheduled one becomes `rejected` when
// it surely wasn't taken, but `pending` when that is unknown, since sending it again could be
// wrong. `texting_paused` is among the refusals that delivery names in its call, so it counts as a
// decision, unlike a bare 429.
test.each([
  { why: 'accepted', answers: [], now: 'sent', later: 'scheduled' },
  { why: 'a lost answer is asked for again', answers: [lost], now: 'sent', later: 'scheduled' },
  { why: 'offline', answers: [offline], now: 'failed', later: 'rejected' },
  { why: 'refused', answers: [refuses(403)], now: 'rejected', later: 'rejected' },
  { why: 'texting is paused', answers: [refuses(429, 'texting_paused')], now: 'rejected', later: 'rejected' },
  { why: 'the session has ended', answers: [refuses(401)], now: 'failed', later: 'rejected' },
  { why: 'too many texts', answers: [refuses(429)], now: 'failed', later: 'rejected' },
  { why: 'nobody can tell', answers: [lost, lost], now: 'failed', later: 'pending', code: 'UNKNOWN' },
  {
    why: 'lost, then refused by a proxy',
    answers: [lost, { status: 403, data: null }],
    now: 'failed',
    later: 'pending',
    code: 'UNKNOWN',
  },
  { why: 'lost, then offline', answers: [lost, offline], now: 'failed', later: 'pending', code: 'UNKNOWN' },
  {
    why: 'a broken service may have sent it',
    answers: [refuses(500), lost],
    now: 'failed',
    later: 'pending',
    code: 'UNKNOWN',
  },
])('$why: $now, and $later when it was for later', async ({ answers, now, later, code }) => {
  for (const [sendAt, status] of [
    [undefined, now],
    [TOMORROW, later],
  ]) {
    // The spread copies the answers. `shift` empties the copy, and the table's own list stays
    // whole for the second round.
    const { send, rows, sentIds } = computer(...answers)
    const text = await send('l1', MAYA, 'Hello', [], sendAt)
    expect(text).toMatchObject({ id: 'sms_out_m1', status, ...(code ? { error_code: code } : {}) })
    expect(text.error_message === null).toBe(['sent', 'scheduled'].includes(status ?? ''))
    expect(rows()).toEqual([`sms_out_m1 ${status}`])
    // A set, because a lost answer makes two requests. They must carry the same id, or the service
    // would take them for two texts.
    expect(new Set(sentIds())).toEqual(new Set(['m1']))
  }
})

test('pressing "Send" again while a text hangs sends the same text; afterwards equal words are a new one', async () => {
  const { send, rows, sentIds } = computer(lost, lost)
  await send('l1', MAYA, 'On my way')
  // The look-up takes turns within a conversation, so both presses find `m1` unsettled and neither
  // stores a new row. Both submit it under the one id.
  await Promise.all([send('l1', MAYA, 'On my way'), send('l1', MAYA, 'On my way')])
  expect(rows()).toEqual(['sms_out_m1 sent'])
  // `m1` is settled as sent by now, so the look-up no longer finds it and the same words get a new
  // id.
  await send('l1', MAYA, 'On my way')
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 sent'])
  // Two requests for the first press, whose answers were both lost, one for each of the two
  // simultaneous presses, and one for the new text.
  expect(sentIds()).toEqual(['m1', 'm1', 'm1', 'm1', 'm2'])
})

test('the same words with another picture are another text', async () => {
  // Two offline answers leave the texts with `a` and `b` unsettled. The third send compares the
  // URLs too, passes over `m2` and takes up `m1`.
  const { send, sentIds } = computer(offline, offline)
  for (const picture of ['a', 'b', 'a']) await send('l1', MAYA, 'The way in', [`https://media/${picture}`])
  expect(sentIds()).toEqual(['m1', 'm2', 'm1'])
})

test('a text waits for its pictures, also across a restart, and names those that the service refuses', async () => {
  const { send, keepFile, start, rows, seen, uploads, leftOut } = computer()
  const picture = (filename: string) => ({ data_b64: 'aGk=', mime: 'image/png', filename })
  const sentMedia = () => recordOf(seen.at(-1)?.body).media_urls
  // The second upload never answers, so the delivery hangs before anything reaches the send route.
  uploads.push(gives({ media_url: 'https://media/1' }), new Promise<ApiResponse>(() => {}))
  // Not awaited, because this promise never settles.
  void send('l1', MAYA, 'The way in', [], null, [await keepFile(picture('map')), await keepFile(picture('door'))])
  await expect.poll(() => uploads).toEqual([])
  // The row exists although no text was submitted: storing comes before uploading, which is what
  // lets the next run find it.
  expect(rows()).toEqual([expect.stringMatching(/pending$/)])

  // The 503 leaves the text failed after the first `catchUp`. The other two answers serve the
  // second, which needs a URL for both pictures.
  uploads.push(refuses(503), gives({ media_url: 'https://media/1' }), gives({ media_url: 'https://media/2' }))
  const next = start()
  await next.catchUp()
  expect(rows()).toEqual([expect.stringMatching(/failed$/)])
  await next.catchUp()
  expect(rows()).toEqual([expect.stringMatching(/sent$/)])
  expect(sentMedia()).toEqual(['https://media/1', 'https://media/2'])

  uploads.push(refuses(415))
  const lacking = await next.send('l1', MAYA, 'Hello', [], null, [await next.keepFile(picture('film'))])
  expect(lacking).toMatchObject({ status: 'sent', unattached: ['film'] })
  // With no URL left, the request omits `media_urls` altogether instead of sending an empty list.
  expect(sentMedia()).toBe(undefined)
  uploads.push(offline, gives({ media_url: 'https://media/1' }), refuses(415))
  const pictures = [await next.keepFile(picture('map')), await next.keepFile(picture('film'))]
  expect(await next.send('l1', MAYA, 'Later', [], null, pictures)).toMatchObject({ status: 'failed' })
  // Nobody waits for the result of a retry, so the refused file is named through `filesLeftOut`
  // instead of `unattached`.
  expect([await next.retryFailed(), leftOut]).toEqual([1, ['film']])
  uploads.push(refuses(415))
  // Without words and without a file there is nothing to submit. Delivery makes up the refusal
  // itself and doesn't call the send route.
  const empty = await next.send('l1', MAYA, '', [], null, [await next.keepFile(picture('film'))])
  expect(empty).toMatchObject({ status: 'rejected', error_message: 'None of the files could be attached' })
})

test('failed texts go out again as they were, with their pictures, until the service asks for a pause', async () => {
  const { send, retryFailed, rows, seen, answers, pass } = computer(offline, offline, offline)
  await send('l1', MAYA, 'one', ['https://media/1'])
  pass(DAY)
  await send('l1', MAYA, 'two')
  pass(1)
  await send('l1', MAYA, 'three')

  // `one` is accepted, and the 429 for `two` ends the round, so `three` isn't tried and the count
  // is 1.
  answers.push(gives({}), refuses(429))
  expect(await retryFailed()).toBe(1)
  expect(seen.at(-2)?.body).toEqual({ to: MAYA, body: 'one', msg_id: 'm1', media_urls: ['https://media/1'] })
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 failed', 'sms_out_m3 failed'])
  expect(await retryFailed({ messageId: 'sms_out_m3' })).toBe(1)
  // Kivo doesn't automatically resend texts that are more than a day old.
  pass(DAY)
  // `two` is now a day and a millisecond old, just over the limit for unasked retries. The next
  // call, which was asked for, still takes it.
  expect(await retryFailed({ unasked: true })).toBe(0)
  answers.push(refuses(403))
  expect(await retryFailed()).toBe(0)
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 rejected', 'sms_out_m3 sent'])
})

test('texts in flight when a run ended are settled by the next: sent once, and never at the wrong time', async () => {
  const hangs = new Promise<ApiResponse>(() => {})
  const { send, start, rows, sentIds, answers, changed, pass } = computer(hangs, hangs, hangs, lost, lost)
  void send('l1', MAYA, 'On my way')
  void send('l1', MAYA, 'See you', [], TOMORROW)
  // Due one hour after the clock's start. The two hours that pass below put it in the past, so the
  // next run rejects it without a request.
  void send('l1', MAYA, 'Today', [], '2026-12-01T13:00:00.000Z')
  // All three must have been submitted before the restart; otherwise the first run could still add
  // requests among those of the second.
  await expect.poll(() => sentIds()).toHaveLength(3)
  pass(2 * HOUR)

  // The service can't tell about the scheduled one yet.
  await start().catchUp()
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 pending', 'sms_out_m3 rejected'])
  // For a new scheduled text, offline would mean `rejected`. This is a repeat, and an earlier
  // request may have scheduled it, so delivery turns the answer into unknown and the row stays
  // pending.
  answers.push(offline)
  await start().catchUp()
  expect(rows()[1]).toBe('sms_out_m2 pending')
  await start().catchUp()
  expect(rows()[1]).toBe('sms_out_m2 scheduled')
  // Three requests from the first run, then `m2` twice with both answers lost and `m1` once, then
  // `m2` offline, then `m2` accepted. `m3` never goes out again.
  expect(sentIds()).toEqual(['m1', 'm2', 'm3', 'm2', 'm2', 'm1', 'm2', 'm2'])
  expect(changed).toContain('l1')
})

test('all that waited for a connection goes out with it, and nothing after a sign-out', async () => {
  const { send, catchUp, rows, seen, signOut } = computer(...Array.from({ length: 6 }, () => offline))
  for (const body of ['1', '2', '3', '4', '5', '6']) await send('l1', MAYA, body)
  await catchUp()
  expect(rows().filter((row) => row.endsWith('sent'))).toHaveLength(6)

  const asked = seen.length
  // Not awaited, so the sign-out falls after `send` took its guard but before the text is stored.
  // It throws there, with no request made.
  const late = send('l1', MAYA, '7')
  signOut()
  await expect(late).rejects.toThrow('No active session')
  expect(seen).toHaveLength(asked)
})

test('a text that failed before the weekend no longer goes out, and is told once', async () => {
  const { send, start, rows, leftUnsent, onFeed, pass } = computer(offline, offline)
  const { id } = await send('l1', MAYA, 'Yes, please come on Saturday')
  const { id: taken } = await send('l1', MAYA, 'At 4')
  onFeed.push(taken)
  pass(3 * DAY)
  // Two restarts, so that telling the user just once can't rest on memory: it has to be recorded
  // in the database.
  await start().catchUp()
  await start().catchUp()
  expect(rows()).toEqual([`${id} failed`, `${taken} sent`])
  expect(leftUnsent).toEqual([id])
})

test('a text that waits for the connection can be cancelled, and one that goes out hours late is told', async () => {
  const { send, cancelScheduled, catchUp, rows, late, onFeed, pass } = computer(offline, offline, offline, offline)
  const { id } = await send('l1', MAYA, 'Running ten minutes late')
  const { id: taken } = await send('l1', MAYA, 'On my way')
  onFeed.push(taken)
  await send('l1', MAYA, 'See you on Friday')
  pass(5 * HOUR)
  await send('l1', MAYA, 'I’m back')
  expect(await cancelScheduled(id)).toEqual({ ok: true })
  await catchUp()
  expect(rows()).toEqual([`${id} cancelled`, `${taken} sent`, 'sms_out_m3 sent', 'sms_out_m4 sent'])
  // `m2` was confirmed by the feed and `m4` was written just before the connection came back, so
  // only `m3` counts as late, after five hours.
  expect(late).toEqual(['sms_out_m3'])
})

test('a text that goes out after a newer one is told once', async () => {
  const { send, catchUp, retryFailed, late, pass } = computer(offline)
  const { id } = await send('l1', MAYA, 'Yes, four works')
  pass(1000)
  await send('l1', MAYA, 'Please come tomorrow instead')
  // Both run at once and could each pick up the same text. One second isn't long, but a newer text
  // went out first, so the delay must be told, and only once.
  await Promise.all([catchUp(), retryFailed({ unasked: true })])
  expect(late).toEqual([id])
})

test('texts that a broken service may not have taken are sent until it has, without a new connection', async () => {
  // An attempt asks twice when it gets a 503. Two texts, two requests each, for the send and the
  // first `catchUp`, make eight.
  const { send, catchUp, rows, unreached } = computer(...Array.from({ length: 8 }, () => refuses(503)))
  await send('l1', MAYA, 'On my way')
  await send('l1', MAYA, 'See you', [], TOMORROW)
  expect(unreached).toHaveBeenCalledTimes(2)
  expect(await catchUp()).toBe(false)
  expect(await catchUp()).toBe(true)
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 scheduled'])
})

test('texts that the service refuses after an outage hold back none after them, and are told', async () => {
  const { send, catchUp, rows, answers, leftUnsent } = computer(...Array.from({ length: 6 }, () => offline))
  for (const body of ['1', '2', '3', '4', '5', '6']) await send('l1', MAYA, body)
  // A 403 is a decision about one text, so the round goes on to the next one, unlike after a 429.
  // The sixth finds the queue empty and is accepted.
  answers.push(...Array.from({ length: 5 }, () => refuses(403)))
  await catchUp()
  expect(rows().at(-1)).toBe('sms_out_m6 sent')
  expect(leftUnsent).toEqual(['m1', 'm2', 'm3', 'm4', 'm5'].map((id) => `sms_out_${id}`))
})

test('a text that was scheduled with an empty answer is not sent again', async () => {
  // The outcome alone decides the status. An answer without a provider id still means scheduled,
  // and isn't asked for again.
  const { send, sentIds } = computer(gives(null))
  expect(await send('l1', MAYA, 'See you', [], TOMORROW)).toMatchObject({ status: 'scheduled' })
  expect(sentIds()).toEqual(['m1'])
})

test('a text of which only the answers got lost neither goes out again by itself nor is said to be late', async () => {
  const { send, catchUp, retryFailed, rows, late, onFeed, sentIds, pass } = computer(lost, lost)
  onFeed.push((await send('l1', MAYA, 'Four is fine')).id)
  pass(1000)
  await send('l1', MAYA, 'See you then')
  // The feed is heard before anything is resent, so `m1` is settled as sent without a third
  // request and isn't reported as late.
  await Promise.all([catchUp(), retryFailed({ unasked: true })])
  expect(rows()).toEqual(['sms_out_m1 sent', 'sms_out_m2 sent'])
  expect([sentIds(), late]).toEqual([['m1', 'm1', 'm2'], []])
})

test('a scheduled text is cancelled once, or the reason is reported', async () => {
  const { send, cancelScheduled, cancelled, rows } = computer()
  const { id } = await send('l1', MAYA, 'See you', [], TOMORROW)
  // Offline leaves the text scheduled, so that cancelling can be tried again. The second try
  // succeeds although an answer gets lost.
  cancelled.push(offline, lost)
  expect(await cancelScheduled(id)).toMatchObject({ error: expect.stringMatching(/^Couldn’t reach Kivo/) as string })
  expect(await cancelScheduled(id)).toEqual({ ok: true })
  expect(rows()).toEqual([`${id} cancelled`])
  expect(await cancelScheduled(id)).toMatchObject({ error: 'This text isn’t scheduled anymore.' })
})

test('a text that can’t be cancelled any more counts as sent', async () => {
  const { send, cancelScheduled, cancelScheduledMany, cancelled, rows } = computer()
  const { id } = await send('l1', MAYA, 'See you', [], TOMORROW)
  // One refusal for the single cancellation, one for the bulk call further down.
  cancelled.push(refuses(409, 'already_sent'), refuses(409, 'already_sent'))
  expect(await cancelScheduled(id)).toMatchObject({ error: 'It has already gone out, so it can’t be cancelled.' })
  expect(rows()).toEqual([`${id} sent`])
  const counts = { cancelled: 0, alreadySent: 1, failed: 1 }
  // These are provider ids, not row ids. Four entries yield two counts: `t1` stands there twice
  // but counts once as already sent, and just one of the others counts as failed.
  expect(await cancelScheduledMany('l1', ['t1', '', 't1', 'gone'])).toEqual(counts)
})
