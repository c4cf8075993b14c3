/*
 * Runs the core of sent forms against a table of canned answers, with a fixed clock and a mocked
 * clipboard. The tests cover what a send carries, which input is stopped before a request, and how
 * failures are worded. The largest part is about lost responses: a repeated send must find the
 * earlier one or stay unknown, never invite the same client twice. The last tests read odd
 * records, trace submissions back to clients and check the warning after an edit.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { NeededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import type { SendFormsInput } from '#shared/forms/formsSent.ts'

import { createFormsSentCore } from './formsSentCore.ts'

/**
 * This is 10 am in Los Angeles, still in winter time.
 */
const NOW = Date.parse('2026-03-04T18:00:00Z')
// The practice's clocks will have gone forward.
const DUE = '2026-03-12T00:00:00.000Z'
/**
 * 5 pm on 11 March is at UTC-7 there, hence midnight UTC in `DUE`. With the offset of `NOW`,
 * UTC-8, it would wrongly be 01:00.
 */
const PORTLAND = { ok: true, zone: 'America/Los_Angeles' } as const
const POST = 'POST /intake-assignments'
const LIST = 'GET /intake-assignments?limit=100'

const input: SendFormsInput = {
  what: { kind: 'packet', id: 'p1' },
  name: ' Maya Chen ',
  email: 'Maya@Example.com',
  phone: '1 (503) 555-0142',
  dueDate: '2026-03-11',
}

/**
 * `routes` maps a method and path to its answer. Tests that change the object after this call rely
 * on later requests seeing the change.
 */
function setUp(routes: Parameters<typeof createTestRequest>[0], clock: NeededTimeZone = PORTLAND) {
  const api = createTestRequest(routes)
  const writeClipboard = vi.fn<(text: string) => Promise<void>>(async () => {})
  const core = createFormsSentCore({
    request: api.request,
    unsettled: createUnsettled({ now: () => NOW, newId: () => 'id' }),
    neededTimeZone: async () => clock,
    now: () => NOW,
    // No allowance for a clock difference, so a send from even a little before the attempt is too
    // early to match.
    earliestAt: (at) => at,
    practiceScope: true,
    formsUrl: 'https://forms.example//',
    writeClipboard,
    warn: () => {},
  })
  return { ...api, core, writeClipboard }
}

test('a send carries the cleaned details, and is due at 5 pm of the practice', async () => {
  const { core, seen } = setUp({ [POST]: gives({ assignment_id: 's1' }) })
  expect(await core.send(input)).toEqual({ ok: true, id: 's1' })
  expect(seen[0]?.body).toMatchObject({
    bundle_id: 'p1',
    recipient_name: 'Maya Chen',
    recipient_email: 'maya@example.com',
    recipient_phone: '+15035550142',
    deadline_at: DUE,
  })
})

// The first row has two problems, and the email is reported first. 30 February has the right shape
// but doesn't exist. 4 March is today at the practice, and is refused although 5 pm is still seven
// hours away.
test.each([
  [{ email: 'maya@example', dueDate: '' }, 'email'],
  [{ phone: '2 503 555 0142' }, 'phone'],
  [{ phone: '+47 22 33 44 55' }, 'phone'],
  [{ dueDate: '2027-02-30' }, 'dueDate'],
  [{ dueDate: '2026-03-04' }, 'dueDate'],
])('%j is refused at %s without a request', async (change, field) => {
  const { core, seen } = setUp({})
  expect(await core.send({ ...input, ...change })).toMatchObject({ ok: false, field })
  expect(seen).toEqual([])
})

// Both actions that turn a day into a due time must hand back the clock's failure as it is, with
// no request made.
test('without the practice’s time zone, no forms are sent that would be due on this computer’s clock', async () => {
  const noClock = { ok: false, error: 'No time zone yet.' } as const
  const { core, seen } = setUp({}, noClock)
  expect([await core.send(input), await core.reactivate('s1', '2026-03-11'), seen]).toEqual([noClock, noClock, []])
})

// 'constructor' is a name that plain objects inherit, so looking up a text by code must not find
// it. A 502 and a success without an id both leave open whether the forms went out.
test.each([
  { answer: refuses(400, 'BUNDLE_DISABLED'), gives: { field: 'what' } },
  { answer: refuses(400, 'constructor'), gives: { field: 'email' } },
  {
    answer: new NotSentError('offline'),
    gives: { error: 'The forms weren’t sent. Check your connection and try again.' },
  },
  { answer: refuses(502), gives: { code: 'UNKNOWN' } },
  { answer: gives({}), gives: { code: 'UNKNOWN' } },
])('a failed send gives $gives', async ({ answer, gives: failure }) => {
  expect(await setUp({ [POST]: answer }).core.send(input)).toMatchObject({ ok: false, ...failure })
})

