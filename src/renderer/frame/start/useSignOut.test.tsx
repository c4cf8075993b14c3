/*
 * Checks when useSignOut asks before it calls logout. The fake bridge reports a running call and
 * unsaved work, from which the hook builds its sentence; the step it returns shows whether it
 * asks, and the logout mock whether it went ahead.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'

import { useSignOut } from './useSignOut.ts'

afterEach(() => vi.unstubAllGlobals())

test('a sign-out names what it would end and delete, and does so only if the person insists', async () => {
  // The bridge reads these values at each call, so changing them later in the test changes its
  // answers.
  const kept = { emails: 1, forms: 2, photos: 3, keys: true }
  let call: ActiveCall | null = { direction: 'outbound', status: 'active' } as ActiveCall
  playKivo({
    callManager: { getState: async () => call },
    contacts: { countUnsent: async () => 0 },
    lineKeys: { keysWait: async () => kept.keys },
    messages: { countUnsent: async () => 0 },
    secureChat: { countUnsent: async () => 0, countPhotos: async () => kept.photos },
    emailDrafts: { count: async () => kept.emails },
    forms: { countDrafts: async () => kept.forms },
  })
  const logout = vi.fn<() => Promise<void>>(async () => {})
  const { result } = renderHook(() => useSignOut(logout))
  act(() => result.current.signOut())
  // The counts of 0 for texts, secure messages and contacts leave no words behind. The rest keep
  // the order of unsavedWork, with 1 email in the singular and 2 forms in the plural.
  const does =
    'ends your call and deletes keys that may be the last ones to open older messages, 3 photos from secure chats that may not load again, unsaved words in 1 email and unpublished changes to 2 forms'
  await waitFor(() => expect(result.current.step).toEqual({ is: 'asking', does }))
  expect(logout).not.toHaveBeenCalled()
  // The call and the unsaved work are still there: insisting skips the question and doesn't look
  // again.
  act(() => result.current.signOutAnyway())
  await waitFor(() => expect(logout).toHaveBeenCalledOnce())

  Object.assign(kept, { emails: 0, forms: 0, photos: 0, keys: false })
  call = null
  // While a sign-out is busy, another one returns at once, so the second must wait until the first
  // has ended.
  await waitFor(() => expect(result.current.step).toEqual({ is: 'idle' }))
  act(() => result.current.signOut())
  // With nothing to lose and no call, the sentence is empty and logout runs without a question.
  await waitFor(() => expect(logout).toHaveBeenCalledTimes(2))
})

// A count that rejects becomes null, not 0, and null is worded as "any …". Were it taken as 0, the
// sign-out would delete the forms' changes without asking.
test('a sign-out that can’t tell what it would delete asks too', async () => {
  playKivo({
    contacts: { countUnsent: async () => 0 },
    lineKeys: { keysWait: async () => false },
    messages: { countUnsent: async () => 0 },
    secureChat: { countUnsent: async () => 0, countPhotos: async () => 0 },
    emailDrafts: { count: async () => 0 },
    forms: { countDrafts: () => Promise.reject(new Error('EIO')) },
  })
  const logout = vi.fn<() => Promise<void>>(async () => {})
  const { result } = renderHook(() => useSignOut(logout))
  act(() => result.current.signOut())
  await waitFor(() =>
    expect(result.current.step).toEqual({ is: 'asking', does: 'deletes any unpublished changes to forms' }),
  )
  expect(logout).not.toHaveBeenCalled()
})
