/*
 * Renders the notice over a played bridge whose cancelScheduled really removes the text from the
 * array, so that the next read no longer finds it. Pressing the button must therefore make the
 * notice go.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { testConversation, testText } from '#renderer/messages/testTexts.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ScheduledTexts } from './ScheduledTexts.tsx'

test('a text that waits to go to a number can be cancelled, whatever line it is from', async () => {
  // Only “later” may be named: “sent” has gone out already, and “reminder” is automatic.
  const texts = [
    testText({ id: 'sent', direction: 'outbound', status: 'sent' }),
    testText({ id: 'reminder', direction: 'outbound', status: 'scheduled', automatic: 'appointment_reminder' }),
    testText({ id: 'later', direction: 'outbound', status: 'scheduled', send_at: Date.parse('2026-12-31T12:00') }),
  ]
  const phone = '+15035550142'
  playKivo({
    conversations: {
      listAll: async () => [
        testConversation({ id: 'other', contact_phone: '+15035550199' }),
        testConversation({ id: 'theirs', contact_phone: phone }),
      ],
    },
    messages: {
      // Each read gets a copy, so the splice below can't change a list that the component already
      // holds. The other number has a scheduled text as well, which must not show up.
      listDecrypted: async (id) => (id === 'theirs' ? [...texts] : [testText({ status: 'scheduled' })]),
      cancelScheduled: async (id) => {
        texts.splice(
          texts.findIndex((text) => text.id === id),
          1,
        )
        return { ok: true }
      },
    },
  })
  render(<ScheduledTexts phones={[phone]} />, { wrapper: KivoThemeProvider })
  await screen.findByText(/^A text scheduled for Thu, Dec 31, 12:00 pm still goes to \(503\) 555-0142\./)
  fireEvent.click(screen.getByRole('button', { name: 'Cancel the text' }))
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull())
  expect(texts.map(({ id }) => id)).toEqual(['sent', 'reminder'])
})
