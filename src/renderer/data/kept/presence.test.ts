/*
 * Drives the module-level input state of presence.ts with window events and pushed session events,
 * in an order where each step builds on the one before.
 */
import { fireEvent, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { useInputWatch, whenUsedSince } from './presence.ts'

test('only a moved mouse, a key or a clicked notice shows that somebody is there, and not the password that unlocks Kivo', () => {
  const kivo = playKivo({ session: { noteInput: async () => {} } })
  renderHook(() => useInputWatch())
  const move = (screenX: number) => fireEvent(window, new MouseEvent('pointermove', { screenX }))
  move(10)
  const [seen, cancelled] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const start = Date.now()
  // One millisecond past the first move, so that move doesn't count and both callbacks have to
  // wait.
  const soon = start + 1
  whenUsedSince(soon, seen)
  whenUsedSince(soon, cancelled)()
  // The page moved under a mouse that nobody touched.
  move(10)
  expect(seen).not.toHaveBeenCalled()
  fireEvent.keyDown(window, { key: 'a' })
  // The first key emptied the waiting set, so this one must not run the callback again.
  fireEvent.keyDown(window, { key: 'b' })
  expect([seen.mock.calls.length, cancelled.mock.calls.length]).toEqual([1, 0])

  kivo.push('session', 'onUnlocked', {}, false)
  const restored = vi.fn<() => void>()
  whenUsedSince(soon, restored)
  expect(restored).not.toHaveBeenCalled()
  fireEvent.keyDown(window, { key: 'c' })
  expect(restored).toHaveBeenCalledOnce()

  // Unlocking sets the last input back to 0, so only the notice can satisfy the next check.
  kivo.push('session', 'onUnlocked', {}, false)
  kivo.push('system', 'onNavigate', {}, '/messages')
  const opened = vi.fn<() => void>()
  whenUsedSince(start, opened)
  expect(opened).toHaveBeenCalledOnce()
})
