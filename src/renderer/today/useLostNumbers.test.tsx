/*
 * Checks which numbers useLostNumbers lists and in what order, with the whole bridge replaced by
 * playKivo. Moved numbers, phone lines and a fax number each bring a case that belongs in the
 * list, and the first two also bring cases that don't. The hook loads asynchronously, so the first
 * expectation waits; the one after onSeen follows at once, because marking as seen changes a local
 * store.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { useLostNumbers } from './useLostNumbers.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a number that moved away without anybody’s answer is told until someone has seen it', async () => {
  const moved = (id: string, daysAgo = 7) => ({
    id,
    kind: 'voice',
    displayName: id,
    number: '+15035550111',
    movedAwayAt: new Date(Date.now() - daysAgo * DAY_MS).toISOString(),
    portOutId: id,
  })
  // An id missing from this map gets a failed reply from `get`, which is how "unreadable" stays in
  // the list: an unknown answer counts as lost.
  const answers = new Map([
    ['unanswered', { ok: true, value: { stage: 'moved', answer: null } }],
    ['confirmed', { ok: true, value: { stage: 'moved', answer: { value: 'mine' } } }],
  ])
  playKivo({
    portOut: {
      movedAway: async () =>
        ({
          ok: true,
          value: [...answers.keys(), 'unreadable'].map((id) => moved(id)).concat(moved('old', 99)),
        }) as never,
      get: async (id) => (answers.get(id) ?? { ok: false, status: 0, message: '' }) as never,
    },
    fax: {
      numbers: async () =>
        ({ status: 'ok', numbers: [{ id: 'fax', portOut: { id: 'p', stage: 'confirmed' } }], released: [] }) as never,
    },
    lineControls: {
      all: async () =>
        [null, '2027-01-04T10:00:00Z'].map((confirmed_at, index) => ({
          id: `line${index}`,
          display_name: `Line ${index}`,
          port_out: { id: 'p', stage: 'moving', confirmed_at },
        })) as never,
    },
  })
  const { result } = renderHook(() => useLostNumbers(true))
  const ids = () => result.current.map(({ id }) => id)
  // "confirmed" drops out by its answer, "old" by its 99 days, and "line1" by its confirmed_at.
  await waitFor(() => expect(ids()).toEqual(['unanswered', 'unreadable', 'line0', 'fax']))
  act(() => result.current[0]?.onSeen?.())
  expect(ids()).toEqual(['unreadable', 'line0', 'fax'])
})
