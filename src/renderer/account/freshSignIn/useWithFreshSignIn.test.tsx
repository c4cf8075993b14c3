/*
 * Drives the hook through a small component with the real dialog, while a played bridge stands in
 * for the browser sign-in. `startSigningIn` brings each test to the same point: the operation was
 * refused once and a sign-in is under way. From there a test either ends the sign-in with `finish`
 * or unmounts the component, then checks how often the operation ran and what its caller received.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AuthFlowStatus } from '#shared/account/session.ts'

import { useWithFreshSignIn } from './useWithFreshSignIn.tsx'

afterEach(() => vi.unstubAllGlobals())

const REFUSAL = { ok: false, code: 'FRESH_SIGN_IN_REQUIRED' }
const flow = (status: Partial<AuthFlowStatus>): AuthFlowStatus => ({
  status: 'pending',
  windowOpen: false,
  canResume: false,
  ...status,
})
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

async function startSigningIn() {
  // Shared with `getFlowStatus` below, so a change made by `finish` is what the next status read
  // returns.
  let status = flow({})
  const cancelFlow = vi.fn<() => Promise<AuthFlowStatus>>(async () => status)
  const kivo = playKivo({ auth: { startFlow: async () => flow({}), getFlowStatus: async () => status, cancelFlow } })
  // Refused on the first run and accepted on later ones, so a result of `ok: true` proves that the
  // operation was repeated.
  const operation = vi.fn<() => Promise<object>>().mockResolvedValueOnce(REFUSAL).mockResolvedValue({ ok: true })
  const onResult = vi.fn<(result: object) => void>()
  function Payouts() {
    const { withFreshSignIn, dialog } = useWithFreshSignIn({ text: 'Payouts need a recent sign-in.' })
    return (
      <>
        <button onClick={() => void withFreshSignIn(operation).then(onResult)}>Set up</button>
        {dialog}
      </>
    )
  }
  const { unmount } = render(<Payouts />)
  await press('Set up')
  await press('Use your passkey')
  const finish = (next: Partial<AuthFlowStatus>) => {
    // The status must change before the event is pushed, because the event makes the hook read the
    // status at once instead of at its next poll.
    status = flow(next)
    act(() => kivo.push('auth', 'onCompleted'))
  }
  return { operation, onResult, cancelFlow, finish, unmount }
}

test.each<[Partial<AuthFlowStatus>, string]>([
  [{ status: 'error', error: 'different_account' }, 'That was a different account. Sign in as yourself to go on.'],
  [{ status: 'aborted' }, 'Signing in didn’t finish. Try again.'],
])('after %o the operation is repeated only once a second sign-in succeeds', async (failed, text) => {
  const { operation, onResult, finish } = await startSigningIn()
  finish(failed)
  await screen.findByText(text)
  // The failed sign-in must not have repeated the operation; the dialog stays open for another
  // try.
  expect(operation).toHaveBeenCalledOnce()
  await press('Use password and code instead')
  finish({ status: 'authorized' })
  await waitFor(() => expect(onResult).toHaveBeenCalledExactlyOnceWith({ ok: true }))
})

test('leaving the page cancels the browser sign-in and resolves with the refusal', async () => {
  const { operation, onResult, cancelFlow, unmount } = await startSigningIn()
  unmount()
  // Unmounting has to settle the promise, or the caller would wait forever.
  await waitFor(() => expect(onResult).toHaveBeenCalledExactlyOnceWith(REFUSAL))
  expect([cancelFlow.mock.calls.length, operation.mock.calls.length]).toEqual([1, 1])
})
