/*
 * Renders the lock screen and the start-up unlock screen in turn and follows the password reset
 * from its link to the browser. The bridge to the main process is replaced, so the opened address
 * can be checked.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { UnlockScreen } from '#renderer/frame/unlock/UnlockScreen.tsx'

import { LockScreen } from './LockScreen.tsx'

afterEach(() => vi.unstubAllGlobals())

const none = () => {}

// After a reset, the keys on this computer may be the last ones, and a sign-out deletes them.
test.each([
  { where: 'the lock screen', shown: <LockScreen userEmail="" onUnlock={none} onSignOut={none} /> },
  {
    where: 'the start',
    shown: <UnlockScreen email="" onUnlock={none} onLogout={none} loading={false} error={null} />,
  },
])('whoever forgot their password can reset it from $where without signing out', async ({ shown }) => {
  const openExternal = vi.fn<(url: string) => Promise<void>>(async () => {})
  playKivo({ system: { openExternal } })
  render(shown)
  // The lock screen starts in its opening view and shows the link once its checks lead to the
  // password, so this has to wait.
  fireEvent.click(await screen.findByRole('button', { name: 'Forgot your password?' }))
  fireEvent.click(screen.getByRole('button', { name: 'Reset password' }))
  // Just the end of the address is compared, whatever host it is on.
  await waitFor(() => expect(openExternal).toHaveBeenCalledWith(expect.stringMatching(/setup\/forgot$/)))
})
