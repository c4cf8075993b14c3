/*
 * Tests the two timer hooks on a fake clock, which moves only when a test moves it.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { useNow } from './useNow.ts'
import { usePolling } from './usePolling.ts'

// Half a minute before 23:59, so that the next minute and midnight are both close.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 2, 23, 58, 30) })
})
afterEach(() => {
  vi.useRealTimers()
})
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms).then(() => {}))

test('a slow or failing run delays the next one and never ends the chain', async () => {
  const takes = [2500, 0, 0]
  const work = vi.fn<() => Promise<void>>(async () => {
    await new Promise((done) => setTimeout(done, takes.shift()))
    throw new Error('offline')
  })
  const { unmount } = renderHook(() => usePolling(work, 1000))
  // The first run starts at 1000 ms and fails at 3500, so the next is due at 4500. At 3400 there
  // is still one call, at 4600 there are two.
  await pass(3400)
  expect(work).toHaveBeenCalledTimes(1)
  await pass(1200)
  expect(work).toHaveBeenCalledTimes(2)
  unmount()
  await pass(5000)
  expect(work).toHaveBeenCalledTimes(2)
})

test('now moves with the minute, the day at midnight', async () => {
  const minute = renderHook(() => useNow())
  const day = renderHook(() => useNow('day'))
  expect(minute.result.current).toEqual(new Date(2026, 0, 2, 23, 58))
  await pass(30_000)
  expect([minute.result.current, day.result.current]).toEqual([new Date(2026, 0, 2, 23, 59), new Date(2026, 0, 2)])
  await pass(60_000)
  expect(day.result.current).toEqual(new Date(2026, 0, 3))

  // Timers stand still while the computer sleeps.
  vi.setSystemTime(new Date(2026, 0, 4, 8, 30))
  // Setting the clock fires no timer. The key press finds the time for the next look, 00:01 on the
  // 3rd, long past and reads the clock again.
  act(() => void window.dispatchEvent(new Event('keydown')))
  expect(day.result.current).toEqual(new Date(2026, 0, 4))
})
