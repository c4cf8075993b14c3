/*
 * Plays a finished browser sign-in to useSignInFlow and checks whether onSuccess is called. The
 * session check rejects in both cases, so the reported error alone decides.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AuthFlowStatus } from '#shared/account/session.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useSignInFlow } from './useSignInFlow.ts'

afterEach(() => void vi.unstubAllGlobals())

/**
 * The id 'one' differs from the handledFlow of null, so the hook doesn't skip the flow as already
 * handled.
 */
const ended = (status: AuthFlowStatus['status'], error?: string): AuthFlowStatus => ({
  status,
  windowOpen: false,
  canResume: false,
  requestId: 'one',
  ...(error && { error }),
})

test('someone who is signed in goes on, though this computer isn’t registered yet', async () => {
  const goesOn = async (status: AuthFlowStatus) => {
    const getFlowStatus = vi.fn<() => Promise<AuthFlowStatus>>(async () => status)
    playKivo({ auth: { getFlowStatus, getSession: () => Promise.reject(new Error(status.error)) } })
    const onSuccess = vi.fn<(flowId: string) => void>()
    renderHook(() => useSignInFlow({ handledFlow: null, onSuccess }), { wrapper: KivoThemeProvider })
    await waitFor(() => expect(getFlowStatus).toHaveBeenCalled())
    // The answer still has to pass through the hook's promises and an effect. Without this turn,
    // the case that expects no call could pass too early.
    await new Promise((later) => setTimeout(later))
    return onSuccess.mock.calls.length > 0
  }
  expect(await goesOn(ended('error', 'device_key_registration_failed'))).toBe(true)
  // 'expired' doesn't count as signed in, so the hook stops before it asks for the session.
  expect(await goesOn(ended('error', 'expired'))).toBe(false)
})
