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
  vi.useFakeTimers({ now: friday, toFake: ['Date'] })
  const text = {
    id: 'text',
    line_id: 'front',
    phone: '+15035550141',
    body: 'Can we talk on Monday?',
    created_at: friday,
  }
  const closed = [5, 6, 7, 8, 9].map((day) => ({ date: dayOf(friday + day * DAY_MS) }))
  playKivo({
    lineControls: {
      hours: async () => ({ hours: { timezone: ZONE, weekly: {}, closed_days: closed } }) as never,
    },
    messages: {
      openedSince: async (since) => (since < friday ? [text] : []),
      lastContactAt: async () => ({ [text.phone]: 0 }),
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
  const passes = (day: number) => {
    vi.setSystemTime(friday + day * DAY_MS)
    rerender(friday + day * DAY_MS)
  }
  const works = (day: number) => {
    passes(day)
    fireEvent.pointerDown(document.body)
  }
  works(0)
  for (const day of [1, 2, 3, 4]) passes(day)
  // Somebody looks in while the practice is closed.
  for (const day of [5, 6, 7, 8, 9]) works(day)
  works(10)
  await waitFor(() => expect(isOpen()).toBe(true))
  for (const day of [11, 12, 13, 14, 15]) works(day)
  await waitFor(() => expect(isOpen()).toBe(false))
})
