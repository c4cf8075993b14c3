import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { visitWhen } from '#renderer/contacts/story/storyWords.ts'
import { TEST_PHONE, testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { NewContactSheet, type NewContactSheetProps } from './NewContactSheet.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('one person under two names becomes one contact, once somebody enters what both have', async () => {
  playKivo({})
  const kate = testContact({ person_id: 'kate', first_name: 'Kate', phones: ['+15035550206'], emails: [] })
  const home = '+15035550207'
  const katherine = testContact({
    person_id: 'katherine',
    first_name: 'Katherine',
    phones: [home, TEST_PHONE],
    emails: ['k@example.com'],
    notes: 'No voicemail.',
  })
  const mother = testContact({ person_id: 'mother', first_name: 'Rosa', emails: ['rosa@example.com'] })
  const onMerge = vi.fn<NewContactSheetProps['onMerge']>(async () => {})
  const onSave = vi.fn<NewContactSheetProps['onSave']>(async () => {})
  render(
    <NewContactSheet
      admin
      contact={kate}
      gone={false}
      known={undefined}
      contacts={[kate, katherine, mother]}
      members={[]}
      lines={[]}
      onClose={() => {}}
      onSave={onSave}
      onOpenExisting={async () => {}}
      onMerge={onMerge}
    />,
    { wrapper: KivoThemeProvider },
  )
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Email'), { target: { value } })
  type('rosa@example.com')
  await screen.findByText('Rosa Chen already has this email')
  expect(screen.queryByRole('button', { name: 'Merge' })).toBeNull()
  type('k@example.com')
  fireEvent.change(screen.getByLabelText('Last name'), { target: { value: 'Park' } })
  fireEvent.change(screen.getByLabelText('Note for the team'), { target: { value: 'New phone.' } })
  const typePhone = (value: string) => fireEvent.change(screen.getByLabelText('Mobile phone'), { target: { value } })
  // Half a number would take the whole one away.
  typePhone('503 555')
  expect(await screen.findByRole('button', { name: 'Merge' })).toHaveProperty('disabled', true)
  typePhone(TEST_PHONE)
  fireEvent.click(await screen.findByRole('button', { name: 'Merge' }))
  await screen.findByText('Are Kate Chen and Katherine Chen the same person?')
  const [, ...asked] = screen.getAllByRole('button', { name: 'Merge', hidden: true })
  for (const button of asked) fireEvent.click(button)
  const saved = { last_name: 'Park', phones: [TEST_PHONE, home], notes: 'New phone.\n\nNo voicemail.' }
  await vi.waitFor(() => expect(onSave).toHaveBeenCalledWith(saved))
  expect(onMerge).toHaveBeenCalledWith(katherine)
})

test('a daughter who gets a phone of her own is asked about her own visits alone', async () => {
  const now = Date.now()
  const inDays = (days: number) => new Date(now + days * DAY_MS).toISOString()
  const booking = (client_name: string, days: number) =>
    ({
      hold_id: client_name,
      status: 'confirmed',
      slot_start: inDays(days),
      slot_end: inDays(days),
      held_at: inDays(-1),
      client_name,
      client_phone: TEST_PHONE,
    }) as never
  playKivo({
    people: { pastOwners: async () => [] },
    schedule: {
      formsBookings: async (_from, to) => (to > inDays(0) ? [booking('Mia Chen', 2), booking('Leo Chen', 3)] : []),
    },
  })
  const [mia, leo] = ['Mia', 'Leo'].map((first_name) => testContact({ person_id: first_name, first_name }))
  if (!mia || !leo) throw new Error('There are two.')
  render(
    <NewContactSheet
      admin
      contact={mia}
      gone={false}
      known={undefined}
      contacts={[mia, leo]}
      members={[]}
      lines={[]}
      onClose={() => {}}
      onSave={async () => {}}
      onOpenExisting={async () => {}}
      onMerge={async () => {}}
    />,
    { wrapper: KivoThemeProvider },
  )
  fireEvent.change(screen.getByLabelText('Mobile phone'), { target: { value: '5035550203' } })
  const said = await screen.findByText(/^Reminders for/)
  expect(said.textContent).toContain(`Reminders for ${visitWhen(now + 2 * DAY_MS)} still go to`)
  // It may as well be their mother's new phone, and then he needs it, too.
  screen.getByText('Leo Chen still has (503) 555-0142.')
})
