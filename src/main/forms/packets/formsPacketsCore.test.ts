/*
 * Checks the packets core against a service that holds a single packet in memory, and the pure
 * helpers for items and statistics directly. `setUp` gives each test its own service and a table
 * of routes, which the test may change before or during a call. The stress is on saving:
 * overlapping saves, changes by a colleague and answers that get lost.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'

import { createFormsPacketsCore } from './formsPacketsCore.ts'
import { normalizeItems, statsOf } from './packetRecords.ts'

const GET = 'GET /bundles/p1'
const PUT = 'PUT /bundles/p1'
const ITEM = { form_id: 'a', required: true, order_index: 0, title_override: 'About you' }

function setUp() {
  const service = {
    packet: {
      name: 'Adults',
      enabled: true,
      items: [ITEM],
      bundle_slug: 'adults',
      show_hosted_header: false,
      hosted_header_text: null,
    } as unknown,
  }
  // The row without an id is there to be left out of the list.
  const routes: Parameters<typeof createTestRequest>[0] = {
    'GET /bundles': gives({ bundles: [{ id: 'p1', name: 'Adults' }, { name: 'No id' }] }),
    [GET]: () => gives(service.packet),
    // The body replaces the whole packet, so a field that a save forgets to send is really gone
    // and the test sees it.
    [PUT]: ({ body }) => gives((service.packet = body)),
  }
  const core = createFormsPacketsCore({
    request: createTestRequest(routes).request,
    requireSession: async () => {},
    unsettled: createUnsettled({ now: Date.now, newId: () => 'id' }),
    earliestAt: (at) => at,
  })
  return { core, routes, service }
}

test('overlapping saves both stay, and so does everything that neither names', async () => {
  const { core, service } = setUp()
  const before = service.packet as object
  // Without turns both saves would read `enabled: true`, and the second PUT would write it back
  // over the first. The `title` expected below comes from the name, which the stored packet lacked
  // as a title.
  await Promise.all([core.save('p1', { enabled: false }), core.save('p1', { description: 'Hello' })])
  expect(service.packet).toEqual({ ...before, title: 'Adults', enabled: false, description: 'Hello' })
})

test('a change of the forms keeps what a colleague has changed since the packet was shown', async () => {
  const { core, service } = setUp()
  const itemsOf = (ids: string) =>
    ids
      .split('')
      .map((id, order_index) => ({ form_id: id.toLowerCase(), required: id === id.toLowerCase(), order_index }))
  const save = async (stored: string, before: string, after: string) => {
    service.packet = { name: 'Adults', items: itemsOf(stored) }
    const { items } = await core.save('p1', { items: itemsOf(after) }, itemsOf(before))
    return items.map(({ form_id, required }) => (required ? form_id : form_id.toUpperCase())).join('')
  }
  // A capital is an optional form.
  expect(await save('abx', 'ab', 'aB')).toBe('aBx')
  // The colleague made b optional, moved it to the front, added x and removed c, while the person
  // only appended d. The stored order stays, c doesn't return and d goes to the end.
  expect(await save('Bxa', 'abc', 'abcd')).toBe('Bxad')
  // Here the person reversed the order while the colleague removed b and added X. The new order
  // applies to a and c, b stays away and X keeps its place at the end.
  expect(await save('acX', 'abc', 'cba')).toBe('caX')
})

test.each([
  { why: 'a failed read-back is still saved', lost: false, arrives: true, readable: false, saved: true },
  { why: 'a lost response is settled by the read-back', lost: true, arrives: true, readable: true, saved: true },
  { why: 'a lost request is not called saved', lost: true, arrives: false, readable: true, saved: false },
  { why: 'nor is a lost response that can’t be checked', lost: true, arrives: true, readable: false, saved: false },
])('$why', async ({ lost, arrives, readable, saved }) => {
  const { core, routes, service } = setUp()
  // Reading starts to fail with the PUT and not earlier, because `save` has to read the packet
  // before it can send anything.
  routes[PUT] = ({ body }) => {
    if (arrives) service.packet = body
    if (!readable) routes[GET] = refuses(503)
    return lost ? new AnswerLostError('lost') : gives({})
  }
  // A rejection becomes a value here, so one assertion serves both outcomes.
  const result = await core.save('p1', { enabled: false }).catch(parseApiError)
  expect(result).toMatchObject(saved ? { bundle_id: 'p1', enabled: false } : { code: 'UNKNOWN' })
})

test('a packet that can’t be read whole is listed as such, and unread statistics are not zero', async () => {
  const { core, routes } = setUp()
  routes[GET] = refuses(503)
  expect(await core.list()).toMatchObject([{ bundle_id: 'p1', items_loaded: false, stats: null }])
})

// The first mention of a form wins: a keeps its index of '5', given as text, and goes last,
// whereas the later 0 would have put it first. The indexes are then counted anew from 0. The text
// 'false' doesn't make c optional; that takes a real false.
test('items are ordered by their index, each form once', () => {
  const items = [
    { form_id: 'a', order_index: '5' },
    { formId: 'b', order: 2, required: false },
    { form_id: 'a', order_index: 0 },
    { form_id: 'c', required: 'false' },
  ]
  expect(normalizeItems(items).map(({ form_id, order_index, required }) => [form_id, order_index, required])).toEqual([
    ['b', 0, false],
    ['c', 1, true],
    ['a', 2, true],
  ])
})

// The first send took twelve hours, hence 0.5. The second was finished a day before it went out
// and the third not at all, so both count as sent but stay out of the average. The send of p2 is
// ignored.
test('the average counts only sends that were finished after they went out', () => {
  const sends = ['2026-03-02T12:00Z', '2026-03-01T00:00Z', null].map((completed_at) => ({
    bundle_id: 'p1',
    sent_at: '2026-03-02T00:00Z',
    completed_at,
  }))
  expect(statsOf('p1', [...sends, { bundle_id: 'p2' }])).toEqual({ sent: 3, avg_days_to_finish: 0.5 })
})
