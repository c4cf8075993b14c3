/*
 * Renders the contact sheet for an existing contact and types into it by field label, as a user
 * would. The first test follows a merge from the taken notice through the question to the record
 * that is saved. The second enters a new phone and reads the notices about the former one. The
 * callbacks are mocks or do nothing, so what counts is the text on screen and the arguments passed
 * on.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { TEST_PHONE, testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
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
  // Rosa keeps the fixture's default phone, which is TEST_PHONE. Katherine has it too and must
  // stand before her in `contacts`, because the first holder found is named as the owner.
  const mother = testContact({ person_id: 'mother', first_name: 'Rosa', emails: ['rosa@example.com'] })
  const onMerge = vi.fn<NewContactSheetProps['onMerge']>(async () => {})
  const onSave = vi.fn<NewContactSheetProps['onSave']>(async () => {})
  render(
    <NewContactSheet
      contact={kate}
      gone={false}
      known={undefined}
      contacts={[kate, katherine, mother]}
      members={[]}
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
  // Rosa's address is taken as well, but her first name doesn't go with Kate, so no merge is
  // offered.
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
  // The first match is the sheet's own Merge, which has been clicked already. The others belong to
  // the question.
  const [, ...asked] = screen.getAllByRole('button', { name: 'Merge', hidden: true })
  for (const button of asked) fireEvent.click(button)
  // After the merge the numbers are 0206, 0207 and 0142. The typed 0142 comes first, 0206 is
  // dropped as the replaced one, and 0207 stays. No `emails` are expected, because the address
  // goes back to the one from opening before the save.
  const saved = { last_name: 'Park', phones: [TEST_PHONE, home], notes: 'New phone.\n\nNo voicemail.' }
  await vi.waitFor(() => expect(onSave).toHaveBeenCalledWith(saved))
  expect(onMerge).toHaveBeenCalledWith(katherine)
})

test('whoever enters a new phone reads who still has the old one, and that reminders still go there', async () => {
  playKivo({})
  // Neither gets a phone of their own here, so both have the fixture's default, and Leo still has
  // it once Mia's changes.
  const [mia, leo] = ['Mia', 'Leo'].map((first_name) => testContact({ person_id: first_name, first_name }))
  if (!mia || !leo) throw new Error('There are two.')
  render(
    <NewContactSheet
      contact={mia}
      gone={false}
      known={undefined}
      contacts={[mia, leo]}
      members={[]}
      onClose={() => {}}
      onSave={async () => {}}
      onOpenExisting={async () => {}}
      onMerge={async () => {}}
    />,
    { wrapper: KivoThemeProvider },
  )
  expect(screen.queryByText(/^Reminders for/)).toBeNull()
  fireEvent.change(screen.getByLabelText('Mobile phone'), { target: { value: '5035550203' } })
  await screen.findByText(
    /^Reminders for booked visits, forms and payment requests already sent still go to the old one/,
  )
  // It may as well be their mother's new phone, and then he needs it, too.
  screen.getByText('Leo Chen still has (503) 555-0142.')
})
