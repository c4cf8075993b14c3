import { render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useInquiryRows } from './useInquiryRows.tsx'
import type { RowContext } from './useRowNames.ts'

afterEach(() => void vi.unstubAllGlobals())

test('Today names the forms and the website visitors that nobody has dealt with', async () => {
  const visitor = (phone: string | null, is_open = true) => ({
    phone,
    is_open,
    is_new: false,
    created_at: '2026-12-01',
  })
  const contacts = [visitor('+15035550133'), visitor('+15035550134'), visitor(null), visitor(null, false)]
  playKivo({
    formsInbox: { state: async () => ({ newCount: 2 }) as never, onChange: () => () => {} },
    chatbot: { getContacts: async () => contacts as never },
    messages: {
      reachedAt: async () => ({ '+15035550133': Date.parse('2026-12-02'), '+15035550134': Date.parse('2026-11-30') }),
    },
  })
  const Rows = () => useInquiryRows({ onNavigate: () => {} } as unknown as RowContext).rows
  render(<Rows />, { wrapper: KivoThemeProvider })
  await screen.findByText('2 new forms')
  await screen.findByText('2 website visitors')
  expect(screen.getAllByRole('button', { name: 'Open' })).toHaveLength(2)
})
