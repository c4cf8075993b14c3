/*
 * Runs the schedule and the waitlist together against a fake request and checks what is sent, what
 * is refused beforehand and how the answers are read. `serviceWith` merges both into one object,
 * so a test can call either and look at the shared `seen` list. The dependencies default to
 * "nothing known here": no sealed contact opens and no form is stored, until a test overrides
 * them. A route that isn't listed acts as one that the service doesn't have.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createSchedule } from './scheduleCore.ts'
import { createWaitlist, type WaitlistDeps } from './waitlistCore.ts'

/**
 * `more` is spread last into both services, so an override wins over the defaults and applies to
 * the two alike.
 */
function serviceWith(routes: Parameters<typeof createTestRequest>[0], more: Partial<WaitlistDeps> = {}) {
  const { request, seen } = createTestRequest(routes)
  // Contacts knows a single number, so 'Grace' in a result proves that the name was looked up by
  // '+3'.
  const nameFor = async (phone: string | null) => (phone === '+3' ? 'Grace' : null)
  const api = { request, requireSession: async () => {}, nameFor }
  return {
    seen,
    ...createSchedule({
      ...api,
      now: Date.now,
      openSealedForLine: () => null,
      // 'sams' is the one line that belongs to a colleague; others, including removed ones, count
      // as own or gone.
      isOwnOrGone: (lineId) => lineId !== 'sams',
      icsUidDomain: 'kivo.example',
      openFile: async () => {},
      ...more,
    }),
    ...createWaitlist({
      ...api,
      openSealedForLine: () => null,
      localSubmissionContact: async () => null,
      syncFormsInbox: async () => {},
      ...more,
    }),
  }
}

// One test fakes the timers. Without this, later tests would inherit a clock that stands still.
afterEach(() => void vi.useRealTimers())

const BOOKING = { slot_start: '2026-03-09T13:00:00Z', client_number: '+15035550142' }
/**
 * 521 characters long and otherwise a proper link, so its length is what gets it refused.
 */
const LONG_LINK = `https://meet.example/${'a'.repeat(500)}`
const OFFER = { who: 'first', line_id: 'front', mode: 'week' }

// Each row breaks one rule: a day that doesn't exist, an id that would climb to another path, 21
// digits, an overlong link, or an offer that lacks its person, calendar or slot.
test.each<[string, (service: ReturnType<typeof serviceWith>) => Promise<unknown>]>([
  ['invalid_date', ({ openTimes }) => openTimes('front', '2026-02-30')],
  ['invalid_id', ({ cancelFormsBooking }) => cancelFormsBooking('../lines')],
  ['invalid_number', ({ book }) => book('front', { ...BOOKING, client_number: '1'.repeat(21) })],
  ['invalid_video_link', ({ book }) => book('front', { ...BOOKING, modality: 'virtual', video_link: LONG_LINK })],
  ['invalid_video_link', ({ setPageVideoLink }) => setPageVideoLink('intake', LONG_LINK)],
  ['invalid_who', ({ offerOpening }) => offerOpening(null)],
  ['invalid_calendar', ({ offerOpening }) => offerOpening({ who: 'first' })],
  ['invalid_slot', ({ offerOpening }) => offerOpening({ ...OFFER, mode: 'slot' })],
])('bad input is refused with %s, and nothing is sent', async (code, call) => {
  const service = serviceWith({})
  await expect(call(service)).rejects.toThrow(code)
  // The routes are empty as well, but the list of requests is what shows that the check came
  // first.
  expect(service.seen).toEqual([])
})

test('requests carry only the members that apply', async () => {
  const service = serviceWith({ 'POST /lines/front/scheduling/appointments': gives({}) })
  // The e-mail address is malformed, and a visit in person has no video link, so neither may
  // appear in the body.
  await service.book('front', { ...BOOKING, client_email: 'a@@b', modality: 'in_person', video_link: 'https://a.b' })
  // With a line given, `form_id` is left out. This route isn't listed, so the offer comes to
  // nothing, but its body is still recorded. The start is rewritten in UTC: 09:00 at -04:00
  // becomes 13:00.
  await service.offerOpening({ ...OFFER, form_id: 'intake', mode: 'slot', slot_start: '2026-03-09T09:00:00-04:00' })
  expect(service.seen.map(({ body }) => body)).toEqual([
    { ...BOOKING, text_confirmation: false, modality: 'in_person' },
    { ...OFFER, mode: 'slot', slot_start: '2026-03-09T13:00:00.000Z', channels: { sms: false, email: false } },
  ])
})

test('a missing route means an older service, but a missing calendar or an outage is a failure', async () => {
  const older = serviceWith({})
  // Without a route an offer gives null, meaning it can't be made, while the two lists are just
  // empty.
  const asked = [older.offerOpening(OFFER), older.waitlist(), older.formsBookings('2026-03-01', '2026-03-09')]
  expect(await Promise.all(asked)).toEqual([null, [], []])

  // The first is a 404 too, but its code tells a missing calendar from a missing route.
  const failing = serviceWith({
    'POST /scheduling/waitlist/offer-opening': refuses(404, 'NO_CALENDAR'),
    'GET /scheduling/waitlist': refuses(500),
  })
  await expect(failing.offerOpening(OFFER)).rejects.toThrow('NO_CALENDAR')
  await expect(failing.waitlist()).rejects.toThrow('schedule_waitlist_failed')
})

