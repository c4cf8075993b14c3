/*
 * Checks, on fake time, that the hook stays false through steady typing and turns true after a gap
 * of 1500 ms.
 */
import { act, fireEvent, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'

import { useTypingPaused } from './useTypingPaused.ts'

test('someone who is typing when the lock appears has to pause before its field takes the focus', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const type = () => fireEvent.keyDown(document.body, { key: 'a' })
  type()
  const { result } = renderHook(useTypingPaused)
  for (let keys = 0; keys < 10; keys += 1) {
    act(() => void vi.advanceTimersByTime(400))
    type()
  }
  expect(result.current).toBe(false)
  act(() => void vi.advanceTimersByTime(1600))
  // The poll ended once it turned true, so this late key no longer counts.
  type()
  expect(result.current).toBe(true)
  // Clears the key time, which the module keeps between tests.
  fireEvent.pointerDown(document.body)
})
