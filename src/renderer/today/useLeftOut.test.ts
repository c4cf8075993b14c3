/*
 * Renders `useLeftOut` on a played bridge and checks whom it names after a group text that closes
 * a day or calls off a clinician's visits, and which paused texts it lists. The bridge's answers
 * are joined as in the app: visits by the ids that the text cancelled, copies and contacts by
 * phone. Times are set relative to the real clock, because the hook compares them with
 * `Date.now()`. The hook loads in several steps, so the expectations on loaded data sit in
 * `waitFor`.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { keepUntold, NOBODY } from '#renderer/messages/group/untold.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

import { useLeftOut } from './useLeftOut.ts'

afterEach(() => void vi.unstubAllGlobals())

// Both statuses count as stopped, so both texts are read for visits they cancelled. The moments
// differ in how visits that are still booked are found: `office_closed` asks whether the calendars
// are closed that day, `clinician_out` whether the visit was with whoever is out.
test.each([
  { moment: 'office_closed', status: 'done', skipped_reasons: { on_line_devices: 1 } },
  { moment: 'clinician_out', status: 'cancelled', skipped_reasons: {} },
])(
  'whoever a $status text of “$moment” neither tells nor cancels is named until somebody has reached them',
  async ({ moment, status: standing, skipped_reasons }) => {
    // An hour back leaves room for a contact after the text: the hook counts contacts from a
    // minute after `finished_at`, so one at `Date.now()` is clearly later.
    const sentAt = Date.now() - HOUR_MS
    const iso = (at: number) => new Date(at).toISOString()
    const [untold, told, called, rebooked] = ['+15035550141', '+15035550142', '+15035550143', '+15035550144']
    // For a daughter, whose mother was told that her own visit is off.
    const bookedOnPage = '+15035550145'
    const [moved, movedSince, hasItAgain] = ['+15035550146', '+15035550147', '+15035550148']
    const movedTo = '+15035550149'
    // A stranger got the text, and wrote back.
    const corrected = '+15035550152'
    // Their copy was refused, which Today lists apart, and perhaps somebody has dealt with it there.
    const landline = '+15035550151'
    // The first refusal is nine days older than the text, so it says nothing about this copy, and
    // that client is still named. The landline's has the time of the text itself and takes that
    // client off the list.
    const refusedAt = { [untold]: sentAt - 9 * DAY_MS, [landline]: sentAt }
    const left = { until: sentAt - HOUR_MS, personId: 'p', name: 'Ana', phoneNow: movedTo, shared: false }
    // With nobody in particular, on another calendar that is closed that day.
    const withAnyone = '+15035550138'
    const family = '+15035550140'
    /** Two of their visits were cancelled, of which the text named one. That one they have booked again. */
    const rebookedOne = '+15035550139'
    /** Without a text, they booked their next visit on the website. */
    const bookedOnline = '+15035550135'
    /** The mother has booked a visit of her own since. */
    const motherOrSon = '+15035550137'
    /** The team has booked one of these again, on the phone that both have. */
    const siblings = '+15035550136'
    // The status is part of the id, so a new booking on the same phone isn't taken for the visit
    // that the text cancelled. By default a visit was made a day before the text. One made at
    // `Date.now()` is later than the text, so it counts as a new time and not as a visit that the
    // text left standing.
    const visit = (caller_number: string | undefined, status = 'cancelled', created = sentAt - DAY_MS) => ({
      id: `${status} ${caller_number}`,
      caller_number,
      caller_name: null as string | null,
      status,
      created_at: iso(created),
      starts_at: iso(Date.now() + DAY_MS),
      ends_at: iso(Date.now() + DAY_MS + HOUR_MS),
    })
    const mother = { ...visit(family), caller_name: 'Anna' }
    const cancelled = [
      ...[untold, told, called, rebooked, bookedOnPage, moved, movedSince, hasItAgain, corrected, landline].map(
        (phone) => visit(phone),
      ),
      { ...visit(undefined), caller_name: 'Without a phone' },
      { ...visit(undefined), id: 'of a line whose key is elsewhere', caller_shut: true },
      // One text names one hour, here of a visit that is over.
      mother,
      { ...mother, id: 'son', caller_name: 'Ben', starts_at: iso(Date.now() - 2 * DAY_MS) },
      { ...visit(motherOrSon), caller_name: 'Anna or Ben' },
      visit(rebookedOne),
      visit(bookedOnline),
      { ...visit(rebookedOne), id: 'a week later', starts_at: iso(Date.now() + 8 * DAY_MS) },
      { ...visit(siblings), caller_name: 'Cleo' },
      { ...visit(siblings), id: 'brother', caller_name: 'Dan', starts_at: iso(Date.now() + 2 * DAY_MS) },
    ]
    const item = {
      id: 'bulk',
      line_id: 'front',
      moment,
      body: 'We can’t see you at {time}',
      status: standing,
      created_at: iso(sentAt),
      finished_at: iso(sentAt),
      skipped_reasons,
      cancelled_appointments: { items: cancelled },
    } as unknown as BulkText
    // The list gives only the count, so the hook has to fetch the visits through `get`. If it
    // didn't, it would find no visit ahead and drop the text.
    const counting = { ...item, cancelled_appointments: { count: cancelled.length, items: [] } }
    playKivo({
      bulkTexts: {
        list: async () => ({ available: true, items: [counting] }),
        get: async () => ({ ok: true, bulk_text: item }),
      },
      lines: {
        // On the front line are the cancelled visits and what was booked since. `rebooked` was
        // booked by staff, which takes them off the list even without a copy. `rebookedOne` has
        // one new visit for two cancelled ones, and one is less than two, so both of theirs stay.
        getSchedulingAppointments: async (id) =>
          (id === 'desk'
            ? [visit(withAnyone, 'booked'), { ...visit(undefined, 'booked'), caller_shut: true }]
            : [
                ...cancelled,
                { ...visit(rebooked, 'booked', Date.now()), source: 'staff' },
                ...[rebookedOne, bookedOnline].map((phone) => visit(phone, 'booked', Date.now())),
                { ...visit(motherOrSon, 'booked', Date.now()), caller_name: 'Anna' },
                { ...visit(siblings, 'booked', Date.now()), caller_name: 'Cleo or Dan' },
              ]) as never,
        // Tomorrow is blocked on both lines. That makes the visits still booked at the desk ones
        // that can't take place, though the text was sent from the front line and cancelled
        // nothing there.
        getScheduling: async () => {
          const blocked_dates = [iso(Date.now() + DAY_MS).slice(0, 10)]
          return { form_id: 'page', data: { timezone: 'UTC', weekly_hours: [], blocked_dates } } as never
        },
        listSendableLinks: async () => [],
      },
      forms: {
        // The form is switched off but still read, as clients who booked on it come all the same.
        // Its name has to equal the booking's `form_name`, by which the two are matched.
        list: async () => ({ forms: [{ form_id: 'page', name: 'Intake', is_enabled: false }] }) as never,
        getConfig: async () => ({ form_spec: { elements: [{ type: 'scheduling' }] } }) as never,
      },
      schedule: {
        // This phone has a copy of the text below, and is expected in the list nevertheless: a
        // copy never settles a visit from a booking page.
        formsBookings: async () => {
          const { starts_at: slot_start, ends_at: slot_end, created_at: held_at } = visit(bookedOnPage)
          const booking = { hold_id: 'hold', client_phone: bookedOnPage, form_name: 'Intake', status: 'confirmed' }
          return [{ ...booking, slot_start, slot_end, held_at }] as never
        },
      },
      people: {
        // `until` is when the number stopped being theirs. For `moved` that was an hour before the
        // text, so the copy on the old number told somebody else, and the client is named with
        // `movedTo`. `hasItAgain` has the same time but the old number as `phoneNow`, so the copy
        // did reach them.
        pastOwners: async () => [
          { ...left, phone: moved },
          { ...left, phone: movedSince, until: sentAt + 2 * DAY_MS },
          { ...left, phone: corrected, until: sentAt + HOUR_MS },
          { ...left, phone: hasItAgain, phoneNow: hasItAgain },
        ],
      },
      messages: {
        listDecrypted: async (id) => {
          const isTo = (phone: string) => id.endsWith(phone)
          const reached = [told, bookedOnPage, moved, movedSince, hasItAgain, corrected, family, rebookedOne].some(isTo)
          const refused = Object.entries(refusedAt).flatMap(([phone, created_at]) =>
            isTo(phone) ? { direction: 'outbound', status: 'rejected', created_at } : [],
          )
          // A colleague answered a question at the same moment.
          const other = { direction: 'outbound', status: 'sent', created_at: sentAt, body: 'Parking is free.' }
          // What was sent to `withAnyone` has the time of the group text but other words, so it
          // must not pass for a copy of it.
          return [
            ...refused,
            ...(isTo(withAnyone) ? [other] : []),
            ...(reached ? [{ direction: 'outbound', status: 'sent', created_at: sentAt }] : []),
          ] as never
        },
        // Only `called` has been in contact since the text. For the others, 0 is earlier than any
        // text, so a contact can't be what takes them off the list.
        lastContactAt: async (phones) =>
          Object.fromEntries(phones.map((phone) => [phone, phone === called ? Date.now() : 0])),
      },
    })
    const lines = [{ id: 'front' }, { id: 'desk' }] as KnownLine[]
    const { result } = renderHook(() => useLeftOut(lines))
    // Until the load is done there is no group, and `clients` is undefined, which fails the
    // comparison and makes `waitFor` try again.
    await waitFor(() => {
      const [group] = result.current.groups
      const clients = group?.visits.map(({ phone, client }) => phone ?? client)
      // The default sort compares strings: phones come first by their digits, then “Without a
      // phone”, then null, which sorts as “null”.
      expect(clients?.toSorted()).toEqual([
        bookedOnline,
        siblings,
        siblings,
        motherOrSon,
        withAnyone,
        rebookedOne,
        rebookedOne,
        family,
        untold,
        bookedOnPage,
        movedTo,
        movedTo,
        'Without a phone',
        // Still booked, on a line whose key is elsewhere.
        null,
        // Of those who aren't, only a text that couldn't go to such numbers leaves them to be called.
        ...(skipped_reasons.on_line_devices ? [null] : []),
      ])
    })
    // A text that has gone out is marked under its own id. One that still waits has an id ending
    // in “:waiting”, so that marking it doesn't hide whoever is left out later.
    act(() => result.current.markDone(['bulk']))
    expect(result.current.groups).toEqual([])
  },
)

