/*
 * Runs the service from createBulkTextsService against canned answers keyed by method and path.
 * The requests that leave are recorded, so the tests can judge the service by the audiences it
 * sent as well as by what it returned. Clock, ids, session and opened contacts are fixed by
 * computer(), and a test passes only the routes it needs. The cases follow an audience from
 * counting to create, then the lost responses of create and cancel, and last the list's
 * availability.
 */
import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { NeededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { recordOf } from '#shared/values/read.ts'

import { createBulkTextsService } from './bulkTextsCore.ts'

/**
 * The 400 ms matter: MADE carries whole seconds, so it looks 0.4 s older than the attempt that
 * made it and must still be found, while a twin from 11:59:59 must not.
 */
const NOW = Date.parse('2026-03-04T12:00:00.400Z')
const WAITLIST = { kind: 'waitlist', line_id: 'l1', form_id: 'f1' } as const
const MADE = { id: 'g1', line_id: 'l1', body: 'Hi', status: 'scheduled', created_at: '2026-03-04T12:00:00Z' }
const PORTLAND = { ok: true, zone: 'America/Los_Angeles' } as const
const lost = new AnswerLostError('cut')

function computer(routes: Parameters<typeof createTestRequest>[0], clock: NeededTimeZone = PORTLAND) {
  const { request, seen } = createTestRequest(routes)
  const service = createBulkTextsService({
    request,
    // Sealed contacts are plain JSON here, so text that isn't JSON throws, which gives the first
    // test a contact that can't be opened.
    openSealedForLine: (_line, { ciphertext_b64 }) => JSON.parse(ciphertext_b64),
    // Both numbers were given up at NOW, so whatever was entered on 1 March came before that.
    // Ana's number isn't shared. Ben's is, and the family test goes with a findByVisit that names
    // Ben for the visit "bens".
    pastOwners: async () => [
      { phone: '+15035550106', until: NOW, personId: 'p', name: 'Ana', phoneNow: '+15035550107', shared: false },
      { phone: '+15035550108', until: NOW, personId: 'b', name: 'Ben', phoneNow: '+15035550109', shared: true },
    ],
    findByVisit: async (id) => (id === 'bens' ? ({ first_name: 'Ben' } as PersonRecord) : null),
    neededTimeZone: async () => clock,
    unsettled: createUnsettled({ now: () => NOW, newId: () => 'r1' }),
    epochGuard: () => () => true,
    now: () => NOW,
    // Returned unchanged, so a lost create is searched for from the very time of its attempt.
    earliestServiceTime: (time) => time,
    info: () => {},
    warn: () => {},
  })
  // Keeps the order of the requests and gives an empty list when the path was never asked, which
  // is how a test shows that nothing was sent.
  const audiencesAt = (path: string) =>
    seen.filter((one) => one.path === path).map(({ body }) => recordOf(body).audience)
  return { service, audiencesAt }
}

const waiting = (from_number: string, more = {}) => ({
  status: 'waiting',
  line_id: 'l1',
  contact_sealed_b64: JSON.stringify({ from_number }),
  ...more,
})

test('a create sends the numbers that were counted, without those given up, even if more could be opened by then', async () => {
  // Only +1 may remain, and once: the others are already offered, on another line, unreadable, or
  // at a number that Ana gave up after the entry was made.
  const entries = [
    waiting('+1'),
    waiting('+1'),
    waiting('+2', { status: 'offered' }),
    waiting('+3', { line_id: 'l2' }),
    waiting('+4', { contact_sealed_b64: 'unreadable' }),
    waiting('+15035550106', { created_at: '2026-03-01T12:00:00Z' }),
  ]
  const { service, audiencesAt } = computer({
    'GET /scheduling/waitlist': () => gives({ entries }),
    'POST /bulk-texts/preview': gives({ sendable: 1, sample: null }),
    'POST /bulk-texts': gives({ bulk_text: MADE }),
  })
  // The server's answer has neither daily_limit nor group_ready, so 2000 and true are the values
  // filled in when they are missing.
  expect(await service.preview('l1', WAITLIST)).toMatchObject({ sendable: 1, daily_limit: 2000, group_ready: true })
  // Reading the waitlist again would now find +5 too. The create has the same audience and moment
  // as the preview, so it must reuse the counted numbers.
  entries.push(waiting('+5'))
  await service.create('l1', WAITLIST, 'Hi')
  expect(audiencesAt('POST /bulk-texts')).toEqual([{ kind: 'waitlist', line_id: 'l1', line_numbers: ['+1'] }])
})

test('a family isn’t texted about the visit of somebody who has left its phone', async () => {
  const booked = (hold_id: string, number: string) =>
    waiting(number, { hold_id, status: 'confirmed', held_at: '2026-03-01T12:00:00Z' })
  const bookings = [booked('bens', '+15035550108'), booked('another', '+1')]
  // The query has to span 5 to 8 March for a visit on 6 March, wider than the day itself on both
  // sides.
  const { service, audiencesAt } = computer({
    'GET /scheduling/bookings?sources=all&from=2026-03-05&to=2026-03-08': gives({ bookings }),
    'POST /bulk-texts/preview': gives({}),
  })
  await service.preview('l1', { kind: 'group_visit', session_id: 's1', day: '2026-03-06' })
  expect(audiencesAt('POST /bulk-texts/preview')).toMatchObject([{ line_numbers: ['+1'] }])
})

test('nobody is texted while the people who booked by phone can’t be read', async () => {
  const { service, audiencesAt } = computer({
    'GET /scheduling/waitlist': refuses(503),
    'POST /bulk-texts': gives({ bulk_text: MADE }),
  })
  expect(await service.preview('l1', WAITLIST)).toMatchObject({ ok: false })
  // The failed preview left nothing counted, so the create reads the waitlist itself and fails the
  // same way. The POST route would have accepted it, so the empty list below shows that it was
  // never tried.
  expect(await service.create('l1', WAITLIST, 'Hi')).toMatchObject({ ok: false })
  expect(audiencesAt('POST /bulk-texts')).toEqual([])
})

test('days go out as the bounds of the practice’s days, and one that doesn’t exist sends nothing', async () => {
  const { service, audiencesAt } = computer({ 'POST /bulk-texts/preview': gives({}) })
  const preview = (to: string) => service.preview('l1', { kind: 'appointments', from: '2026-03-06', to, line_id: null })
  // 2026-03-32 has the right shape but is no date.
  expect(await preview('2026-03-32')).toEqual({ ok: false, error: 'Pick both dates.' })
  await preview('2026-03-08')
  // The clocks went forward in that night.
  const [from, to] = ['2026-03-06T08:00:00.000Z', '2026-03-09T06:59:59.999Z']
  // 6 March starts at 08:00Z, eight hours behind UTC, and 8 March ends at 06:59:59.999Z, seven
  // hours behind. A single entry also shows that the refused date sent no request, and that a null
  // line_id is left out.
  expect(audiencesAt('POST /bulk-texts/preview')).toEqual([{ kind: 'appointments', from, to }])

  // Whoever was seen this morning isn't told that they can't be, or that it runs late.
  const today = { kind: 'appointments', from: '2026-03-04', to: '2026-03-04' } as const
  // Sent one after another, because the expected starts are compared in order: now for
  // office_closed, 30 minutes before now for running_late, and the day's own midnight for other.
  for (const moment of ['office_closed', 'running_late', 'other'] as const)
    await service.preview('l1', today, 'Hi', { moment })
  expect(audiencesAt('POST /bulk-texts/preview').slice(1)).toMatchObject([
    { from: '2026-03-04T12:00:00.400Z' },
    { from: '2026-03-04T11:30:00.400Z' },
    { from: '2026-03-04T08:00:00.000Z' },
  ])
})

test('without the practice’s time zone, its days reach nobody, and visits that were picked by hand do', async () => {
  const noClock = { ok: false, error: 'No time zone yet.' } as const
  const { service, audiencesAt } = computer({ 'POST /bulk-texts/preview': gives({}) }, noClock)
  const days = { from: '2026-03-06', to: '2026-03-06' }
  expect(await service.preview('l1', { kind: 'appointments', ...days })).toEqual(noClock)
  // Picked visits are named by their ids, so the days beside them need no time zone and aren't
  // sent.
  expect(await service.preview('l1', { kind: 'appointment_ids', ids: ['a1'], ...days })).toMatchObject({ ok: true })
  expect(audiencesAt('POST /bulk-texts/preview')).toEqual([{ kind: 'appointment_ids', ids: ['a1'] }])
})

// posts counts the POSTs after a second, identical create wherever the first one failed. While the
// list can't be read, the repeat must not post again. Once the list was read and holds no match,
// it may, so there are two.
test.each([
  { why: 'is in the list', listed: gives({ bulk_texts: [MADE] }), ok: true, posts: 1 },
  { why: 'can’t be looked up', listed: refuses(503), ok: false, posts: 1 },
  {
    why: 'has only an undone twin',
    listed: gives({ bulk_texts: [{ ...MADE, status: 'cancelled' }] }),
    ok: false,
    posts: 2,
  },
  {
    why: 'has only an older twin',
    listed: gives({ bulk_texts: [{ ...MADE, created_at: '2026-03-04T11:59:59Z' }] }),
    ok: false,
    posts: 2,
  },
])('a create whose response was lost and that $why', async ({ listed, ok, posts }) => {
  const { service, audiencesAt } = computer({ 'POST /bulk-texts': lost, 'GET /bulk-texts': listed })
  const create = () => service.create('l1', { kind: 'list', list_id: 'a' }, 'Hi')
  const answer = await create()
  expect(answer).toMatchObject(ok ? { bulk_text: { id: 'g1' } } : { code: 'UNKNOWN', lookFor: { body: 'Hi' } })
  if (!ok) await create()
  expect(audiencesAt('POST /bulk-texts')).toHaveLength(posts)
})

// A lost cancel is settled by reading the group text: cancelled means done, scheduled means a
// plain failure, and no reading leaves it UNKNOWN. A refusal is already an answer. The code
// "constructor" is a property that plain objects inherit, so it must not pass for a known code,
// and the 200-character message isn't shown.
test.each([
  { cancel: lost, read: gives({ bulk_text: { ...MADE, status: 'cancelled' } }), gives: { ok: true } },
  { cancel: lost, read: gives({ bulk_text: MADE }), gives: { error: 'Kivo couldn’t reach the server. Try again.' } },
  { cancel: lost, read: new NotSentError(), gives: { code: 'UNKNOWN' } },
  { cancel: refuses(409, 'ALREADY_DONE'), read: lost, gives: { error: 'This group text has finished sending.' } },
  {
    cancel: refuses(400, 'constructor', 'x'.repeat(200)),
    read: lost,
    gives: { error: 'That didn’t work. Try again.' },
  },
])('a cancel reports only what is known: $gives', async ({ cancel, read, gives: answer }) => {
  const { service } = computer({ 'POST /bulk-texts/g1/cancel': cancel, 'GET /bulk-texts/g1': read })
  expect(await service.cancel('g1')).toMatchObject(answer)
})

test('only 403 and 404 mean that group texts aren’t available', async () => {
  const list = (status: number) => computer({ 'GET /bulk-texts': refuses(status) }).service.list()
  expect([await list(403), await list(404)]).toEqual([{ available: false }, { available: false }])
  // Any other failure has to reject, or an outage would look like a practice without group texts.
  await expect(list(500)).rejects.toThrow('That didn’t work. Try again.')
})
