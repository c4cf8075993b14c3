/*
 * Shows the block for a caller without a name, over a stubbed bridge whose forms and contacts are
 * fixed, and reads the sentence it ends up with. The forms differ in name, status, phone and time,
 * so that one sentence proves which of them count and in what order.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { WhoIsThis } from './WhoIsThis.tsx'

test('a caller without a name isn’t asked again who they are if a form of theirs says so', async () => {
  const form = {
    submission_id: 's',
    status: 'new',
    form_title: 'Contact us',
    phone: '503 555 0142',
    email: null,
    received_at: 1,
  }
  // By time alone Leo's form (4) would be quoted, but he is a contact himself. Ben's (3) has
  // another number and Rank Booster's (2) is spam, which leaves Rosa's (1) as the newest and
  // Omar's (0) as the one who “gave it too”.
  const forms = [
    { ...form, name: 'Rosa Vega' },
    { ...form, name: 'Rank Booster', status: 'spam', received_at: 2 },
    { ...form, name: 'Ben Carter', phone: '503 555 0242', received_at: 3 },
    { ...form, name: 'Leo Vega', received_at: 4 },
    // Her husband, from the same phone.
    { ...form, name: 'Omar Vega', received_at: 0 },
  ]
  const caller = testContact({ first_name: '', last_name: '' })
  const son = testContact({ person_id: 'leo', first_name: 'Leo', last_name: 'Vega' })
  playKivo({
    formsInbox: { list: async () => forms as never },
    people: {
      state: async () => 'ready',
      changes: async () => ({ fromStart: true, contacts: [caller, son], removed: [], cursor: '1', more: false }),
      pastOwners: async () => [],
    },
  })
  render(<WhoIsThis contact={caller} now={Date.now()} />, { wrapper: KivoThemeProvider })
  await screen.findByText(/^Rosa Vega gave this number in “Contact us”.* Omar Vega gave it too\./)
  // The lower-case words belong to the sentence shown without a form. It also shows until the
  // forms have loaded, so this check has to follow the wait above.
  expect(screen.queryByText(/send a form/)).toBeNull()
})
