import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createReachability } from './reachability.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  { why: 'without an answer', fails: () => Promise.reject(new Error('ECONNREFUSED')) },
  { why: 'with a gateway’s answer', fails: () => Promise.resolve({ status: 503, data: null }) },
])('an outage $why is noticed to be over although nobody uses Kivo', async ({ fails }) => {
  let isUp = false
  const told = { asked: 0, isBack: 0 }
  const { watch } = createReachability({
    ask: () => {
      told.asked += 1
      return isUp ? Promise.resolve({ status: 401, data: null }) : fails()
    },
    isBack: () => void (told.isBack += 1),
  })
  await watch(Promise.resolve({ status: 503, data: { error: { code: 'FAX_NOT_CONFIGURED' } } }))
  await watch(fails()).catch(() => {})
  await vi.advanceTimersByTimeAsync(600_000)
  expect(told.isBack).toBe(0)

  isUp = true
  await vi.advanceTimersByTimeAsync(5000)
  const { asked } = told
  await vi.advanceTimersByTimeAsync(60_000)
  expect(told).toEqual({ asked, isBack: 1 })
})
