import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { schedulingConfigFrom } from '#shared/schedule/booking.ts'

import { scheduleNeeds } from './scheduleNeeds.ts'
import { march, testAppointment, testBooking } from './testSchedule.ts'

beforeEach(() => void vi.useFakeTimers({ now: march(3), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('whoever takes open time away reads who comes all the same, and where clients can still book', async () => {
  const monday = { form_id: 'form', enabled: true, notify_line_id: null }
  const data = { weekly_hours: [{ day: 1, start_time: '09:00', end_time: '17:00' }], timezone: 'UTC' }
  const calendars: Record<string, object> = {
    Own: { ...monday, data: { ...data, clinician_subs: ['dana', 'sam'] } },
    Practice: { ...monday, data, hours_source: 'practice' },
    Off: { ...monday, data: { ...data, blocked_dates: ['2026-03-09'] } },
  }
  const utc = (day: number, hour: number) => Date.UTC(2026, 2, day, hour)
  const visits: Record<string, ReturnType<typeof testAppointment>[]> = {
    Own: [
      testAppointment('a', utc(9, 9), utc(9, 10), { clinician_sub: 'dana' }),
      testAppointment('b', utc(10, 9), utc(10, 10)),
    ],
    // Before, in and after a lunch break.
    Practice: [11, 12, 13].map((hour) => testAppointment(`${hour}`, utc(11, hour), utc(11, hour + 1))),
    Off: [testAppointment('c', utc(9, 12), utc(9, 13))],
  }
  const hours: PracticeHours = {
    timezone: 'UTC',
    weekly: {
      wed: [
        { start: '09:00', end: '12:00' },
        { start: '13:00', end: '17:00' },
      ],
    },
    closed_days: [{ date: '2026-03-09' }],
  }
  const updateScheduling = vi.fn<typeof window.kivo.lines.updateScheduling>(async () => ({ ok: true, data: null }))
  playKivo({
    lines: {
      list: async () => Object.keys(calendars).map((id) => ({ id, display_name: id })) as never,
      getScheduling: async (id) => calendars[id] as never,
      getSchedulingAppointments: async (id) => visits[id] ?? [],
      updateScheduling,
      listSendableLinks: async () => [],
    },
    lineControls: {
      hours: async () => ({ hours }),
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
  const textsOf = async (thing: Parameters<typeof scheduleNeeds>[0]) =>
    (await scheduleNeeds(thing)).map(({ text }) => text)
  expect(await textsOf({ kind: 'practiceHours', id: '', hours })).toEqual([
    '3 visits on Mon, Mar 9 are outside the open hours, and stay booked.',
    '1 visit on Wed, Mar 11 is outside the open hours, and stays booked.',
    'Clients can still book Own on Mon, Mar 9: it has hours of its own.',
    'Clients can also book Own outside these hours: it has its own.',
    'Clients can also book Off outside these hours: it has its own.',
  ])
  expect(await textsOf({ kind: 'calendarHours', id: '', lineId: 'Practice' })).toEqual([
    '1 visit on Wed, Mar 11 is outside the open hours, and stays booked.',
  ])
  // Dana's own calendar, who is also booked on another.
  expect(await textsOf({ kind: 'calendarHours', id: '', lineId: 'Off' })).toEqual([
    '2 visits on Mon, Mar 9 are outside the open hours, and stay booked.',
    'Clients can still book dana on Own on Mon, Mar 9.',
  ])
  // Its hours were made its own after the practice had closed the day.
  expect(await textsOf({ kind: 'calendarHours', id: '', lineId: 'Own' })).toEqual([
    '1 visit on Tue, Mar 10 is outside the open hours, and stays booked.',
    'The practice is closed on Mon, Mar 9, and clients can still book here.',
  ])
  const config = schedulingConfigFrom({ ...data, blocked_dates: ['2026-03-09'] })
  expect(await textsOf({ kind: 'pageHours', id: '', formName: 'Intake', config })).toEqual([
    '1 visit on Mon, Mar 9 is outside the open hours, and stays booked.',
  ])
  expect(await textsOf({ kind: 'pageHours', id: '', formName: 'Other', config })).toEqual([])

  expect(await textsOf({ kind: 'form', id: '', deletedName: 'Intake' })).toEqual([
    expect.stringMatching(/^Clients booked 1 upcoming visit with it/),
  ])
  expect(await textsOf({ kind: 'reopenedDays', id: '', days: ['2026-03-09'] })).toEqual([
    'Off still has time off on Mon, Mar 9, so nobody can book it then.',
  ])

  const fixes = (await scheduleNeeds({ kind: 'practiceHours', id: '', hours })).flatMap(({ fix }) => fix ?? [])
  await Promise.all(fixes.map((fix) => fix.run()))
  expect(updateScheduling).toHaveBeenCalledExactlyOnceWith(
    'Own',
    expect.objectContaining({ blocked_dates: ['2026-03-09'] }),
  )
})

test('whoever removes a colleague reads of the visits on that person’s own line, which name no clinician', async () => {
  const weekly_hours = [{ day: 1, start_time: '09:00', end_time: '17:00' }]
  playKivo({
    lines: {
      list: async () => ['Sam', 'Front desk'].map((id) => ({ id, display_name: id })) as never,
      getScheduling: async () => ({ form_id: 'form', enabled: true, notify_line_id: null, data: { weekly_hours } }),
      getSchedulingAppointments: async (id) => [testAppointment(id, march(9, 9), march(9, 10))],
    },
    lineControls: { all: async () => [{ id: 'Sam', owner: { kind: 'person', person_user_id: 'sam' } }] as never },
    schedule: { formsBookings: async () => [] },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) },
  })
  const needs = await scheduleNeeds({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })
  expect(needs.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^Sam has 1 upcoming visit/),
    'Clients can still book visits with Sam on Sam.',
  ])
})

test('whoever removes a line reads that reminders still tell clients to call it', async () => {
  const reminders = { enabled: true, sms_text: 'See you at {time}. To change it, call 503.555.0111.', email_body: '' }
  const lines = ['+15035550110', '+15035550111'].map((telnyx_number) => ({ id: telnyx_number, telnyx_number }))
  playKivo({
    lineControls: { all: async () => lines as never },
    lines: { list: async () => [] },
    schedule: { formsBookings: async () => [] },
    messaging: { get: async () => ({ reminders }) as never },
  })
  const needs = lines.map(async ({ id }) => (await scheduleNeeds({ kind: 'line', id })).map(({ text }) => text))
  expect(await Promise.all(needs)).toEqual([[], ['Appointment reminders give this number.']])
})
