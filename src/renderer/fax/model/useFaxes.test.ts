/*
 * Tests the fax list against a scripted bridge: live pushes, reloads, older pages, a change shown
 * before its answer, and a practice switch. Each fax is named after its creation time, so the
 * expected ids also show the order, newest first. Answers that must come late are held back as
 * promises and released by hand, which lets a test fix the order in which reads and changes meet.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { FaxAnswer, FaxListResult, FaxRecord } from '#shared/practice/fax.ts'

import { loadOlderFaxes, reloadFaxes, saveDone, upsertFax, useFaxes, useOlderFaxes } from './useFaxes.ts'

afterEach(() => vi.unstubAllGlobals())

const fax = (createdAt: number) => ({ id: `f${createdAt}`, createdAt, done: false }) as FaxRecord
const listOf = (times: number[], nextCursor: string | null = null): FaxListResult => ({
  status: 'ok',
  items: times.map(fax),
  nextCursor,
  features: { contacts: true, labels: true, confirmation: true },
})

function later<Value>() {
  let resolve = (_value: Value) => {}
  const promise = new Promise<Value>((done) => (resolve = done))
  return { promise, resolve }
}

/**
 * Returns only after the first list answer is shown, so list has already been called and a cursor
 * for older pages is in place.
 */
async function shown(more: NonNullable<Parameters<typeof playKivo>[0]['fax']> = {}) {
  const list = vi.fn<() => Promise<FaxListResult>>(async () => listOf([5], 'next'))
  const { push } = playKivo({ fax: { list, ...more } })
  const { result, unmount } = renderHook(() => useFaxes())
  const expectIds = (...ids: string[]) => waitFor(() => expect(result.current.items.map(({ id }) => id)).toEqual(ids))
  await expectIds('f5')
  return { list, push, result, unmount, expectIds }
}

test('a fax that arrives during a read of the list survives that read’s older answer', async () => {
  const { list, push, expectIds } = await shown({ get: async () => ({ ok: true, fax: fax(9) }) })
  const old = later<FaxListResult>()
  // The next read hangs on the held answer, which will lack f9; the reads after it find both
  // faxes.
  list.mockReturnValueOnce(old.promise).mockResolvedValue(listOf([9, 5]))
  void reloadFaxes()
  // The push must come while the second read is under way, or that read's older answer would not
  // be put to the test.
  await waitFor(() => expect(list).toHaveBeenCalledTimes(2))
  push('fax', 'onChange', { kind: 'fax', faxId: 'f9', status: 'received' })
  await expectIds('f9', 'f5')
  await act(async () => old.resolve(listOf([5])))
  await waitFor(() => expect(list).toHaveBeenCalledTimes(3))
  await expectIds('f9', 'f5')
})

test('older pages survive a reload and a failed read, until the service lists everything without them', async () => {
  const { list, result, expectIds } = await shown({ listOlder: async () => listOf([2], 'last') })
  await act(loadOlderFaxes)
  await act(reloadFaxes)
  list.mockResolvedValue({ status: 'error', items: [], message: 'No.' })
  await act(reloadFaxes)
  // The reloaded first page came with the cursor "next", so "last" shows that the place reached in
  // the older pages was kept.
  await waitFor(() => expect(result.current).toMatchObject({ status: 'ok', stale: true, nextCursor: 'last' }))
  await expectIds('f5', 'f2')
  // Without a cursor this list is complete, so f2 is gone and not just on a later page.
  list.mockResolvedValue(listOf([5]))
  await act(reloadFaxes)
  await expectIds('f5')
})

test('a Done holds through a reload and is taken back when refused', async () => {
  const answer = later<FaxAnswer<{ fax: FaxRecord }>>()
  const { result } = await shown({ setDone: () => answer.promise })
  act(() => void saveDone(fax(5), true))
  // The reload answers with done false while the change itself is still unanswered.
  await act(reloadFaxes)
  expect(result.current.items[0]?.done).toBe(true)
  await act(async () => answer.resolve({ ok: false, code: 'NETWORK', message: null }))
  expect(result.current.items[0]?.done).toBe(false)
})

test('after a practice switch no fax of the old practice is shown, also not a late one', async () => {
  const { list, unmount } = await shown()
  unmount()
  resetPage()
  upsertFax(fax(7))
  // This read never answers, so any fax shown could only be left over from before.
  list.mockReturnValue(later<FaxListResult>().promise)
  expect(renderHook(() => useFaxes()).result.current).toMatchObject({ status: 'loading', items: [] })
})

test('a search reads on to the oldest fax, and a failure neither ends the reading for good nor looks like its end', async () => {
  const listOlder = vi
    .fn<(cursor: string) => Promise<FaxListResult>>()
    .mockResolvedValueOnce(listOf([4], 'second'))
    .mockRejectedValueOnce(new Error('No.'))
    .mockResolvedValue(listOf([2]))
  const { expectIds } = await shown({ listOlder })
  const { result } = renderHook(() => useOlderFaxes(true))
  await waitFor(() => expect(result.current).toMatchObject({ reading: false, failed: true }))
  await expectIds('f5', 'f4')
  await act(() => result.current.reload())
  await expectIds('f5', 'f4', 'f2')
  await waitFor(() => expect(result.current).toMatchObject({ reading: false, failed: false }))
  // After the failure the reading goes on from "second", neither starting over nor skipping that
  // page.
  expect(listOlder.mock.calls).toEqual([['next'], ['second'], ['second']])
})
