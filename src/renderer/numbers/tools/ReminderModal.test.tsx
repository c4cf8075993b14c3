import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ReminderModal } from './ReminderModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

const VALUES = {
  'Client phone': '5035550142',
  'Client name': 'Maya',
  Therapist: 'Dr. Rivera',
  Date: '2099-03-03',
  Time: '10:00',
}

test('a reminder to a number that opted out says so before it is sent', async () => {
  playKivo({
    lines: { checkRecipients: async (_line, opted_out) => ({ opted_out, blocked: [] }) },
    people: { channelPrefs: async () => ({}), pastOwners: async () => [] },
  })
  const line = { id: 'front', display_name: 'Desk', sms_enabled: 1 } as LineRecord
  render(<ReminderModal open lines={[line]} onClose={() => {}} />, { wrapper: KivoThemeProvider })
  const type = (field: string, value: string) => fireEvent.change(screen.getByLabelText(field), { target: { value } })
  for (const [field, value] of Object.entries(VALUES)) type(field, value)
  const send = screen.getByRole<HTMLButtonElement>('button', { name: /Send Reminder/ })
  expect(send.disabled).toBe(false)
  await screen.findByText('This number opted out of texts.')
  expect(send.disabled).toBe(true)
})
