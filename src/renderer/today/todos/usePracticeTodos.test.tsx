/*
 * Puts five approved devices in the store and checks which remain after a refresh, with the bridge
 * answering differently for each owner. The rows live in a store at module level, so the hook sees
 * what noteApproved adds from outside.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { noteApproved, refreshTodos, usePracticeTodos } from './usePracticeTodos.ts'

afterEach(() => void vi.unstubAllGlobals())

test('an approved device is shown until it is removed, wherever that happens', async () => {
  // Has no created_at, so the request can't be shown to be newer than the approval and is taken
  // for a leftover.
  const asked = (deviceId: string) => ({ id: deviceId, kind: 'link_request', data: { device_id: deviceId } })
  playKivo({
    practiceTodos: { list: async () => ({ available: true, items: [asked('lost')] }) as never },
    profile: { devices: async () => [{ device_id: 'mine' }] as never },
    users: { list: async () => ['sam', 'lee'].map((user_id) => ({ user_id })) as never },
    // Lee's devices can't be read.
    team: { memberDevices: async (sub) => (sub === 'sam' ? [] : Promise.reject(new Error('403'))) },
  })
  const { result } = renderHook(() => usePracticeTodos())
  const devices = [
    ['mine', null],
    ['lost', null],
    ['sams', 'sam'],
    ['lees', 'lee'],
    ['gone', 'robin'],
  ] as const
  // Two own devices, one still listed; one colleague with no devices, one whose devices can't be
  // read, and one who is no longer among the users.
  act(() => {
    for (const [deviceId, requesterSub] of devices)
      noteApproved({
        id: deviceId,
        index: 0,
        title: '',
        detail: '',
        ownDevice: !requesterSub,
        requesterSub,
        deviceId,
        deviceLabel: 'computer',
      })
  })
  await act(refreshTodos)
  // The refresh doesn't wait for the device checks, hence waitFor. "lees" stays because a failed
  // check isn't proof of removal; "lost", "sams" and "gone" are hidden.
  await waitFor(() => expect(result.current.approved.map(({ id }) => id)).toEqual(['mine', 'lees']))
  expect(result.current.items, 'its earlier request doesn’t come back').toEqual([])
})
