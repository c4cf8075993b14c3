/*
 * Checks that a number given before it changed hands leads to the client's present number, while
 * one given later stays as it is.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { usePhoneNow } from './usePastOwners.ts'

afterEach(() => vi.unstubAllGlobals())

test('a number that a client gave goes on leading to that client, once somebody else has it', async () => {
  const [old, now] = ['+15035550201', '+15035550211']
  const until = Date.parse('2026-03-04T18:00:00Z')
  const anna = { phone: old, until, personId: 'anna', name: 'Anna', phoneNow: now, shared: false }
  playKivo({ people: { pastOwners: async () => [anna] } })
  // The handover is on 4 March: the first number was given on the 1st, the second on the 5th. The
  // last case has no number.
  const { result } = renderHook(() => [
    usePhoneNow('(503) 555-0201', '2026-03-01T18:00:00Z', null),
    usePhoneNow(old, '2026-03-05T18:00:00Z', null),
    usePhoneNow(null, null, null),
  ])
  await waitFor(() => expect(result.current).toEqual([now, old, '']))
})
