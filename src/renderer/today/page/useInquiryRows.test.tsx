/*
 * Renders the rows of useInquiryRows over a played inbox and checks the wording for new forms, for
 * unopened ones and for keys that are still awaited.
 */
import { render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { InboxState } from '#shared/forms/formsInbox.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useInquiryRows } from './useInquiryRows.tsx'
import type { RowContext } from './useRowNames.ts'

// Puts stubbed globals back, so that one case can't leak into the next.
afterEach(() => void vi.unstubAllGlobals())

test.each([
  { state: { newCount: 2 }, says: '2 new forms' },
  { state: { unopened: 1 }, says: '1 form couldn’t be opened' },
  { state: { unopened: 1, keys: 'waiting' as const }, says: 'New forms can’t be opened here yet' },
])('Today names the forms that nobody has dealt with: $says', async ({ state, says }) => {
  // The defaults come first, so each case overrides only what it names.
  const inbox = { newCount: 0, unopened: 0, keys: 'ready', ...state } as InboxState
  playKivo({
    formsInbox: { state: async () => inbox, onChange: () => () => {} },
    chatbot: { getContacts: async () => [] },
  })
  // A hook runs only inside a component. The context needs just onNavigate here.
  const Rows = () => useInquiryRows({ onNavigate: () => {} } as unknown as RowContext).rows
  render(<Rows />, { wrapper: KivoThemeProvider })
  expect(await screen.findByText(says)).toBeTruthy()
})
