/*
 * Runs the expiry hook on fake timers and a stubbed `lockNow`, inside antd's `App`, which supplies
 * the notifications. The cases cover the normal course, an end too far off for a timer, and a
 * clock that jumps.
 */
import { act, renderHook } from '@testing-library/react'
import { App } from 'antd'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { useSessionExpiryWarning } from './useSessionExpiryWarning.ts'

const MINUTE = 60_000
const lockNow = vi.fn<() => Promise<void>>(async () => {})
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const shown = () => document.body.textContent ?? ''

beforeEach(() => {
  // The clock starts at 0, so an `expiresAt` of `5 * MINUTE` ends five minutes into the test.
  vi.useFakeTimers({ now: 0 })
  vi.stubGlobal('kivo', { session: { lockNow } })
  lockNow.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const warned = (expiresAt: number) =>
  renderHook(({ locked }) => useSessionExpiryWarning(expiresAt, locked), {
    wrapper: App,
    initialProps: { locked: false },
  })

test('the end of a session is announced twice, then locks; an earlier lock cancels that', async () => {
  const { rerender } = warned(5 * MINUTE)
  await pass(100)
  expect(shown()).toContain('Your sign-in ends in 5 minutes')
  await pass(4 * MINUTE)
  expect(shown()).toContain('Your sign-in ends in about a minute')
  rerender({ locked: true })
  await pass(2 * MINUTE)
  expect(lockNow).not.toHaveBeenCalled()
  // About six minutes have passed, so the effect finds the end behind it and locks at once.
  rerender({ locked: false })
  expect(lockNow).toHaveBeenCalledOnce()
})

test('an end that is further away than timers reach locks nothing', async () => {
  // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 a timer can take.
  warned(30 * 24 * 60 * MINUTE)
  await pass(MINUTE)
  expect(lockNow).not.toHaveBeenCalled()
})

test('an end that passed while the computer slept locks within a minute', async () => {
  warned(60 * MINUTE)
  // Moves the clock without firing timers, as a sleep does; the regular check then notices.
  vi.setSystemTime(90 * MINUTE)
  await pass(MINUTE)
  expect(lockNow).toHaveBeenCalledOnce()
})
