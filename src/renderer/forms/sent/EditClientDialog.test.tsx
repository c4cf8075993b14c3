/*
 * Opens the dialog with a new address from Contacts while email is paused, saves without typing,
 * and checks the texts before and after. The request must carry the new address, and must go out
 * once.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmailSettings } from '#shared/email/emailSettings.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { EditClientDialog } from './EditClientDialog.tsx'

afterEach(() => vi.unstubAllGlobals())

test('while email is paused, a wrong address can be changed, and the practice is told to send the new link', async () => {
  // The far deadline keeps the send waiting; once past due, the dialog would show the text about
  // changing the due date instead.
  const detail = {
    id: 'send',
    status: 'sent',
    deadline_at: '2999-01-01T00:00:00Z',
    recipient_name: 'Ana Lima',
    recipient_email: 'stranger@example.com',
    recipient_phone: null,
  } as unknown as SentDetail
  // The service's notice isn't what the test waits for: while email is paused, the dialog shows
  // its own words in its place.
  const editRecipient = vi.fn<KivoBridge['formsSent']['editRecipient']>(async () => ({ ok: true, notice: 'Sent' }))
  playKivo({
    emailSettings: {
      get: async () => ({ state: 'ok', access: 'full', settings: { sending_paused: true } as EmailSettings }),
    },
    formsSent: { get: async () => detail, editRecipient },
  })
  render(<EditClientDialog detail={detail} newAddress="ana@example.com" onClose={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  // Waits, because the paused setting arrives only after the first render.
  await screen.findByText(/turns off the old link.*copy the link and send it yourself/)
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await screen.findByText(/The old link no longer works.*copy the link and send it yourself/)
  expect(editRecipient.mock.calls).toEqual([['send', expect.objectContaining({ email: 'ana@example.com' })]])
})
