import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmailSettings } from '#shared/email/emailSettings.ts'
import type { ClientDetails, SentDetail } from '#shared/forms/formsSent.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { EditClientDialog } from './EditClientDialog.tsx'

afterEach(() => vi.unstubAllGlobals())

test('while email is paused, a client keeps the address with the link that works', async () => {
  const detail = {
    id: 'send',
    status: 'sent',
    deadline_at: '2999-01-01T00:00:00Z',
    recipient_name: 'Ana Lima',
    recipient_email: 'ana@example.com',
    recipient_phone: null,
  } as unknown as SentDetail
  const editRecipient = vi.fn<(id: string, client: ClientDetails) => Promise<never>>(() => new Promise(() => {}))
  playKivo({
    emailSettings: {
      get: async () => ({ state: 'ok', access: 'full', settings: { sending_paused: true } as EmailSettings }),
    },
    formsSent: { get: async () => detail, editRecipient },
  })
  render(<EditClientDialog detail={detail} newAddress="ana@new.example" onClose={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  const email = screen.getByRole<HTMLInputElement>('textbox', { name: 'Email' })
  await waitFor(() => expect([email.disabled, email.value]).toEqual([true, 'ana@example.com']))
  fireEvent.change(screen.getByRole('textbox', { name: 'Name' }), { target: { value: 'Ana Ruiz' } })
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await waitFor(() =>
    expect(editRecipient.mock.calls).toEqual([
      ['send', expect.objectContaining({ name: 'Ana Ruiz', email: 'ana@example.com' })],
    ]),
  )
})
