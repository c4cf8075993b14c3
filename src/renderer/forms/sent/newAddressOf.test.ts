/*
 * Runs newAddressOf against one shared set of contacts: a client, a parent, the payer's address on
 * the client's record, and two people with the same name. Each case gives only the fields of the
 * send that matter to it, and gives is the expected address, or null where nothing should be
 * warned about.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { newAddressOf } from './newAddressOf.ts'

afterEach(() => vi.unstubAllGlobals())

test.each([
  { why: 'corrected in Contacts', recipient_email: 'maya@exmaple.com', gives: 'maya@example.com' },
  { why: 'the same, written another way', recipient_email: 'Maya@Example.com ', gives: null },
  { why: 'a parent’s', recipient_email: 'rosa@example.com', gives: null },
  { why: 'a parent’s, which was theirs too', recipient_email: 'family@example.com', gives: 'maya@example.com' },
  { why: 'of whoever pays', recipient_email: 'carol@example.com', gives: null },
  { why: 'of somebody who isn’t in Contacts', recipient_name: 'Ana', recipient_email: 'ana@example.com', gives: null },
  { why: 'of one of two with that name', recipient_name: 'Ana Lima', recipient_email: 'ana@exmaple.com', gives: null },
  {
    why: 'of the one of two who has that phone',
    recipient_name: 'Ana Lima',
    recipient_email: 'ana@exmaple.com',
    recipient_phone: '+15035550102',
    gives: 'ana.2@example.com',
  },
])('whether forms went to an address that is no longer the client’s: $why', async ({ gives, ...sent }) => {
  // One of the parent's addresses is also among the client's former ones, so it is known in
  // Contacts and yet left by the client.
  const rosa = { person_id: 'rosa', first_name: 'Rosa', emails: ['rosa@example.com', 'family@example.com'] }
  const usually_paid_by = { name: 'Carol Chen', relation: 'Parent', email: 'carol@example.com' }
  // The payer's address is listed as left too, but it still gives null, because it also stands on
  // the client's own record as the payer's.
  const former_emails = ['family@example.com', 'carol@example.com'].map((email) => ({ email, until: '2026-01-01' }))
  const maya = testContact({ emails: ['maya@example.com'], former_emails, usually_paid_by })
  // Their phone numbers differ in the last digit, which is all that can tell them apart.
  const anas = [1, 2].map((one) =>
    testContact({
      first_name: 'Ana',
      last_name: 'Lima',
      emails: [`ana.${one}@example.com`],
      phones: [`+1503555010${one}`],
    }),
  )
  playKivo({ people: { list: async () => [testContact(rosa), maya, ...anas] } })
  // The defaults come before the spread, so a case can override them. The lower-case name also
  // checks that matching ignores case.
  expect(await newAddressOf({ recipient_name: 'maya chen', recipient_phone: null, ...sent })).toBe(gives)
})
