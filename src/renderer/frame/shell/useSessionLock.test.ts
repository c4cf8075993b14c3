/*
 * Checks that a query which failed while the network was down loads again once the window gets the
 * online event. The lock hook and the query are mounted in the same renderHook, and nothing in the
 * test asks for the second load.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { useSessionLock } from './useSessionLock.ts'

afterEach(() => void vi.unstubAllGlobals())

test('what failed to load offline loads by itself once the network is back', async () => {
  playKivo({ session: { isLocked: async () => ({ locked: false, reason: null }) } })
  // Rejects once and resolves from then on, so 'forms' can appear only after a second call.
  const load = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('offline')).mockResolvedValue('forms')
  const { result } = renderHook(() => {
    useSessionLock({ beforeOpening: () => null, onKeysShut: () => {} })
    return useLoad({ key: ['shell', 'test'], load })
  })
  // The failure has to show first, or the event would find nothing to retry.
  await waitFor(() => expect(result.current.failed).toBe(true))
  window.dispatchEvent(new Event('online'))
  await waitFor(() => expect(result.current.data).toBe('forms'))
})
