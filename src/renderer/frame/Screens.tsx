/*
 * Puts App inside the query, theme and router providers; the one wildcard route matches every
 * path, so App stays mounted when the hash changes.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createHashRouter, RouterProvider } from 'react-router'

import { queryClient } from '#renderer/data/queryClient.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { App } from './App.tsx'

const router = createHashRouter([{ path: '*', element: <App /> }])

export const Screens = () => (
  <QueryClientProvider client={queryClient}>
    <KivoThemeProvider>
      <RouterProvider router={router} />
    </KivoThemeProvider>
  </QueryClientProvider>
)