test.each([
  { moment: 'office_closed', names: ['+15035550141', '+15035550143'] },
  { moment: 'clinician_out', names: ['+15035550141'] },
  { moment: 'clinician_out', kind: 'appointments', names: ['+15035550141', '+15035550143'] },
  { moment: 'clinician_out', chosen: '+15035550143', names: ['+15035550143'] },
  // In a team, these may be the appointments of one calendar.
  { moment: 'clinician_out', kind: 'appointments', chosen: '+15035550143', names: ['+15035550143'] },
  // On a colleague's computer, or after a restart, the closed calendar tells.
  { moment: 'clinician_out', kind: 'appointments', isClosed: true, names: ['+15035550141'] },
  { moment: 'office_closed', sent: true, names: ['+15035550141'] },
])('it is named whom the text of “$moment” reaches too late, also once it has gone out', async (given) => {
  const iso = (at: number) => new Date(at).toISOString()
  // A text that waits goes out in nine hours, and `created_at` below is nine hours before sending,
  // so it was written just now. The visits were made a day earlier and therefore count as known to
  // whoever wrote it.
  const sendAt = given.sent ? Date.now() : Date.now() + 9 * HOUR_MS
  // This talk was an hour before sending, but eight hours after the text was written. That is
  // enough for the client to know, and only “+15035550141” is left in the last case.
  const talkedWith = given.sent && '+15035550143'
  const visit = (caller_number: string, hours: number, clinician_sub = 'dana') => ({
    id: caller_number,
    caller_number,
    clinician_sub,
    status: given.sent ? 'cancelled' : 'booked',
    created_at: iso(Date.now() - DAY_MS),
    starts_at: iso(sendAt + hours * HOUR_MS),
    ends_at: iso(sendAt + (hours + 1) * HOUR_MS),
  })
  // What the practice books names no clinician.
  const first = visit('+15035550141', 0.5, given.isClosed ? '' : 'dana')
  // Too late means a start less than an hour after sending. Half an hour qualifies, two hours
  // doesn't, so “+15035550142” is never expected, whoever the clinician is.
  const visits = [first, visit('+15035550142', 2), visit('+15035550143', 0.5, 'sam')]
  // A second user decides what `appointments` means: where somebody works alone it covers
  // everybody's visits, in a team perhaps those of one calendar only.
  const isTeam = given.chosen || given.isClosed
  const team = [{ user_id: 'dana', name: 'Dana Reyes' }, ...(isTeam ? [{ user_id: 'sam', name: 'Sam' }] : [])]
  const blocked_dates = given.isClosed ? [first.starts_at.slice(0, 10)] : []
  const days = given.isClosed && { from: first.starts_at, to: first.starts_at }
  // Spreading `days` adds nothing unless the calendar is closed. With `from` and `to` on the day
  // of the first visit, the hook looks at that day alone, and finds the visit without a clinician
  // on a blocked date.
  const item = {
    id: 'bulk',
    line_id: 'front',
    moment: given.moment,
    audience: given.kind ? { kind: given.kind, ...days } : { clinician_name: given.chosen ? null : 'Dana Reyes' },
    status: given.sent ? 'done' : 'scheduled',
    created_at: iso(sendAt - 9 * HOUR_MS),
    send_at: iso(sendAt),
    finished_at: given.sent && iso(sendAt),
    cancel: { requested: true },
    skipped_reasons: {},
    cancelled_appointments: { items: given.sent ? visits : [] },
  } as unknown as BulkText
  playKivo({
    bulkTexts: { list: async () => ({ available: true, items: [item] }) },
    lines: {
      getSchedulingAppointments: async () => visits as never,
      getScheduling: async () =>
        ({ form_id: 'page', data: { timezone: 'UTC', weekly_hours: [], blocked_dates } }) as never,
    },
    schedule: { formsBookings: async () => [] },
    people: { pastOwners: async () => [] },
    users: { list: async () => team as never },
    messages: {
      // Everybody has a copy from the moment of sending. Once the text is out, a client is
      // therefore named for the late hour and not for a missing copy.
      listDecrypted: async () => [{ direction: 'outbound', status: 'delivered', created_at: sendAt }] as never,
      lastContactAt: async (phones) =>
        Object.fromEntries(phones.map((phone) => [phone, phone === talkedWith ? sendAt - HOUR_MS : 0])),
    },
  })
  if (given.chosen) {
    const [clientName, clientPhone, clientEmail] = [null, given.chosen, null]
    // What this computer kept about the text is the only sign of which visits were chosen, as the
    // audience names no clinician. The id has to be that of the visit, which here is its phone
    // number.
    keepUntold('bulk', { ...NOBODY, visits: [{ id: given.chosen, clientName, clientPhone, clientEmail }] })
  }
  const lines = [{ id: 'front' }] as KnownLine[]
  const { result } = renderHook(() => useLeftOut(lines))
  await waitFor(() => expect(result.current.groups.map(({ phones }) => phones)).toEqual([given.names]))
})

