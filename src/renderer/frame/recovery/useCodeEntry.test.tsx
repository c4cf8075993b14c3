/*
 * Checks for two hooks at once, code entry and device linking, that an accepted code counts only
 * in the session that sent it. Both wait on one promise, which the test settles by hand, so a
 * sign-out can be placed between sending and acceptance.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { useLinkRecovery } from '#renderer/frame/link/useLinkRecovery.ts'

import { useCodeEntry } from './useCodeEntry.ts'

afterEach(() => vi.unstubAllGlobals())

test.each([
  { when: 'at once', leaves: false, opened: 1 },
  { when: 'after the person signed out', leaves: true, opened: 0 },
])('a recovery code that is accepted $when opens the shell $opened times', async ({ leaves, opened }) => {
  let accept = () => {}
  const accepted = new Promise<{ ok: true; removed: number; kept: null }>((resolve) => {
    accept = () => resolve({ ok: true, removed: 0, kept: null })
  })
  const [onDone, onLinked] = [vi.fn<() => void>(), vi.fn<() => void>()]
  playKivo({ deviceLinks: { recover: () => accepted } })
  const { result: restore } = renderHook(() => useCodeEntry({ send: () => accepted, onDone }))
  const { result: link } = renderHook(() => useLinkRecovery(null, onLinked))
  // A separate step from submitting: `submit` reads the code of its own render, so the hooks must
  // render again first.
  act(() => {
    for (const { field } of [restore.current, link.current]) field.onChange('ABCD-EFGH-JKMN-PQRS')
  })
  await act(async () => link.current.askToConfirm())
  act(() => {
    restore.current.submit()
    link.current.link()
  })
  // Ends the session while both requests are still open.
  if (leaves) resetPage()
  await act(async () => accept())
  expect([onDone, onLinked].map(({ mock }) => mock.calls.length)).toEqual([opened, opened])
})
