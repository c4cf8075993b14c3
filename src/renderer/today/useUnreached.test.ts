import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { KnownLine } from '#shared/lines/lines.ts'

import { useUnreached } from './useUnreached.ts'

afterEach(() => void vi.unstubAllGlobals())

test('texts of a given-up line are listed for whoever has them, and those of colleagues’ lines aren’t', async () => {
  const text = (line_id: string) => ({ ids: [line_id], line_id, body: 'At five', created_at: 1, phones: ['+1503'] })
  playKivo({
    messages: { unreachedByTexts: async () => ['mine', 'given up', 'hidden', 'colleague’s'].map(text) },
    bulkTexts: { list: async () => ({ available: true, items: [] }) },
  })
  const knownLines = [
    { id: 'mine' },
    { id: 'given up', gone: true, released: true },
    { id: 'hidden', gone: true },
    { id: 'colleague’s', mine: false },
  ] as KnownLine[]
  const { result } = renderHook(() => useUnreached({ admin: false, knownLines }))
  await waitFor(() => expect(result.current.groups.map(({ line_id }) => line_id)).toEqual(['mine', 'given up']))
})