test.each([
  { about: 'another closed day', daysAhead: 3, names: ['+15035550141'] },
  { about: 'the same day', daysAhead: 1, names: undefined },
])('after a text about $about alone, who wasn’t told of a closed day is still named: $names', async (given) => {
  const iso = (at: number) => new Date(at).toISOString()
  // Both texts cancel one visit of the same client, and only the days differ. The first went out
  // yesterday about tomorrow, the second just now.
  const closure = (id: string, sentAt: number, daysAhead: number) => {
    const starts_at = iso(Date.now() + daysAhead * DAY_MS)
    const items = [{ id: `visit of ${id}`, starts_at, client_name: null }]
    const times = { created_at: iso(sentAt), send_at: iso(sentAt), finished_at: iso(sentAt) }
    const more = { moment: 'office_closed', skipped_reasons: {}, cancelled_appointments: { count: 1, items } }
    return { id, line_id: 'front', status: 'done', ...times, ...more } as unknown as BulkText
  }
  const [first, second] = [closure('first', Date.now() - DAY_MS, 1), closure('second', Date.now(), given.daysAhead)]
  const visits = [first, second].flatMap(({ cancelled_appointments, created_at }) =>
    cancelled_appointments.items.map(({ id, starts_at }) => ({
      id,
      starts_at,
      ends_at: starts_at,
      status: 'cancelled',
      created_at: iso(Date.parse(created_at ?? '') - DAY_MS),
      caller_number: '+15035550141',
    })),
  )
  // No talk, but the copy of the second text.
  const lastContactAt = vi.fn<KivoBridge['messages']['lastContactAt']>(async (phones, _since, about) =>
    Object.fromEntries(phones.map((phone) => [phone, about?.length ? Date.now() : 0])),
  )
  playKivo({
    bulkTexts: { list: async () => ({ available: true, items: [second, first] }) },
    lines: {
      getSchedulingAppointments: async () => visits as never,
      getScheduling: async () => ({ data: { timezone: 'UTC', weekly_hours: [] } }) as never,
    },
    schedule: { formsBookings: async () => [] },
    people: { pastOwners: async () => [] },
    messages: {
      listDecrypted: async () => [{ direction: 'outbound', status: 'delivered', created_at: Date.now() }] as never,
      lastContactAt,
    },
  })
  const { result } = renderHook(() => useLeftOut([{ id: 'front' }] as KnownLine[]))
  // On the same day the first group is expected to be missing, which is also so before anything
  // has loaded. Waiting for both questions, and then for their answers to be rendered, keeps that
  // case from passing too early.
  await waitFor(() => expect(lastContactAt).toHaveBeenCalledTimes(2))
  await act(async () => {})
  await waitFor(() =>
    expect(result.current.groups.find(({ ids }) => ids.includes('first'))?.phones).toEqual(given.names),
  )
})

test('a paused group text is listed for a week, and longer while a visit that it cancelled is ahead', async () => {
  // Without `visitIn` the text cancelled nothing. A negative one is a visit that is over.
  // `remaining` has to be above 0, or a paused text isn't listed.
  const text = (id: string, daysAgo: number, visitIn?: number) => ({
    id,
    status: 'paused',
    remaining: 3,
    created_at: new Date(Date.now() - daysAgo * DAY_MS).toISOString(),
    cancelled_appointments: {
      count: visitIn ? 1 : 0,
      items: visitIn ? [{ id: 'visit', starts_at: new Date(Date.now() + visitIn * DAY_MS).toISOString() }] : [],
    },
  })
  // At one day, “new” is within the week. The others are past it at eight days, and of these only
  // “visit ahead” has a visit still to come.
  const items = [text('new', 1), text('old', 8), text('visit ahead', 8, 7), text('visit over', 8, -1)]
  playKivo({ bulkTexts: { list: async () => ({ available: true, items: items as unknown as BulkText[] }) } })
  const { result } = renderHook(() => useLeftOut([]))
  await waitFor(() => expect(result.current.paused.map(({ id }) => id)).toEqual(['new', 'visit ahead']))
})
