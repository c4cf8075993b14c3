/*
 * Runs the fax core and its notice against scripted answers, with fakes for sealing, identity,
 * clock and session. Sealing is plain JSON, so a test can write sealed rows by hand and lock one
 * through its key version. The routes and held keys stay live after setup: a test changes them
 * midway to play a service that recovers or a key that arrives. The recorded paths show what was
 * asked, which matters most for sends, where a second POST means a second fax.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'

import { createFaxCore } from './faxCore.ts'
import { faxNotice } from './faxNotice.ts'

const NOW = Date.parse('2026-03-04T10:00:00Z')
const LIST = 'GET /faxes?limit=100'
const TO = '+15035550111'
const INPUT = { faxNumberId: 'n1', to: TO, pdfB64: 'JVBERi0x', cover: null }
const LOST = new AnswerLostError('lost')

const sealed = (value: unknown, key_version = 1) => ({ ciphertext_b64: JSON.stringify(value), key_version })
/**
 * The defaults make a row that findSent would adopt for INPUT: same number id and recipient,
 * created by 'dana' at NOW. A test overrides the field that it is about.
 */
const sentRow = (id: string, more = {}) => ({
  id,
  direction: 'outbound',
  status: 'queued',
  fax_number_id: 'n1',
  created_by: 'dana',
  created_at: new Date(NOW).toISOString(),
  contact_sealed_b64: JSON.stringify({ number: TO }),
  key_version: 1,
  ...more,
})

function setUp(routes: Parameters<typeof createTestRequest>[0], isCurrent = () => true) {
  const { request, paths } = createTestRequest(routes)
  const heldKeys = [1]
  const repeated: string[] = []
  const core = createFaxCore({
    request,
    // Throws for a version that isn't held, since withKey tells a missing key by the exception.
    open: (ciphertext, version) => {
      if (!heldKeys.includes(version)) throw new Error('no key')
      return JSON.parse(ciphertext)
    },
    seal: sealed,
    matchHash: (input) => input,
    me: async () => 'dana',
    createPerson: async () => ({ ok: true, personId: 'p1', name: 'Ana' }),
    sendOnce: createUnsettled({ now: () => NOW, newId: () => 'id' }).send,
    repeated: (faxId) => void repeated.push(faxId),
    // Local and service time are equal here, so findSent looks back just one second from the
    // recorded time of the send.
    earliestAt: (time) => time,
    guard: () => isCurrent,
    log: () => {},
  })
  return {
    core,
    routes,
    heldKeys,
    repeated,
    paths,
    posts: () => paths().filter((path) => path.startsWith('POST')).length,
  }
}

test('a failed second page keeps the first, and a locked fax opens once its key has come', async () => {
  const { core, heldKeys } = setUp({
    [LIST]: gives({ items: [sentRow('f1', { key_version: 2 }), { id: 'gone', deleted: true }, {}], next_cursor: 'c' }),
    [`${LIST}&cursor=c`]: refuses(503),
  })
  // Three rows come in and one goes out: the deleted row and the empty one are left out. The
  // cursor stays 'c', so the page that failed can still be asked for.
  expect(await core.list()).toMatchObject({ status: 'ok', nextCursor: 'c', items: [{ locked: true, number: null }] })
  // A locked record remembered from the first list would fail the check below.
  heldKeys.push(2)
  expect((await core.list()).items).toMatchObject([{ locked: false, number: TO, mine: true }])
})

// The first two files open with the held key and are refused for the fax_id or type inside them.
// The third needs version 2, which isn't held, and so gets a code of its own.
test.each([
  { why: 'another fax', file: sealed({ type: 'fax', fax_id: 'f2', pdf_b64: 'x' }), code: 'FAX_FILE_UNREADABLE' },
  {
    why: 'another kind',
    file: sealed({ type: 'fax_confirmation', fax_id: 'f1', pdf_b64: 'x' }),
    code: 'FAX_FILE_UNREADABLE',
  },
  { why: 'a missing key', file: sealed({}, 2), code: 'FAX_KEY_MISSING' },
])('a file of $why is not handed out', async ({ file, code }) => {
  expect(await setUp({ 'GET /faxes/f1/file': gives({ data: file }) }).core.open('f1')).toMatchObject({
    ok: false,
    code,
  })
})

// The list answers 503 at first, so findSent throws and both early sends stay UNKNOWN without a
// second POST. Once the list shows f1, the third send adopts it. The missing cover doesn't matter,
// because the content that identifies a send is only the number id and the PDF.
test('after a lost answer, a repeat adopts the fax, also without the cover page that went with the first', async () => {
  const { core, routes, posts } = setUp({ 'POST /faxes': LOST, [LIST]: refuses(503) })
  const cover = { toName: 'Lab', subject: 'Records', note: null }
  expect(await core.send({ ...INPUT, cover })).toMatchObject({ ok: false, code: 'UNKNOWN' })
  expect(await core.send(INPUT)).toMatchObject({ ok: false, code: 'UNKNOWN' })
  routes[LIST] = gives({ items: [sentRow('f1')] })
  expect(await core.send(INPUT)).toMatchObject({ ok: true, fax: { id: 'f1' } })
  expect(posts()).toBe(1)
})

