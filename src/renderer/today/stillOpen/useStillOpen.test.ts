import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { useStillOpen } from './useStillOpen.ts'

afterEach(() => void vi.unstubAllGlobals())

test('what was read before a week off is still open after it, and not for ever', async () => {
  const friday = new Date(2027, 0, 8, 17).getTime()
  const text = {
    id: 'text',
    line_id: 'front',
    phone: '+15035550141',
    body: 'Can we talk on Monday?',
    created_at: friday,
  }
  const asked: number[] = []
  playKivo({
    messages: {
      openedSince: async (since) => {
        asked.push(since)
        return since < friday ? [text] : []
      },
      lastContactAt: async () => ({ [text.phone]: 0 }),
    },
    people: { pastOwners: async () => [] },
  })
  const { result, rerender } = renderHook((now: number) => useStillOpen({ admin: true, knownLines: [] }, now, []), {
    initialProps: friday,
  })
  const isOpen = () => result.current.length === 1
  await waitFor(() => expect(isOpen()).toBe(true))
  rerender(friday + 9 * DAY_MS)
  await waitFor(() => expect(asked).toHaveLength(2))
  await waitFor(() => expect(isOpen()).toBe(true))
  for (const day of [10, 11, 12, 13, 14, 15]) rerender(friday + day * DAY_MS)
  await waitFor(() => expect(isOpen()).toBe(false))
})
