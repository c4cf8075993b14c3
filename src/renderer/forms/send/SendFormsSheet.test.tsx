/*
 * Checks the notice that appears when a client already has the chosen packet to fill out. Both
 * tests render the real sheet against a played bridge that returns one sent packet, then change
 * one thing, the visit or the email, and watch the notice follow.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SendFormsSheet } from './SendFormsSheet.tsx'

// Removes the globals stubbed through `vi`, so one test's bridge can't answer for the next.
afterEach(() => vi.unstubAllGlobals())

test('forms that were due at a visit are no longer in time once it has moved to a later day', async () => {
  // Two days ahead, between the two visits tried below: after the one in 1 day, before the one in
  // 9.
  const deadline_at = new Date(Date.now() + 48 * 3_600_000).toISOString()
  const packet = { bundle_id: 'new', name: 'Welcome', enabled: true, items: [], items_loaded: true }
  playKivo({
    formsPackets: { list: async () => [packet] as never, forms: async () => [] },
    formsSent: {
      // The cast to `never` lets the row carry just the fields this test needs.
      list: async () =>
        [
          { id: 's', packet_id: 'new', packet_name: 'Welcome', recipient_name: 'Ana', status: 'sent', deadline_at },
        ] as never,
    },
  })
  // Builds the same sheet with another visit time, so that `rerender` updates the mounted one
  // instead of starting afresh.
  const sheet = (days: number) => {
    const contact = { name: 'Ana', email: 'ana@example.com', phone: null }
    const preset = { what: { kind: 'packet', id: 'new' }, contact, visitAt: Date.now() + days * 86_400_000 } as const
    return <SendFormsSheet preset={preset} practiceName="" onClose={() => {}} onSent={() => {}} />
  }
  const { rerender } = render(sheet(1), { wrapper: KivoThemeProvider })
  // Waits for the sent list to load. The deadline falls after the visit, so the notice only warns
  // of a second link.
  await screen.findByText(/Sent again, it comes with a second link/)
  rerender(sheet(9))
  // Nothing has to load again, as only `visitAt` changed, so a synchronous query is enough.
  expect(screen.getByText(/It’s due before this visit/)).toBeTruthy()
})

test('a client doesn’t count as having the forms that went to another of the same name', async () => {
  // Two contacts with one name, told apart only by their email.
  const contacts = ['one', 'two'].map((one) =>
    testContact({ person_id: one, first_name: 'Ana', last_name: 'Lima', emails: [`${one}@example.com`] }),
  )
  const packet = { bundle_id: 'new', name: 'Welcome', enabled: true, items: [], items_loaded: true }
  const sent = { id: 's', packet_id: 'new', packet_name: 'Welcome', recipient_name: 'Ana Lima', status: 'sent' }
  playKivo({
    people: {
      state: async () => 'ready',
      changes: async () => ({ contacts, removed: [], cursor: '1', more: false, fromStart: true }),
    },
    formsPackets: { list: async () => [packet] as never, forms: async () => [] },
    formsSent: {
      // The row in the list has a name but no email, which alone can't say which of the two got
      // it. The far deadline keeps it from being overdue.
      list: async () => [{ ...sent, deadline_at: '2999-01-01T00:00:00Z' }] as never,
      // The single record does hold the email, and it belongs to the first contact.
      get: async () => ({ ...sent, recipient_email: 'one@example.com' }) as never,
    },
  })
  const contact = { name: 'Ana Lima', email: 'one@example.com', phone: null }
  const preset = { what: { kind: 'packet', id: 'new' }, contact } as const
  render(<SendFormsSheet preset={preset} practiceName="" onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  // The notice has to be there first; otherwise the check for its absence below could pass before
  // anything had loaded.
  await screen.findByText(/already has “Welcome”/)
  fireEvent.change(screen.getByLabelText('Email'), { target: { value: 'two@example.com' } })
  // `queryByText` gives null for a missing text where `getByText` would throw, and `waitFor`
  // repeats the check until the notice is gone.
  await vi.waitFor(() => expect(screen.queryByText(/already has “Welcome”/)).toBeNull())
})