test('visits from booking pages are shown to those, too, who may not see every line’s, and nobody sees a colleague’s', async () => {
  const day = 'from=2026-03-01&to=2026-03-01&status=confirmed'
  // The first row has no line because it came from a booking page, and must be shown. The last
  // belongs to 'sams' and must be dropped here, even though the service sent it.
  const rows = [{ hold_id: 'page' }, { hold_id: 'own', line_id: 'front' }, { hold_id: 'colleague', line_id: 'sams' }]
  const shown = async (routes: Parameters<typeof createTestRequest>[0]) =>
    (await serviceWith(routes).formsBookings('2026-03-01', '2026-03-01')).map(({ hold_id }) => hold_id)
  expect(await shown({ [`GET /scheduling/bookings?sources=all&${day}`]: gives({ bookings: rows }) })).toEqual([
    'page',
    'own',
  ])
  // A 403 for all sources leads to a second request without `sources=all`, which returns what this
  // person may see.
  const routes = {
    [`GET /scheduling/bookings?sources=all&${day}`]: refuses(403),
    [`GET /scheduling/bookings?${day}`]: gives({ bookings: rows.slice(0, 1) }),
  }
  expect(await shown(routes)).toEqual(['page'])
})

test('whoever booked or waits without a name has the one in Contacts, also on a line that was removed', async () => {
  // One row serves both lists: bookings are known by `hold_id`, waitlist entries by `id`. It has
  // no name of its own, and its line 'gone' must not keep the sealed contact from being opened.
  const row = { id: 1, hold_id: 1, line_id: 'gone', contact_sealed_b64: 'x' }
  const service = serviceWith(
    {
      'GET /scheduling/bookings?sources=all&from=2026-03-01&to=2026-03-09&status=confirmed': gives({ bookings: [row] }),
      'GET /scheduling/waitlist': gives({ entries: [row] }),
    },
    { openSealedForLine: () => ({ from_number: '+3' }) },
  )
  const read = [service.formsBookings('2026-03-01', '2026-03-09'), service.waitlist()]
  // Two names mean that neither list dropped the row, and that both went from sealed contact to
  // number to name.
  expect((await Promise.all(read)).flat().map(({ client_name }) => client_name)).toEqual(['Grace', 'Grace'])
})

test('the waitlist prefers the sealed contact, fills gaps from the form, and waits once for a missing form', async () => {
  vi.useFakeTimers()
  const caller = { line_id: 'front', source: 'ai_receptionist', client_name: 'Server', client_phone: '+1' }
  // The four cases in order: a sealed contact that opens, one that doesn't, a form stored here,
  // and a form that isn't here.
  const entries = [
    { ...caller, id: 1, contact_sealed_b64: 'opens' },
    { ...caller, id: 2, contact_sealed_b64: 'damaged' },
    { id: 3, line_id: 'front', submission_id: 'here', client_name: 'Server' },
    { id: 4, submission_id: 'elsewhere' },
  ]
  // Never settles, so the first read can end only by its own time limit.
  const syncFormsInbox = vi.fn<() => Promise<void>>(() => new Promise(() => {}))
  const { waitlist } = serviceWith(
    { 'GET /scheduling/waitlist': gives({ entries }) },
    {
      syncFormsInbox,
      // Throws as a missing key would. The entry must then fall back to the server's fields, and
      // one damaged contact mustn't fail the whole list.
      openSealedForLine: (_line, { ciphertext_b64 }) => {
        if (ciphertext_b64 !== 'opens') throw new Error('no key')
        return { name: ' Ana ', from_number: '+2' }
      },
      // The form has a name as well, yet 'Server' stays: the form fills just what is missing, here
      // the e-mail address.
      localSubmissionContact: async (id) =>
        id === 'here' ? { name: 'Form', email: 'f@example.com', phone: null } : null,
    },
  )
  // Not awaited yet, because it can't finish until the fake clock has moved.
  const first = waitlist()
  await vi.advanceTimersByTimeAsync(8000)
  // The sealed name loses its spaces and beats the server's. The entry whose contact didn't open
  // has no `action_line_id`, although it names a line.
  expect(await first).toMatchObject([
    { id: '1', client_name: 'Ana', client_phone: '+2', action_line_id: 'front' },
    { client_name: 'Server', client_phone: '+1', action_line_id: null },
    { client_name: 'Server', client_email: 'f@example.com', action_line_id: 'front', form_here: true },
    { client_name: null, form_here: false },
  ])
  // The clock isn't moved again, so this would hang if the missing form were waited for a second
  // time.
  await waitlist()
  expect(syncFormsInbox).toHaveBeenCalledOnce()
})
