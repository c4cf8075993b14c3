import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { NewContactSheet, type NewContactSheetProps } from './NewContactSheet.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('one person under two names becomes one contact, once somebody enters what both have', async () => {
  playKivo({})
  const kate = testContact({ person_id: 'kate', first_name: 'Kate', phones: ['+15035550206'], emails: [] })
  const katherine = testContact({ person_id: 'katherine', first_name: 'Katherine', emails: ['k@example.com'] })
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
      onOpenExisting={() => {}}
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
  fireEvent.click(await screen.findByRole('button', { name: 'Merge' }))
  await screen.findByText('Are Kate Chen and Katherine Chen the same person?')
  const [, ...asked] = screen.getAllByRole('button', { name: 'Merge', hidden: true })
  for (const button of asked) fireEvent.click(button)
  await vi.waitFor(() => expect(onSave).toHaveBeenCalledWith({ last_name: 'Park' }))
  expect(onMerge).toHaveBeenCalledWith(katherine)
})
