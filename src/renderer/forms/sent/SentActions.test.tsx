/*
 * Renders SentActions with window.kivo played by playKivo and checks which address the edit dialog
 * starts with, depending on how it was opened.
 */
import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SentActions } from './SentActions.tsx'

afterEach(() => vi.unstubAllGlobals())

test('a client’s email changes to the one in Contacts only for whoever asks for that', async () => {
  // The far deadline keeps the send waiting whatever the real clock says.
  const detail = {
    id: 'send',
    status: 'sent',
    sent_at: '2026-03-01T17:00:00Z',
    deadline_at: '2999-01-01T00:00:00Z',
    recipient_name: 'Maya Chen',
    recipient_email: 'work@example.com',
    recipient_phone: null,
  } as unknown as SentDetail
  // The contact has the recipient's name but another address, which is what makes newAddressOf
  // return one.
  playKivo({ people: { list: async () => [testContact({ emails: ['maya@example.com'] })] } })
  render(<SentActions row={detail} detail={detail} admin now={Date.now()} onReactivated={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  // The comparison with Contacts loads asynchronously, and the button that changes the email comes
  // with this warning, so the test waits for it.
  await screen.findByText(/^These forms and their reminders go to work@example.com/)
  const email = async () => (await screen.findByLabelText<HTMLInputElement>('Email')).value
  await userEvent.click(screen.getByRole('button', { name: 'More actions' }))
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Edit client details' }))
  // Opened from the menu, the dialog must keep the address that the send has.
  expect(await email()).toBe('work@example.com')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await userEvent.click(screen.getByRole('button', { name: 'Change the email' }))
  expect(await email()).toBe('maya@example.com')
})
