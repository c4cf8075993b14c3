/*
 * Checks the lists of useUnreached against a played bridge: refused texts filtered by line,
 * absences with the number of people to call, and paused group texts. Each case left out differs
 * from a listed one in the detail that rules it out. Both tests wait for the first load, and the
 * second then marks an absence as done and expects it gone without another load.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { useUnreached } from './useUnreached.ts'

afterEach(() => void vi.unstubAllGlobals())

test('texts of a given-up line are listed for whoever has them, and those of colleagues’ lines aren’t', async () => {
  const text = (line_id: string) => ({ ids: [line_id], line_id, body: 'At five', created_at: 1, phones: ['+1503'] })
  playKivo({
    messages: { unreachedByTexts: async () => ['mine', 'given up', 'hidden', 'colleague’s'].map(text) },
    bulkTexts: { list: async () => ({ available: true, items: [] }) },
  })
  // A line that is gone but released keeps its texts in the list, while one that is merely gone is
  // treated like a colleague's. This holds for somebody who isn't an admin.
  const knownLines = [
    { id: 'mine' },
    { id: 'given up', gone: true, released: true },
    { id: 'hidden', gone: true },
    { id: 'colleague’s', mine: false },
  ] as KnownLine[]
  const { result } = renderHook(() => useUnreached({ admin: false, knownLines }))
  await waitFor(() => expect(result.current.refused.map(({ line_id }) => line_id)).toEqual(['mine', 'given up']))
})

test('whom to call about an absence is listed for two weeks from the start of the sending, until it is done', async () => {
  // By default two people are left to call: 1 opted out and 1 without a number. The 3 duplicates
  // and 4 unavailable ones don't add to that, hence the 2 expected below.
  const groupText = (id: string, more: object = {}) => ({
    id,
    moment: 'office_closed',
    status: 'done',
    send_at: new Date(Date.now() - DAY_MS).toISOString(),
    counts: { sent: 6, failed: 0 },
    cancelled_appointments: { count: 8, items: [] },
    skipped_reasons: { opted_out: 1, no_number: 1, duplicates: 3, unavailable: 4 },
    remaining: 0,
    ...more,
  })
  // "everybody was told" has duplicates alone and comes to 0 calls, "late" isn't an absence,
  // "waits" is still scheduled although its send_at has passed, and 21 days is beyond the two
  // weeks. "paused" belongs in the other list, with 3 texts remaining.
  const items = [
    groupText('closed'),
    groupText('everybody was told', { skipped_reasons: { duplicates: 1 } }),
    groupText('late', { moment: 'running_late' }),
    groupText('waits', { status: 'scheduled', counts: { sent: 0, failed: 0 }, cancelled_appointments: { count: 0 } }),
    groupText('three weeks ago', { send_at: new Date(Date.now() - 21 * DAY_MS).toISOString() }),
    groupText('paused', { moment: 'other', status: 'paused', remaining: 3 }),
  ]
  playKivo({
    messages: { unreachedByTexts: async () => [] },
    bulkTexts: { list: async () => ({ available: true, items: items as never }) },
  })
  const { result } = renderHook(() => useUnreached({ admin: true, knownLines: [] }))
  await waitFor(() =>
    expect(result.current.absences.map(({ item, toCall }) => [item.id, toCall])).toEqual([['closed', 2]]),
  )
  expect(result.current.paused.map(({ id }) => id)).toEqual(['paused'])
  act(() => result.current.markAbsenceDone('closed'))
  expect(result.current.absences).toEqual([])
})
