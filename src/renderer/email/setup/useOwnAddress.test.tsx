/*
 * Runs `useOwnAddress` against a made-up API and checks which address it settles on, whether it
 * tries to add one, and whether it reports a problem. Each row scripts the answers of the address
 * list and of the adding.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import type { SetupApi } from './setupApi.ts'
import { useOwnAddress } from './useOwnAddress.ts'

/**
 * One answer of the address list; null stands for a list that can't be read.
 */
type Names = string[] | null

// `added` is null when no adding may be tried, otherwise it says whether the adding succeeds. In
// the lost-answer row the first list is empty, the adding reports failure, and the second list
// holds "hello", so the address is found and no problem is shown.
test.each<{ why: string; typed: string; names: Names[]; added: boolean | null; address: string | null; asks: boolean }>(
  [
    { why: 'a chosen address is added', typed: 'hello', names: [['desk']], added: true, address: 'hello', asks: false },
    {
      why: 'one that is there isn’t added again',
      typed: 'hello',
      names: [['hello']],
      added: null,
      address: 'hello',
      asks: false,
    },
    {
      why: 'the proposed one gives way to another',
      typed: 'frontdesk',
      names: [['desk']],
      added: null,
      address: 'desk',
      asks: false,
    },
    {
      why: 'and is added to an empty domain',
      typed: 'frontdesk',
      names: [[]],
      added: true,
      address: 'frontdesk',
      asks: false,
    },
    {
      why: 'a lost answer is looked up',
      typed: 'hello',
      names: [[], ['hello']],
      added: false,
      address: 'hello',
      asks: false,
    },
    { why: 'a refused address is named', typed: 'hello', names: [['desk']], added: false, address: 'desk', asks: true },
    {
      why: 'nothing is added to a list that wasn’t read',
      typed: 'hello',
      names: [null],
      added: null,
      address: null,
      asks: true,
    },
  ],
)('$why', async ({ typed, names, added, address, asks }) => {
  const addAddress = vi.fn<SetupApi['addAddress']>(async () => ({ ok: added === true }))
  const localPartsOn = vi.fn<SetupApi['localPartsOn']>(async () => {
    // Takes the answers in turn and repeats the last one, so a row with one list gives the same
    // names before and after the adding.
    const listed = names.length > 1 ? names.shift() : names[0]
    if (!listed) throw new Error('unread')
    return listed
  })
  const api = { addAddress, localPartsOn } as Partial<SetupApi> as SetupApi
  const { result } = renderHook(() => useOwnAddress(api))
  void result.current.settle('w.example', { local_part: typed, domain_id: 'd', display_name: 'Willow' })
  // Both values start as null, so a wait for null passes at once. Every row expects a problem, an
  // address or both, so at least one of the two waits really lasts until `settle` is done.
  await waitFor(() => expect(result.current.problem !== null).toBe(asks))
  await waitFor(() => expect(result.current.address).toBe(address && `${address}@w.example`))
  expect(addAddress).toHaveBeenCalledTimes(added === null ? 0 : 1)
})
