/*
 * Fills in the add form through its labelled fields and checks when saving is allowed. Save is
 * never clicked, so window.kivo needs no stub.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'

import type { ContactCard } from '#shared/clients/contacts.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { CardDialog } from './CardDialog.tsx'

test('a new contact doesn’t take over the card of whoever has its number', async () => {
  // The owner needs a display_name: a nameless card doesn't block its number.
  const bo = { id: 'bo', phone_norm: '+15415550173', display_name: 'Bo Lim', notes: 'Safety plan' } as ContactCard
  render(<CardDialog others={[bo]} onClose={() => {}} />, { wrapper: KivoThemeProvider })
  const type = (field: RegExp, value: string) => fireEvent.change(screen.getByLabelText(field), { target: { value } })
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save Contact' })
  type(/^Name/, 'Luis Lim')
  // These ten digits have to be read as +15415550173 to match the stored form.
  type(/^Phone/, '5415550173')
  await screen.findByText('This number is saved as Bo Lim. Change that contact instead.')
  expect(save.disabled).toBe(true)
  // One digit on, the number has no owner and the name is still filled in.
  type(/^Phone/, '5415550174')
  expect(save.disabled).toBe(false)
})
