/*
 * Checks how the hook turns a changing list of numbers into lookups, by holding back each answer
 * and releasing them out of order. A second test covers sample names, which replace the lookup
 * altogether.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { ShowcaseContext } from '#renderer/data/kept/showcase.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { useContactNames } from './useContactNames.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('names follow the latest numbers, and the same numbers cause no new request', async () => {
  const answers: ((names: Record<string, string>) => void)[] = []
  const batchLookupNames = vi.fn<(phones: string[]) => Promise<Record<string, string>>>(
    () => new Promise((answer) => answers.push(answer)),
  )
  playKivo({ contacts: { batchLookupNames } })
  const { result, rerender } = renderHook((phones: (string | null)[]) => useContactNames(phones), {
    initialProps: ['+1b', '+1a', null, '+1a'],
  })
  rerender(['+1a', '+1b'])
  // Null and the duplicate are dropped and the rest sorted, so both renders ask for the same list.
  expect(batchLookupNames.mock.calls).toEqual([[['+1a', '+1b']]])

  rerender(['+1c'])
  act(() => tellPages('kivo-contacts-changed', null))
  // This request began before the contacts changed, so its answer must not be the last word: a
  // third request has to follow.
  answers[1]?.({ '+1c': 'Old name' })
  await waitFor(() => expect(batchLookupNames).toHaveBeenCalledTimes(3))
  answers[2]?.({ '+1c': 'Cleo' })
  // The answer for the former numbers comes last and must not replace Cleo.
  answers[0]?.({ '+1a': 'Ana' })
  await waitFor(() => expect(result.current).toEqual({ '+1c': 'Cleo' }))

  rerender([])
  expect([result.current, batchLookupNames.mock.calls.length]).toEqual([{}, 3])
})

test('a demonstration shows its own names and asks nothing', () => {
  // With no `contacts` on the bridge, a lookup would have nothing to call.
  vi.stubGlobal('kivo', {})
  const sample = { names: { '(555) 010-2030': 'Ana' }, texts: {}, appointments: {}, statuses: {} }
  const { result } = renderHook(() => useContactNames(['+15550102030', '+15550102031']), {
    wrapper: ({ children }) => <ShowcaseContext value={sample}>{children}</ShowcaseContext>,
  })
  expect(result.current).toEqual({ '+15550102030': 'Ana' })
})
