/*
 * Fills in the reminder dialog over a stubbed bridge and checks two things: the text is sent
 * without being marked as a reply, and a number that opted out blocks sending with its reason
 * shown.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ReminderModal } from './ReminderModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

/**
 * The keys are the labels by which the fields are found, so renaming a label in the dialog breaks
 * these tests. The date lies far ahead to keep the appointment from counting as over.
 */
const VALUES = {
  'Client phone': '5035550142',
  'Client name': 'Maya',
  Therapist: 'Dr. Rivera',
  Date: '2099-03-03',
  Time: '10:00',
}

/**
 * Returns the send button after checking that it is enabled. In the opt-out test this shows that
 * the later disabling comes from the recipient check and not from an incomplete form.
 */
function writeReminder(): HTMLButtonElement {
  const line = { id: 'front', display_name: 'Desk', sms_enabled: 1 } as LineRecord
  render(<ReminderModal open lines={[line]} onClose={() => {}} />, { wrapper: KivoThemeProvider })
  const type = (field: string, value: string) => fireEvent.change(screen.getByLabelText(field), { target: { value } })
  for (const [field, value] of Object.entries(VALUES)) type(field, value)
  const send = screen.getByRole<HTMLButtonElement>('button', { name: /Send Reminder/ })
  expect(send.disabled).toBe(false)
  return send
}

const people = { channelPrefs: async () => ({}), pastOwners: async () => [] }

test('a client who has written still waits after a reminder', async () => {
  const answers: unknown[] = []
  playKivo({
    lines: { checkRecipients: async () => ({ opted_out: [], blocked: [] }) },
    people,
    messages: {
      // Keeps only the reply flag; the assertion expects a single send with false.
      send: async (_line, _to, _body, _media, _at, _files, isReply) => {
        answers.push(isReply)
        return { status: 'sent' } as never
      },
    },
  })
  fireEvent.click(writeReminder())
  await waitFor(() => expect(answers).toEqual([false]))
})

test('a reminder to a number that opted out says so before it is sent', async () => {
  // Hands the queried numbers back as opted out, so the test needn't know their format.
  playKivo({ lines: { checkRecipients: async (_line, opted_out) => ({ opted_out, blocked: [] }) }, people })
  const send = writeReminder()
  await screen.findByText('This number opted out of texts.')
  expect(send.disabled).toBe(true)
})
