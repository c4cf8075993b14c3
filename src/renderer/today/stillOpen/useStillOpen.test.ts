/*
 * Walks one client's text through three weeks and checks when it counts as still open. The clock
 * is moved by hand, day by day from a Friday, and on some days somebody also touches the page.
 * Days 5 to 9 are closed for the practice, days 10 to 14 are blocked in the calendar.
 */
import { fireEvent, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { useInputWatch } from '#renderer/data/kept/presence.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { DAY_MS, dayOf } from '#shared/time/day.ts'

import { useStillOpen } from './useStillOpen.ts'

const ZONE = new Intl.DateTimeFormat().resolvedOptions().timeZone

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('what was read before a week off is still open after it, also if somebody looked in, and not for ever', async () => {
  const friday = new Date(2027, 0, 8, 17).getTime()
  // Only Date is faked. Real timers have to go on, or waitFor would never poll again.
  vi.useFakeTimers({ now: friday, toFake: ['Date'] })
  const text = {
    id: 'text',
    line_id: 'front',
    phone: '+15035550141',
    texts: [{ body: 'Can we talk on Monday?', at: friday }],
    created_at: friday,
  }
  const dates = (days: number[]) => days.map((day) => dayOf(friday + day * DAY_MS))
  const closed = dates([5, 6, 7, 8, 9]).map((date) => ({ date }))
  const calendar = { timezone: ZONE, blocked_dates: dates([10, 11, 12, 13, 14]) }
  playKivo({
    lineControls: {
      hours: async () => ({ hours: { timezone: ZONE, weekly: {}, closed_days: closed } }) as never,
    },
    lines: {
      list: async () => [{ id: 'front', mine: true }, { id: 'fax', mine: true }, { id: 'colleague’s' }] as never,
      getScheduling: async (id) =>
        ({ form_id: id === 'fax' ? null : 'f', data: id === 'front' ? calendar : {} }) as never,
    },
    messages: {
      // The text is returned only if the question reaches back before that Friday at 17:00, so the
      // time that is asked for decides the outcome.
      openedSince: async (since) => (since < friday ? [text] : []),
      answered: async () => ({ [text.id]: false }),
    },
    people: { pastOwners: async () => [] },
    session: { noteInput: async () => {} },
  })
  const { result, rerender } = renderHook(
    (now: number) => {
      useInputWatch()
      return useStillOpen({ admin: true, knownLines: [] }, now, [])
    },
    { initialProps: friday },
  )
  const isOpen = () => result.current.length === 1
  // The clock moves before the rerender, so that code that reads Date.now() and code that gets now
  // as an argument see the same day.
  const passes = (day: number) => {
    vi.setSystemTime(friday + day * DAY_MS)
    rerender(friday + day * DAY_MS)
  }
  // A pointer press on top of the new day marks it as one on which somebody was here. Days that
  // merely pass have none.
  const works = (day: number) => {
    passes(day)
    fireEvent.pointerDown(document.body)
  }
  works(0)
  for (const day of [1, 2, 3, 4]) passes(day)
  // Somebody looks in while the practice is closed, or during their time off.
  for (const day of [5, 6, 7, 8, 9, 10, 11, 12, 13, 14]) works(day)
  works(15)
  await waitFor(() => expect(isOpen()).toBe(true))
  // Five more days of work after the return, and the text is expected to be gone.
  for (const day of [16, 17, 18, 19, 20]) works(day)
  await waitFor(() => expect(isOpen()).toBe(false))
})
