/*
 * Checks whom GoesToFields names as getting alerts, and that its saves build on the newest form
 * instead of the row it was rendered with. Each test sets up a bridge with mocks, works the fields
 * as a user would, and looks at the ids and addresses the mocks received.
 */
import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { GoesToFields } from './GoesToFields.tsx'

// Puts back globals that were stubbed during a test, so that they don't leak into the next one.
afterEach(() => void vi.unstubAllGlobals())

test('whoever joined after the alerts were switched on is named, and can be added', async () => {
  const people = ['ana', 'ben'].map((id) => ({ id, name: id, email: `${id}@example.com` }) as InboxPerson)
  // ana is on the list and ben isn't, which makes ben the one to be named. The desk address
  // belongs to nobody in people, so it has to survive as an extra.
  const notify_emails = ['ana@example.com', 'desk@example.com']
  const form = { form_id: 'f', recipient_mode: 'all', recipients: [], notify_emails } as unknown as FormRow
  const setNotifyEmails = vi.fn<KivoBridge['forms']['setNotifyEmails']>()
  playKivo({ forms: { list: async () => ({ forms: [form], practice_slug: null }), setNotifyEmails } })
  render(
    <KivoThemeProvider>
      <GoesToFields form={form} people={people} onServerChange={async () => {}} />
    </KivoThemeProvider>,
  )
  expect(screen.getByText(/^ana gets an email/)).toBeTruthy()
  expect(screen.getByText(/ben gets none yet/)).toBeTruthy()
  await userEvent.click(screen.getByRole('button', { name: 'Email them too' }))
  // The click starts an asynchronous save that reads the form before it writes, so the call is
  // polled for.
  await expect
    .poll(() => setNotifyEmails)
    .toHaveBeenCalledWith('f', ['ana@example.com', 'ben@example.com', 'desk@example.com'])
})

test('a change of who gets a form keeps the recipient that a colleague has added meanwhile', async () => {
  const people = ['ana', 'ben', 'cleo'].map((id) => ({ id, name: id, email: `${id}@example.com` }) as InboxPerson)
  const formFor = (recipients: InboxPerson[]) =>
    ({
      form_id: 'f',
      recipient_mode: 'selected',
      recipients,
      notify_emails: [],
      recipient_problems: 0,
    }) as unknown as FormRow
  const setRecipients = vi.fn<KivoBridge['forms']['setRecipients']>()
  const setNotifyEmails = vi.fn<KivoBridge['forms']['setNotifyEmails']>()
  // The service already holds ana and ben, while the row rendered below has only ana. ben stands
  // for the colleague's addition.
  const list = async () => ({ forms: [formFor(people.slice(0, 2))], practice_slug: null })
  playKivo({ forms: { list, setRecipients, setNotifyEmails } })
  render(
    <KivoThemeProvider>
      <GoesToFields form={formFor(people.slice(0, 1))} people={people} onServerChange={async () => {}} />
    </KivoThemeProvider>,
  )
  await userEvent.click(screen.getByRole('switch', { name: 'Email alerts' }))
  // Once this shows, both writes are done and can be checked without polling.
  await screen.findByText('Saved')
  expect(setRecipients).toHaveBeenCalledWith('f', 'selected', ['ana', 'ben'])
  expect(setNotifyEmails).toHaveBeenCalledWith('f', ['ana@example.com', 'ben@example.com'])
  await userEvent.click(screen.getByRole('button', { name: 'Add a person' }))
  await userEvent.click(await screen.findByRole('menuitem', { name: 'cleo' }))
  // The mocks store nothing, so list still answers with ana and ben; cleo comes from the edit made
  // here.
  await expect.poll(() => setRecipients).toHaveBeenLastCalledWith('f', 'selected', ['ana', 'ben', 'cleo'])
})
