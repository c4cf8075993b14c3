/*
 * Checks with fake timers when useTypedPassword empties its value.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'

import { useTypedPassword } from './useTypedPassword.ts'

test('a typed password leaves the field after a minute without a key, or soon after the window has lost the focus', () => {
  vi.useFakeTimers()
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => {
    vi.useRealTimers()
    hasFocus.mockRestore()
  })
  const { result } = renderHook(() => useTypedPassword())
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
  const type = (text: string) => act(() => result.current[1](text))
  type('corr')
  // The second text comes at 59 s and starts a new minute, so the password is still there at 118 s
  // and gone at 119 s.
  pass(59_000)
  type('correct')
  pass(59_000)
  expect(result.current[0]).toBe('correct')
  pass(1000)
  expect(result.current[0]).toBe('')

  for (const [isBack, left] of [
    [true, 'horse'],
    [false, ''],
  ] as const) {
    type('horse')
    // The hook asks for the focus when its timer ends, not at the blur, so this value decides what
    // is left a second later.
    hasFocus.mockReturnValue(isBack)
    window.dispatchEvent(new Event('blur'))
    pass(1000)
    expect(result.current[0]).toBe(left)
  }
})
