/*
 * Checks through a faked bridge which visits `useVisitsOf` finds across its recent and earlier
 * reads, and which it reports as unreadable.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { KnownLine, LineAppointment } from '#shared/lines/lines.ts'
import { addDay, dayOf } from '#shared/time/day.ts'

import { useVisitsOf } from './useStoryInput.ts'

afterEach(() => vi.unstubAllGlobals())

const LINES = [{ id: 'front' }] as KnownLine[]
/**
 * Created once, so the hook's memo sees the same references at each render.
 */
const [NOBODY, wasTheirs]: [never[], () => boolean] = [[], () => true]

// The recent read starts at day -180, and the first earlier one covers -543 to -179, so -180 comes
// twice and must appear once. The next, -908 to -544, is empty, yet reading must go on to reach
// -1200.
test('a client’s visits of past years are found, also from before a year in which nobody came', async () => {
  // The first lies where the recent read and the one of earlier years meet.
  const days = [-180, -181, -400, -1200].map((offset) => addDay(dayOf(Date.now()), offset))
  const visits = days.map((day): LineAppointment => ({
    id: day,
    line_id: 'front',
    starts_at: `${day}T18:00:00Z`,
    ends_at: `${day}T19:00:00Z`,
    status: 'booked',
    caller_name: null,
    caller_number: '+15035550142',
    action_line_id: null,
  }))
  playKivo({
    lines: {
      // The ids are ISO days, so comparing them as text follows the calendar, with both ends
      // included.
      getSchedulingAppointments: async (_line, { from = '', to = '' } = {}) =>
        visits.filter(({ id }) => from <= String(id) && String(id) <= to),
    },
    schedule: { formsBookings: async () => [] },
  })
  const { result } = renderHook(() => useVisitsOf(wasTheirs, LINES, NOBODY))
  await waitFor(() => expect(result.current.visits.map(({ id }) => id)).toEqual(days))
})

test('a visit on a colleague’s line may be anybody’s', async () => {
  const day = addDay(dayOf(Date.now()), 1)
  const visit = {
    id: 'v',
    line_id: 'front',
    starts_at: `${day}T18:00:00Z`,
    ends_at: `${day}T19:00:00Z`,
    status: 'booked',
    caller_shut: true as const,
    caller_name: null,
    caller_number: null,
    action_line_id: null,
  }
  // Earlier reads end before today and get nothing, so their loop stops after two empty years.
  playKivo({
    lines: { getSchedulingAppointments: async (_line, { to = '' } = {}) => (day <= to ? [visit] : []) },
    schedule: { formsBookings: async () => [] },
  })
  // No number matches here, yet the visit must still be reported.
  const { result } = renderHook(() => useVisitsOf(() => false, LINES, NOBODY))
  await waitFor(() => expect(result.current.unreadable).toMatchObject([{ id: 'v' }]))
})
