/*
 * Takes the mailing lists through one sequence in which each step builds on the last: a failed
 * load, a second load at focus, then three local changes while the server's answer to one is held
 * back.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { MailingList, MailingListsAnswer } from '#shared/email/mailingLists.ts'

import { dropList, markListSeen, putList, useMailingLists } from './useMailingLists.ts'

const listOf = (list_id: string, new_count = 0) => ({ list_id, new_count }) as MailingList

test('lists stay undecided after a failed load, are asked for again at focus, and a refused mark comes back', async () => {
  const list = vi.fn<() => Promise<MailingListsAnswer>>(async () => ({
    available: true,
    lists: [listOf('a', 3), listOf('b')],
  }))
  list.mockRejectedValueOnce(new Error('Kivo couldn’t reach the server. Try again.'))
  // Does nothing until `markSeen` is called, which swaps in the function that settles its promise.
  let refuse = () => {}
  playKivo({
    mailingLists: { list, markSeen: () => new Promise((done) => (refuse = () => done({ ok: false, error: '' }))) },
  })
  const { result } = renderHook(() => useMailingLists())
  await waitFor(() =>
    expect(result.current).toMatchObject({ available: null, error: expect.stringContaining('reach') }),
  )
  act(() => void window.dispatchEvent(new Event('focus')))
  await waitFor(() => expect(result.current.available).toBe(true))

  // Not awaited yet, because it can't finish before `refuse` runs.
  const marking = markListSeen('a')
  putList(listOf('c'))
  dropList('b')
  await waitFor(() => expect(result.current.lists).toEqual([listOf('c'), listOf('a')]))
  refuse()
  await marking
  // Only the count of 'a' goes back, from 0 to 3; 'c' stays and 'b' stays gone.
  await waitFor(() => expect(result.current.lists).toEqual([listOf('c'), listOf('a', 3)]))
})
