/*
 * Runs the hook against a played bridge and checks which openings it reports, and with how many
 * people waiting. Each case of the table sets the waitlist, the time and the state of the line or
 * booking page; the body turns these into bridge answers, notes two openings and then renders the
 * hook. The answers and the openings must be in place before the render, because the hook reads
 * them from there.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import { noteWaitlistOpening } from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { BOOKING_WEEK } from '#shared/schedule/booking.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { useWaitlistOpenings } from './useWaitlistOpenings.ts'

// Globals that one case stubbed must not reach the next.
afterEach(() => void vi.unstubAllGlobals())

const entry = (id: string, status: string, onPage: boolean) => {
  // One date lies before the noted opening and one after it, so "offered before" means an earlier
  // time and "offered" means this one. "waiting" finds no date and gets null.
  const offered_at = { 'offered before': '2026-01-01T00:00:00Z', offered: '9999-01-01T00:00:00Z' }[status] ?? null
  return {
    id,
    status: status.split(' ')[0],
    line_id: onPage ? null : 'l',
    form_id: 'f',
    created_at: null,
    offered_at,
  } as WaitlistEntry
}

// In `gives`, undefined stands for no row at all, while 0 stands for a row for which nobody is
// newly waiting.
test.each([
  { why: 'only those who were offered no time yet count', list: ['waiting', 'offered'], gives: 1 },
  { why: 'no row once a colleague has offered it', list: ['offered before', 'offered'], gives: undefined },
  { why: 'whoever came too late for an earlier time may want this one', list: ['offered before'], gives: 0 },
  { why: 'no row for an empty waitlist', list: [], gives: undefined },
  { why: 'a waitlist that can’t be read isn’t an empty one', list: null, gives: undefined },
  { why: 'a time that has passed meanwhile isn’t offered', list: ['waiting'], opensIn: -1, gives: undefined },
  {
    why: 'a time that somebody has taken meanwhile isn’t offered',
    list: ['waiting'],
    available: false,
    gives: undefined,
  },
  { why: 'a line that was removed offers no time', list: ['waiting'], lines: [], gives: undefined },
  { why: 'a time on a booking page is offered', list: ['waiting'], onPage: true, gives: 1 },
  { why: 'but not while the practice is closed', list: ['waiting'], onPage: true, isClosed: true, gives: undefined },
  { why: 'nor once the page was taken down', list: ['waiting'], onPage: true, isPublished: false, gives: undefined },
])(
  '$why',
  async ({
    list,
    gives,
    opensIn = DAY_MS,
    available = true,
    onPage = false,
    isClosed = false,
    isPublished = true,
    lines = ['l'],
  }) => {
    const waitlist = async () => {
      if (!list) throw new Error('offline')
      return list.map((status, index) => entry(String(index), status, onPage))
    }
    // With -1 the time is a millisecond past before the hook first sees it.
    const start = new Date(Date.now() + opensIn).toISOString()
    const openTimes = async () => ({ closed: false, slots: [{ start, end: start, time: '', available }] })
    const calendar = { form_id: 'form', enabled: true, notify_line_id: null, data: { timezone: 'UTC' } }
    // Open around the clock on each day, so the hour at which the test runs can't change the
    // result.
    const weekly_hours = BOOKING_WEEK.map((day) => ({ day, start_time: '00:00', end_time: '24:00' }))
    const step = { type: 'scheduling', scheduling_config: { timezone: 'UTC', weekly_hours, slot_duration_minutes: 0 } }
    // The ISO string is in UTC, like the calendar's time zone, so its first ten characters name
    // the right day.
    const closed_days = isClosed ? [{ date: start.slice(0, 10) }] : []
    playKivo({
      schedule: { waitlist, openTimes },
      lines: {
        list: async () => lines.map((id) => ({ id })) as never,
        getScheduling: async () => calendar,
        listSendableLinks: async () => [],
      },
      forms: {
        list: async () => ({ forms: [{ form_id: 'f', is_enabled: isPublished }] }) as never,
        getConfig: async () => ({ form_spec: { elements: [step] } }) as never,
      },
      lineControls: { hours: async () => ({ hours: { timezone: 'UTC', weekly: {}, closed_days } }) },
    })
    noteWaitlistOpening(onPage ? FORMS_CALENDAR : 'l', Date.now(), start)
    // One that opens up later on another calendar takes nothing away.
    noteWaitlistOpening('other', Date.now(), start)
    const { result } = renderHook(() => useWaitlistOpenings(Date.now()))
    // Several cases expect no rows, which would also hold before anything has loaded.
    await waitFor(() => expect(result.current.loading).toBe(false))
    expect(result.current.rows.map(({ waiting }) => waiting)).toEqual(gives === undefined ? [] : [gives])
    // An empty list is truthy, so only null, where the read throws, expects a failure.
    expect(result.current.failed).toBe(!list)
  },
)
