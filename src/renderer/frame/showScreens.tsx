import { QueryClientProvider } from '@tanstack/react-query'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { createHashRouter, RouterProvider } from 'react-router'
import { config } from 'zod'

import { restoreItems } from '#renderer/data/kept/keptItems.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import { queryClient } from '#renderer/data/reading/queryClient.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { keepFocus } from '#ui/keepFocus.ts'
import { ignorePressesOnMovingRows } from '#ui/list/movingRows.ts'
import { nameLists } from '#ui/nameLists.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { App } from './App.tsx'
import { AppGuard } from './start/AppGuard.tsx'

// The content security policy forbids eval, which zod would try at first use.
config({ jitless: true })

export function showScreens(root: HTMLElement, firstSession: Promise<SessionContext | null>): void {
  keepFocus()
  nameLists()
  ignorePressesOnMovingRows()
  const asked = [firstSession]
  async function getSession() {
    const session = await (asked.pop() ?? window.kivo.auth.getSession())
    // No screen waits for it. It answers long before the keys and lines do, which the shell needs.
    if (session) void restoreItems(session.practice_id)
    return session
  }
  const element = (
    <AppGuard>
      <App getSession={getSession} />
    </AppGuard>
  )
  const router = createHashRouter([{ path: '*', element }])
  // The address may hold a client's number, and the next person starts on their own first page.
  onReset(() => void router.navigate('/', { replace: true }))
  createRoot(root).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <KivoThemeProvider>
          <RouterProvider router={router} />
        </KivoThemeProvider>
      </QueryClientProvider>
    </StrictMode>,
  )
}
