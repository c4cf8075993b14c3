import { render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useInquiryRows } from './useInquiryRows.tsx'
import type { RowContext } from './useRowNames.ts'

afterEach(() => void vi.unstubAllGlobals())

test('Today names the forms that nobody has dealt with', async () => {
  playKivo({
    formsInbox: { state: async () => ({ newCount: 2 }) as never, onChange: () => () => {} },
    chatbot: { getContacts: async () => [] },
  })
  const Rows = () => useInquiryRows({ onNavigate: () => {} } as unknown as RowContext).rows
  render(<Rows />, { wrapper: KivoThemeProvider })
  expect(await screen.findByText('2 new forms')).toBeTruthy()
})