test('a lost send never adopts an earlier fax, a colleague’s, or one that another send made', async () => {
  // Each row fails a different condition of findSent: 'first' is claimed by the accepted send,
  // 'old' is a minute early where one second is allowed, and 'sam' isn't mine.
  const items = [
    sentRow('first'),
    sentRow('old', { created_at: '2026-03-04T09:59:00Z' }),
    sentRow('sam', { created_by: 'sam' }),
  ]
  const { core, routes } = setUp({ 'POST /faxes': { status: 201, data: { data: items[0] } }, [LIST]: gives({ items }) })
  await core.send(INPUT)
  routes['POST /faxes'] = LOST
  // The other pdfB64 makes this a new send, not a repeat of the first.
  expect(await core.send({ ...INPUT, pdfB64: 'another one' })).toMatchObject({ ok: false, code: 'UNKNOWN' })
})

test.each([
  { why: 'a failed attach is reported', status: 201, result: { ok: true, attachFailed: true } },
  {
    why: 'a recorded failure carries its fax',
    status: 502,
    result: { ok: false, code: 'FAX_SEND_FAILED', extra: { fax: { id: 'f1' } } },
  },
  { why: 'only 201 counts as accepted', status: 200, result: { ok: false, extra: { fax: { id: 'f1' } } } },
])('send: $why', async ({ status, result }) => {
  // No PATCH route is given, so attaching p1 fails, and the 201 case must still be ok. In the 502
  // case the row settles the outcome, which is why the code isn't UNKNOWN.
  const { core } = setUp({ 'POST /faxes': { status, data: { data: sentRow('f1') } } })
  expect(await core.send({ ...INPUT, contactId: 'p1' })).toMatchObject(result)
})

// What counts is whether a newer record exists, not whether the repeat went through: a 502 with
// row f2 closes f1, a 429 without a row leaves it open.
test.each([
  { why: 'accepted', answer: { status: 201, data: { data: sentRow('f2') } }, done: ['f1'] },
  { why: 'refused, with a record of its own', answer: { status: 502, data: { data: sentRow('f2') } }, done: ['f1'] },
  { why: 'refused without one', answer: refuses(429, 'FAX_DAILY_LIMIT_REACHED'), done: [] },
])('a failed fax is done once its repeat is $why', async ({ answer, done }) => {
  const { core, repeated, paths } = setUp({ 'POST /faxes': answer, 'PATCH /faxes/f1': gives({ data: sentRow('f1') }) })
  await core.send({ ...INPUT, failedId: 'f1' })
  expect([repeated, paths().filter((path) => path.startsWith('PATCH'))]).toEqual([
    done,
    done.map(() => 'PATCH /faxes/f1'),
  ])
})

// The failed f1 has the right recipient and time, so findSent would take it for the lost send.
// Claiming failedId first rules it out, and a second POST then creates f2.
test('a fax whose answer was lost, and which failed, is sent again and not taken for its own repeat', async () => {
  const { core, routes, repeated, posts } = setUp({ 'POST /faxes': LOST, [LIST]: refuses(503) })
  await core.send(INPUT)
  const failed = sentRow('f1', { status: 'failed' })
  Object.assign(routes, {
    'POST /faxes': { status: 201, data: { data: sentRow('f2') } },
    [LIST]: gives({ items: [failed] }),
    'PATCH /faxes/f1': gives({ data: failed }),
  })
  expect(await core.send({ ...INPUT, failedId: 'f1' })).toMatchObject({ ok: true, fax: { id: 'f2' } })
  expect([posts(), repeated]).toEqual([2, ['f1']])
})

test.each([{ answer: { status: 201, data: { data: sentRow('f1') } } }, { answer: LOST }])(
  'a send that outlasts its session asks nothing in the next one',
  async ({ answer }) => {
    // The session counts as over once one request has gone out. The queued send then gets
    // UNKNOWN_ANSWER without asking, and no lookup or attach follows the first.
    const { core, paths } = setUp({ 'POST /faxes': answer }, (): boolean => paths().length === 0)
    // Different PDFs make two separate sends; the shared recipient makes the second wait its turn.
    await Promise.all(['first', 'queued'].map((pdfB64) => core.send({ ...INPUT, pdfB64, contactId: 'p1' })))
    expect(paths()).toEqual(['POST /faxes'])
  },
)

test('an order whose answer is lost is found in the list of numbers', async () => {
  const { core, posts } = setUp({
    'POST /fax/numbers': LOST,
    'GET /fax/numbers': gives({ numbers: [{ id: 'n2', phone_number: TO }] }),
  })
  expect(await core.orderNumber(TO, 'Billing')).toMatchObject({ ok: true, number: { id: 'n2' } })
  expect(posts()).toBe(1)
})

test.each([
  {
    why: 'a new fax',
    frame: { status: 'received' },
    row: { page_count: 2 },
    notice: { body: '2 pages', routeTo: '/faxes/f1' },
  },
  { why: 'a fax that is done', frame: { status: 'received' }, row: { done: true }, notice: null },
  {
    why: 'my failed send',
    frame: { status: 'failed', recipient_subs: ['dana'] },
    notice: { routeTo: '/faxes/sent/f1' },
  },
  { why: 'a colleague’s failed send', frame: { status: 'failed', recipient_subs: ['sam'] }, notice: null },
  {
    why: 'an id with a path in it',
    frame: { fax_id: '../x', status: 'failed', recipient_subs: ['dana'] },
    notice: null,
  },
])('the notice for $why', async ({ frame, row, notice }) => {
  // A case without a row spreads undefined, which adds nothing, so the service gives just the id.
  const { core } = setUp({ 'GET /faxes/f1': gives({ data: { id: 'f1', ...row } }) })
  // The frame is spread last, so '../x' replaces 'f1' in the case about paths.
  const shown = await faxNotice({ fax_id: 'f1', ...frame }, { get: core.get, me: async () => 'dana' })
  // Wrapped because toMatchObject needs an object, and the notice may be null.
  expect({ notice: shown }).toMatchObject({ notice })
})
