/*
 * Checks how ClientField treats a contact with two phone numbers: a search by number must pick the
 * entry for that number, and the contact's email must stay with the first one. It runs the real
 * directory hook against a played bridge.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ClientField } from './ClientField.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('a visit is booked with the number that was searched for, such as the father’s, and not with the mother’s email', async () => {
  const phones = ['+15035550201', '+15035550202']
  const mateo = { person_id: 'mateo', first_name: 'Mateo', phones, emails: ['mother@example.com'], status: 'contacted' }
  // The cast lets the contact carry just the fields this test needs.
  const contacts = [mateo as unknown as PersonRecord]
  playKivo({
    people: {
      state: async () => 'ready',
      // A full list in a single page: fromStart is true and more is false, so nothing further has
      // to be fetched.
      changes: async () => ({ fromStart: true, contacts, removed: [], cursor: '', more: false }),
    },
  })
  const onChange = vi.fn<(client: unknown) => void>()
  render(
    <KivoThemeProvider>
      <ClientField client={null} onChange={onChange} />
    </KivoThemeProvider>,
  )
  // These digits occur in the second number alone, so one of Mateo's two entries is left to click.
  fireEvent.change(screen.getByRole('combobox'), { target: { value: '555-0202' } })
  // The directory loads asynchronously, so the option has to be waited for.
  fireEvent.click(await screen.findByTitle(/^Mateo/))
  expect(onChange).toHaveBeenCalledWith(expect.objectContaining({ id: 'mateo', phone: '+15035550202', email: null }))
})
