/*
 * Checks that useTeamMembers keeps its last good answer when a later read fails. The bridge is set
 * up so that the first users.list succeeds and later ones reject, while the line's own members
 * stay readable.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { useTeamMembers } from './useTeamMembers.ts'

afterEach(() => vi.unstubAllGlobals())

test('while the practice’s people can’t be read, the team keeps its names', async () => {
  const lee = { user_id: 'kivo:lee', email: 'lee@example.com', name: 'Lee Park', role: 'clinician' }
  const list = vi
    .fn<() => Promise<(typeof lee)[]>>()
    .mockResolvedValueOnce([lee])
    .mockRejectedValue(new Error('offline'))
  playKivo({
    users: { list },
    lines: {
      listMembers: async () => [
        { line_id: 'main', user_id: 'kivo:lee', role: 'member', invited_at: 0, can_read_messages: 1 },
      ],
    },
  })
  const { result } = renderHook(() => useTeamMembers([{ id: 'main', mine: true } as LineRecord], 'nora@example.com'))
  const names = () => result.current.members.map(({ name }) => name)
  await waitFor(() => expect(names()).toEqual(['Lee Park']))
  await act(() => reloadQueries(['teamChat']))
  // Proves that the reload did ask again and was rejected. Without it, the unchanged name below
  // could just be the first answer, never refreshed.
  expect(list).toHaveBeenCalledTimes(2)
  expect(names()).toEqual(['Lee Park'])
})
