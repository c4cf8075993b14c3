import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { newAddressOf } from './newAddressOf.ts'

afterEach(() => vi.unstubAllGlobals())

test.each([
  { why: 'corrected in Contacts', recipient_email: 'maya@exmaple.com', gives: 'maya@example.com' },
  { why: 'the same, written another way', recipient_email: 'Maya@Example.com ', gives: null },
  { why: 'a parent’s', recipient_email: 'rosa@example.com', gives: null },
  { why: 'of somebody who isn’t in Contacts', recipient_name: 'Ana', recipient_email: 'ana@example.com', gives: null },
])('whether forms went to an address that is no longer the client’s: $why', async ({ gives, ...sent }) => {
  const rosa = { person_id: 'rosa', first_name: 'Rosa', emails: ['rosa@example.com'] }
  playKivo({ people: { list: async () => [testContact(rosa), testContact({ emails: ['maya@example.com'] })] } })
  expect(await newAddressOf({ recipient_name: 'maya chen', recipient_phone: null, ...sent })).toBe(gives)
})
