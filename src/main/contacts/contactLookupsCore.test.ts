/*
 * Checks whom a number belongs to, once with practice contacts and once with cards. The first test
 * runs on a real people cache, the second on a stub that knows one saved number.
 */
import { expect, test } from 'vitest'

import type { PersonRecord } from '#shared/clients/contacts.ts'

import { createContactLookups, type ContactLookupsDeps } from './contactLookupsCore.ts'
import { createPeopleCache } from './peopleCache.ts'

test('a phone that a family shares is shown with each name, oldest contact first', async () => {
  const cache = createPeopleCache()
  const put = (person_id: string, first_name: string, ...phones: string[]) =>
    cache.put({ person_id, first_name, last_name: 'Haddad', phones, emails: [] } as unknown as PersonRecord)
  put('mother', 'Samira', '+15035550911')
  put('daughter', 'Lena', '+15035550911', '+15035550912')
  // Has the mother's digits after another country code, so a match on the last ten digits alone
  // would wrongly list Ines too.
  put('abroad', 'Ines', '+445035550911')
  const people = { findAllByPhone: async (phone: string) => cache.allByPhone(phone) }
  const { names } = createContactLookups({ practiceScope: () => true, people } as unknown as ContactLookupsDeps)
  expect(await names('willow', ['+15035550911', '+15035550912'])).toEqual({
    '+15035550911': ['Samira Haddad', 'Lena Haddad'],
    '+15035550912': 'Lena Haddad',
  })
})

test('in the line-only build, a client is known by their card, however a call names the number', async () => {
  const cards = { phones: () => ['+15035550911'] }
  const lookups = createContactLookups({ practiceScope: () => false, cards } as unknown as ContactLookupsDeps)
  const clientAt = await lookups.clients()
  // Only the first two forms come out as the saved number: the second lacks its +1, which the
  // lookup adds. The +44 number and the empty one get a null id.
  const [saved, ...others] = ['+15035550911', '5035550911', '+445035550911', ''].map((phone) => clientAt(phone, 0).id)
  expect(saved).not.toBeNull()
  expect(others).toEqual([saved, null, null])
})
