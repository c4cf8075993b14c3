/*
 * Plays a made-up app bridge through playKivo, calls the methods of scheduleNeeds and compares the
 * sentences they return. The calendars, visits and lines are chosen so that some must be named and
 * others left out. Paths aren't compared. The first test also runs the offered fix and checks what
 * it writes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { Need } from '#renderer/data/needs/removable.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { scheduleNeeds } from './scheduleNeeds.ts'
import { march, testAppointment, testBooking } from './testSchedule.ts'

// The visits below fall on 9 and 10 March, so the clock must stand before them for them to count
// as ahead. Just Date is faked: real timers go on, and awaited code that waits on one still
// finishes.
beforeEach(() => void vi.useFakeTimers({ now: march(3), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('whoever closes a day or adds time off reads who comes all the same, and where clients can still book', async () => {
  const monday = { form_id: 'form', enabled: true, notify_line_id: null }
  const data = { weekly_hours: [{ day: 1, start_time: '09:00', end_time: '17:00' }], timezone: 'UTC' }
  // Monday 9 March differs on the three. Own opens by hours of its own, Practice follows the
  // practice’s hours, and Off has the day blocked already.
  const calendars: Record<string, object> = {
    Own: { ...monday, data: { ...data, clinician_subs: ['dana', 'sam'] } },
    Practice: { ...monday, data, hours_source: 'practice' },
    Off: { ...monday, data: { ...data, blocked_dates: ['2026-03-09'] } },
  }
  // Date.UTC counts months from 0, so 2 is March: utc(9, 14) is 14:00 UTC on 9 March.
  const utc = (day: number, hour: number) => Date.UTC(2026, 2, day, hour)
  // Visits a and c fall on the closed day. Visit b is a day later and must stay out of the counts.
  const visits: Record<string, ReturnType<typeof testAppointment>[]> = {
    Own: [
      testAppointment('a', utc(9, 9), utc(9, 10), { clinician_sub: 'dana' }),
      testAppointment('b', utc(10, 9), utc(10, 10)),
    ],
    Off: [testAppointment('c', utc(9, 12), utc(9, 13))],
  }
  const updateScheduling = vi.fn<typeof window.kivo.lines.updateScheduling>(async () => ({ ok: true, data: null }))
  playKivo({
    lines: {
      // The id doubles as the display name, so the sentences below can be read against the keys of
      // calendars.
      list: async () => Object.keys(calendars).map((id) => ({ id, display_name: id })) as never,
      getScheduling: async (id) => calendars[id] as never,
      getSchedulingAppointments: async (id) => visits[id] ?? [],
      updateScheduling,
      listSendableLinks: async () => [],
    },
    lineControls: {
      // Off is dana’s own line, and Own lists dana among its clinicians. That link is what lets
      // time off on Off bring up Own.
      all: async () =>
        Object.keys(calendars).map((id) => ({
          id,
          display_name: id,
          owner: id === 'Off' ? { kind: 'person', person_user_id: 'dana' } : null,
        })) as never,
    },
    users: { list: async () => ['dana', 'sam'].map((id) => ({ user_id: id, name: id })) as never },
    forms: { list: async () => ({ forms: [] }) as never },
    schedule: { formsBookings: async () => [testBooking('d', utc(9, 14))] },
    settings: { getSnapshot: async () => ({ practice: { timezone: 'UTC' } }) },
  })
  const days = ['2026-03-09']
  const textsOf = (needs: Need[] | undefined) => needs?.map(({ text }) => text)
  const closed = await scheduleNeeds.closedDays?.({ kind: 'closedDays', id: '', days })
  // Visits a, c and the form booking d make three. Practice isn’t named because it follows the
  // practice’s hours, and Off isn’t because it is shut that day.
  expect(textsOf(closed)).toEqual([
    '3 visits on Mon, Mar 9 stay booked.',
    'Clients can still book Own on Mon, Mar 9: it has hours of its own.',
  ])
  // Dana's own calendar, who is also booked on another.
  expect(textsOf(await scheduleNeeds.timeOff?.({ kind: 'timeOff', id: '', lineId: 'Off', days }))).toEqual([
    '2 visits on Mon, Mar 9 stay booked.',
    'Clients can still book dana on Own on Mon, Mar 9.',
  ])
  const onPage = { kind: 'pageTimeOff', id: '', days } as const
  // Just d was booked through a form, so one visit is left of the three. Another form name gives
  // an empty list.
  expect(textsOf(await scheduleNeeds.pageTimeOff?.({ ...onPage, formName: 'Intake' }))).toEqual([
    '1 visit on Mon, Mar 9 stays booked.',
  ])
  expect(await scheduleNeeds.pageTimeOff?.({ ...onPage, formName: 'Other' })).toEqual([])
  expect(textsOf(await scheduleNeeds.form?.({ kind: 'form', id: '', deletedName: 'Intake' }))).toEqual([
    expect.stringMatching(/^Clients booked 1 upcoming visit with it/),
  ])

  // A single call is expected, for Own and with the closed day, so no other calendar may have
  // carried a fix.
  for (const { fix } of closed ?? []) await fix?.run()
  expect(updateScheduling).toHaveBeenCalledExactlyOnceWith('Own', expect.objectContaining({ blocked_dates: days }))
})

test('whoever removes a colleague reads of the visits on that person’s own line, which name no clinician', async () => {
  const weekly_hours = [{ day: 1, start_time: '09:00', end_time: '17:00' }]
  playKivo({
    lines: {
      // Both lines have the same hours and one visit, and neither names a clinician. Only the
      // owner record ties the first line to the colleague, so the count must be 1 and not 2.
      list: async () => ['Sam', 'Front desk'].map((id) => ({ id, display_name: id })) as never,
      getScheduling: async () => ({ form_id: 'form', enabled: true, notify_line_id: null, data: { weekly_hours } }),
      getSchedulingAppointments: async (id) => [testAppointment(id, march(9, 9), march(9, 10))],
    },
    lineControls: { all: async () => [{ id: 'Sam', owner: { kind: 'person', person_user_id: 'sam' } }] as never },
    schedule: { formsBookings: async () => [] },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) },
  })
  const needs = await scheduleNeeds.colleague?.({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })
  expect(needs?.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^Sam has 1 upcoming visit/),
    'Clients can still book visits with Sam on Sam.',
  ])
})

test('whoever removes a line reads that reminders still tell clients to call it', async () => {
  // The text writes the number with dots and no country code, while the line holds it with a plus
  // and the code. The match has to see past that.
  const reminders = { enabled: true, sms_text: 'See you at {time}. To change it, call 503.555.0111.', email_body: '' }
  const lines = ['+15035550110', '+15035550111'].map((telnyx_number) => ({ id: telnyx_number, telnyx_number }))
  playKivo({
    lineControls: { all: async () => lines as never },
    lines: { list: async () => [] },
    schedule: { formsBookings: async () => [] },
    messaging: { get: async () => ({ reminders }) as never },
  })
  // The two numbers differ in their last digit alone, so the first line must get an empty list.
  const needs = lines.map(async ({ id }) => (await scheduleNeeds.line?.({ kind: 'line', id }))?.map(({ text }) => text))
  expect(await Promise.all(needs)).toEqual([[], ['Appointment reminders give this number.']])
})
