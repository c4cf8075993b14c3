import { render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SendFormsSheet } from './SendFormsSheet.tsx'

afterEach(() => vi.unstubAllGlobals())

test('forms that were due at a visit are no longer in time once it has moved to a later day', async () => {
  const deadline_at = new Date(Date.now() + 48 * 3_600_000).toISOString()
  const packet = { bundle_id: 'new', name: 'Welcome', enabled: true, items: [], items_loaded: true }
  playKivo({
    formsPackets: { list: async () => [packet] as never, forms: async () => [] },
    formsSent: {
      list: async () =>
        [
          { id: 's', packet_id: 'new', packet_name: 'Welcome', recipient_name: 'Ana', status: 'sent', deadline_at },
        ] as never,
    },
  })
  const sheet = (days: number) => {
    const contact = { name: 'Ana', email: 'ana@example.com', phone: null }
    const preset = { what: { kind: 'packet', id: 'new' }, contact, visitAt: Date.now() + days * 86_400_000 } as const
    return <SendFormsSheet preset={preset} practiceName="" onClose={() => {}} onSent={() => {}} />
  }
  const { rerender } = render(sheet(1), { wrapper: KivoThemeProvider })
  await screen.findByText(/Sent again, it comes with a second link/)
  rerender(sheet(9))
  expect(screen.getByText(/It’s due before this visit/)).toBeTruthy()
})
