/*
 * Drives useStartUp through checks, unlocks and sign-outs that overlap, and looks at the screen
 * and session that remain. start fakes the whole bridge and lets a test answer each session check
 * by its index, so that an older check can be made to finish late. The last test uses playKivo
 * instead, because it has to push events from the main process.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { ringLines } from '#renderer/calls/ring/ringLines.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import { useDoneState } from '#ui/spine/useDoneState.ts'

import { startCalls } from './startCalls.ts'
import { useStartUp } from './useStartUp.ts'

// The spies sit on objects that the tests share, such as telnyxBridge and ringLines, so calls
// would otherwise be counted across tests.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const session = { user_email: 'dana@example.com', practice_id: 'willow' } as SessionContext

/** The start-up over a fake bridge: session checks resolve when the test says so, and everything else fails. */
function start(played: Record<string, () => Promise<unknown>> = {}) {
  // With isUnlocked false by default, a session as the answer leads to unlock_required.
  const calls: typeof played = { logout: async () => {}, isUnlocked: async () => false, ...played }
  const answers: ((session: SessionContext | null) => void)[] = []
  // Only the hook's own checks ask this one. The look for a renewed session after an unlock goes
  // through startCalls to the bridge, so a test plays that getSession separately.
  const getSession = () => new Promise<SessionContext | null>((answer) => answers.push(answer))
  // One proxy stands for every area of the bridge, so a played method answers under its name
  // wherever it is asked. Methods that begin with "on" return a function, because the hook calls
  // it to stop listening.
  const area = new Proxy({} as Record<string, unknown>, {
    get: (_area, method) =>
      calls[String(method)] ??
      (String(method).startsWith('on') ? () => () => {} : () => Promise.reject(new Error('NOT_PLAYED'))),
  })
  vi.stubGlobal('kivo', new Proxy({}, { get: () => area }))
  const { result } = renderHook(() => useStartUp(getSession))
  const answer = (index: number, who: SessionContext | null) => act(async () => answers[index]?.(who))
  return { result, answer, state: () => result.current.screen.state }
}

test('a slow check doesn’t restore a session that was signed out meanwhile', async () => {
  const { result, answer, state } = start()
  await answer(0, session)
  expect(state()).toBe('unlock_required')
  act(() => void result.current.checkSession())
  expect(state()).toBe('loading')
  await act(() => result.current.handleLogout())
  // The sign-out began a newer run, so this late answer to the second check is dropped.
  await answer(1, session)
  expect([state(), result.current.session]).toEqual(['auth_required', null])
})

test('a Done that can still be undone is saved before the sign-out', async () => {
  const order: string[] = []
  const { result } = start({ logout: async () => order.push('signed out') })
  const onCommit = async () => {
    // The delay makes a sign-out that didn't wait for the save come first in the list.
    await new Promise((later) => setTimeout(later, 20))
    order.push('saved')
  }
  renderHook(() => useDoneState()).result.current.controller.press('call', { onCommit })
  await act(() => result.current.handleLogout())
  expect(order).toEqual(['saved', 'signed out'])
})

test('a sign-out that fails leaves everything as it is, and says so', async () => {
  const { result, answer, state } = start({ logout: () => Promise.reject(new Error('disk full')) })
  await answer(0, session)
  // By the time logout fails, the lines have already been disconnected, so they have to be started
  // again.
  const ringAgain = vi.spyOn(ringLines, 'restart')
  await act(() => expect(result.current.handleLogout()).rejects.toThrow('disk full'))
  expect(ringAgain).toHaveBeenCalledOnce()
  expect([state(), result.current.session]).toEqual(['unlock_required', session])
})

test('a password that renewed the session gives the shell its new expiry', async () => {
  const renewed = { ...session, session_expires_at: 2 }
  const { result, answer, state } = start({
    initialize: async () => 2,
    renewWithPassword: async () => ({ status: 'renewed' }),
    getSession: async () => renewed,
  })
  // approvalStatus and recoveryState aren't played and reject, so after the unlock decideOpened
  // falls back to 'ready'. The expiry goes from 1 to 2 only if the hook reads the session again.
  await answer(0, { ...session, session_expires_at: 1 })
  await act(() => result.current.handleUnlock('correct horse'))
  expect([state(), result.current.session]).toEqual(['ready', renewed])
})

test('accepted terms leave the password’s screen alone, and an unlock under way still opens the shell', async () => {
  let open = false
  let finishUnlock = () => {}
  const { result, answer, state } = start({
    upgradeSession: async () => {},
    hasLines: async () => true,
    isUnlocked: async () => open,
    // Holds the unlock open until the test calls finishUnlock, so that another check can begin in
    // between.
    initialize: () => new Promise<void>((resolve) => (finishUnlock = resolve)),
  })
  await answer(0, session)
  act(() => void result.current.handleUnlock('correct horse'))
  // Not awaited, because it ends only once the second check is answered below.
  await act(async () => void result.current.runAfterLegalAccepted())
  expect(state()).toBe('unlock_required')
  // The check asks before the keys are open.
  await answer(1, session)
  open = true
  // The check after the terms began a newer run, so the unlock doesn't open the shell itself but
  // starts a third check, which now finds the keys open.
  await act(async () => finishUnlock())
  await answer(2, session)
  expect(state()).toBe('ready')
})

test('the practice picker waits for the end of a call, and another person’s sign-in logs the lines out', async () => {
  const kivo = playKivo({
    callManager: { getState: async () => ({ status: 'active' }) as ActiveCall },
    session: { isLocked: async () => ({ locked: false }) as never },
  })
  vi.spyOn(startCalls, 'memberships').mockResolvedValue([{ practice_id: 'harbor', name: 'Harbor' }] as never)
  // This session check never ends, so only openShell and the pushed events change the screen.
  const { result } = renderHook(() => useStartUp(() => new Promise(() => {})))
  act(() => result.current.openShell())
  // The active call holds the picker back, so the shell is still there afterwards.
  await act(async () => kivo.push('auth', 'onPracticeRequired'))
  expect(result.current.screen.state).toBe('ready')
  await act(async () => kivo.push('callManager', 'onStateChange', {}, { status: 'ended' }))
  expect(result.current.screen.state).toBe('practice_selection')

  const destroy = vi.spyOn(telnyxBridge, 'destroy')
  act(() => kivo.push('auth', 'onPreviousSignedOut'))
  expect(destroy).toHaveBeenCalledOnce()
})
