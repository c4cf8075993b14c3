import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import type { SessionContext } from '#shared/session.ts'

import { useStartUp } from './useStartUp.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

const session = { user_email: 'dana@example.com', practice_id: 'willow' } as SessionContext

/** The start-up over a bridge on which everything else fails, with sessions that answer when a test says so. */
function start(played: Record<string, () => Promise<unknown>> = {}) {
  const calls: typeof played = { logout: async () => {}, isUnlocked: async () => false, ...played }
  const answers: ((session: SessionContext | null) => void)[] = []
  const getSession = () => new Promise<SessionContext | null>((answer) => answers.push(answer))
  const area = new Proxy({} as Record<string, unknown>, {
    get: (_area, method) =>
      calls[String(method)] ??
      (String(method).startsWith('on') ? () => () => {} : () => Promise.reject(new Error('NOT_BUILT'))),
  })
  vi.stubGlobal('kivo', new Proxy({}, { get: () => area }))
  const { result } = renderHook(() => useStartUp(getSession))
  const answer = (index: number, who: SessionContext | null) => act(async () => answers[index]?.(who))
  return { result, answer, state: () => result.current.screen.state }
}

test('a slow check brings nobody back who has signed out meanwhile', async () => {
  const { result, answer, state } = start()
  await answer(0, session)
  expect(state()).toBe('unlock_required')
  act(() => void result.current.checkSession())
  expect(state()).toBe('loading')
  await act(() => result.current.handleLogout())
  await answer(1, session)
  expect([state(), result.current.session]).toEqual(['auth_required', null])
})

test('a sign-out that fails leaves everything as it is, and says so', async () => {
  const { result, answer, state } = start({ logout: () => Promise.reject(new Error('disk full')) })
  await answer(0, session)
  await act(() => expect(result.current.handleLogout()).rejects.toThrow('disk full'))
  expect([state(), result.current.session]).toEqual(['unlock_required', session])
})

test('a password that renewed the sign-in tells the shell of its new end', async () => {
  const renewed = { ...session, session_expires_at: 2 }
  const { result, answer, state } = start({
    initialize: async () => 2,
    renewWithPassword: async () => ({ status: 'renewed' }),
    getSession: async () => renewed,
  })
  await answer(0, { ...session, session_expires_at: 1 })
  await act(() => result.current.handleUnlock('correct horse'))
  expect([state(), result.current.session]).toEqual(['ready', renewed])
})
