import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { scheduleNeeds } from './scheduleNeeds.ts'
import { march, testAppointment } from './testSchedule.ts'

beforeEach(() => void vi.useFakeTimers({ now: march(3), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('whoever closes the practice for a day reads who comes all the same, and where clients can still book', async () => {
  const monday = { form_id: 'form', enabled: true, notify_line_id: null }
  const data = { weekly_hours: [{ day: 1, start_time: '09:00', end_time: '17:00' }] }
  const calendars: Record<string, object> = {
    Own: { ...monday, data },
    Practice: { ...monday, data, hours_source: 'practice' },
    Off: { ...monday, data: { ...data, blocked_dates: ['2026-03-09'] } },
  }
  const visits = [testAppointment('a', march(9, 9), march(9, 10)), testAppointment('b', march(11, 9), march(11, 10))]
  playKivo({
    lines: {
      list: async () => Object.keys(calendars).map((id) => ({ id, display_name: id })) as never,
      getScheduling: async (id) => calendars[id] as never,
      getSchedulingAppointments: async (id) => (id === 'Own' ? visits : []),
    },
    schedule: { formsBookings: async () => [] },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) },
  })
  const needs = await scheduleNeeds({ kind: 'closedDays', id: '2026-03-09,2026-03-10' })
  expect(needs.map(({ text }) => text)).toEqual([
    '1 visit on Mon, Mar 9 stays booked.',
    expect.stringMatching(/^Clients can still book Own then/),
  ])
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
