/*
 * Mounts the hook with an unsaved account number and leaves it in three ways, checking how often
 * the number is stored and whether the request is marked to open again. The bridge is faked, and
 * the global and the mark are reset after each case.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { testPort } from '#shared/account/testPort.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { interruptedPort } from './interruptedPort.ts'
import { useKeepNumber } from './useKeepNumber.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  interruptedPort.reset()
})

test.each([
  ['to another page', 1, null],
  ['behind the lock', 1, { portId: 'p1', at: 'account' }],
  ['by closing it', 0, null],
])('an unfinished step that is left %s', async (how, saves, reopens) => {
  const resume = testPort({ source: 'att', missing: ['account_number'] })
  const update = vi.fn<typeof window.kivo.porting.update>().mockResolvedValue(resume)
  playKivo({ porting: { update, list: () => Promise.resolve([resume]) } })
  // Set beforehand, so that null at the end proves the mark was cleared.
  interruptedPort.set({ portId: 'p1', at: 'account' })
  const options = { look: 'guided', resume, at: 'account', onChanged: () => {}, onClose: () => {} } as const
  const { result, unmount } = renderHook(() => useKeepNumber(options), { wrapper: KivoThemeProvider })
  const { account } = result.current.flow.forms
  act(() => result.current.edit({ account: { ...account, accountNumber: '2873' } }))

  // The lock saves first and the unmount follows; the forms are settled by then, so there is still
  // one save.
  if (how === 'behind the lock') await act(beforeLeaving)
  if (how === 'by closing it') act(result.current.close)
  unmount()
  // The unmounted hook no longer listens, so this must not add a save.
  await beforeLeaving()
  expect(update).toHaveBeenCalledTimes(saves)
  for (const [, details] of update.mock.calls) expect(details).toMatchObject({ account_number: '2873' })
  expect(interruptedPort.get()).toEqual(reopens)
})