// Each change breaks one condition of the match: time, address, first name or packet. The first
// row changes nothing.
test.each([
  { why: 'the send that arrived is adopted', change: {}, adopted: true },
  { why: 'an earlier send is not', change: { sent_at: new Date(NOW - 5000).toISOString() }, adopted: false },
  { why: 'nor is one to another client', change: { recipient_email: 'theo@example.com' }, adopted: false },
  { why: 'nor one to somebody else of the family', change: { recipient_name: 'Leo Chen' }, adopted: false },
  { why: 'nor one of another packet', change: { bundle_id: 'p2' }, adopted: false },
])('after a lost response and a failed read-back, $why', async ({ change, adopted }) => {
  const routes: Parameters<typeof setUp>[0] = { [POST]: new AnswerLostError('lost') }
  const { core, paths } = setUp(routes)
  const posts = () => paths().filter((path) => path === POST).length
  // The response is lost, so this attempt stays open.
  await core.send(input)
  // The list has no route yet, so the read-back fails. The result must stay unknown, and the count
  // of posts must stay at 1.
  expect([await core.send(input), posts()]).toMatchObject([{ code: 'UNKNOWN' }, 1])

  const assignment = {
    assignment_id: 'found',
    bundle_id: 'p1',
    recipient_email: 'maya@example.com',
    recipient_name: 'Maya Chen',
    sent_at: new Date(NOW).toISOString(),
    deadline_at: DUE,
    ...change,
  }
  // From here the read-back works, and a new post would succeed too.
  routes[LIST] = gives({ assignments: [assignment] })
  routes['GET /intake-assignments/found'] = gives({ assignment })
  routes[POST] = gives({ assignment_id: 'new' })
  // 'Maya C.' has the same first name, so this still counts as the same client. The later due date
  // must not make it a new send either.
  expect([await core.send({ ...input, name: 'Maya C.', dueDate: '2026-03-12' }), posts()]).toEqual([
    { ok: true, id: adopted ? 'found' : 'new' },
    adopted ? 1 : 2,
  ])
  // An adopted send still has the old due time, so a change of it follows as the last request.
  expect(paths().at(-1)).toBe(adopted ? 'PATCH /intake-assignments/found' : POST)
})

test('a brother’s forms go out while it isn’t known whether his sister’s did, and hers are still looked for', async () => {
  const routes: Parameters<typeof setUp>[0] = { [POST]: new AnswerLostError('lost') }
  const { core, paths } = setUp(routes)
  await core.send(input)
  routes[POST] = gives({ assignment_id: 'his' })
  // The address is the same but the first name isn't, so his send doesn't wait for hers.
  expect(await core.send({ ...input, name: 'Leo Chen' })).toEqual({ ok: true, id: 'his' })
  // Her attempt is still open and the list can't be read, so nothing is posted for her again.
  expect(await core.send(input)).toMatchObject({ code: 'UNKNOWN' })
  expect(paths().filter((path) => path === POST)).toHaveLength(2)
})

test('odd values never fail a read, and the link goes only to the clipboard', async () => {
  const items = [
    { form_id: 'b', order_index: 1, status: 'submitted' },
    { form_id: 'a', required: null },
  ]
  const assignment = {
    assignment_id: 's1',
    status: '?',
    sent_at: { seconds: 1_700_000_000 },
    deadline_at: 5,
    items,
    access_token: 'a/b',
  }
  // The 7 in the list yields no row, because it has no id.
  const { core, writeClipboard } = setUp({
    [LIST]: gives({ assignments: [7, assignment] }),
    'GET /intake-assignments/s1': gives({ assignment }),
  })
  // An unknown status reads as 'sent', a timestamp object in seconds becomes ISO text, and an
  // unusable deadline becomes empty.
  expect(await core.list()).toMatchObject([
    { status: 'sent', sent_at: '2023-11-14T22:13:20.000Z', deadline_at: '', items_total: 2, items_completed: 1 },
  ])
  expect((await core.get('s1'))?.items).toMatchObject([{ form_id: 'a', required: true }, { form_id: 'b' }])
  expect(await core.copyLink('s1')).toEqual({ ok: true })
  expect(await core.copyLink('gone')).toMatchObject({ ok: false })
  // One call only: the failed copy wrote nothing. The slashes at the end of `formsUrl` are gone
  // and the one in the token is encoded.
  expect(writeClipboard.mock.calls).toEqual([['https://forms.example/intake/a%2Fb']])
})

test('an answer to a send that the list no longer shows still names its client', async () => {
  const sent_at = '2026-03-01T18:00:00Z'
  // A full list, which is the condition for looking up sends that it doesn't show.
  const listed = Array.from({ length: 100 }, (_, at) => ({ assignment_id: `new${at}`, sent_at }))
  const assignment = {
    recipient_name: 'Maya Chen',
    recipient_email: 'm@example.com',
    items: [{ submission_id: 'hers' }],
  }
  const { core } = setUp({
    [LIST]: gives({ assignments: listed }),
    'GET /intake-assignments/old': gives({ assignment }),
  })
  // 'old' is read by its id, 'public' has no assignment and is passed over, and null gives nothing
  // to look up.
  const answers = ['old', 'public', null].map((packet_session_id) => ({ received_at: NOW, packet_session_id }))
  expect([...(await core.recipientsOf(answers))]).toMatchObject([['hers', { name: 'Maya Chen' }]])
})

// The address changed and the link was replaced, but the answer doesn't say that an invitation was
// sent.
test('a new address whose invitation didn’t go out is a warning', async () => {
  const { core } = setUp({
    'PATCH /intake-assignments/s1': gives({ changed: ['recipient_email'], link_rotated: true, status: 'sent' }),
  })
  expect(await core.editRecipient('s1', input)).toMatchObject({ ok: true, warning: true })
})
