/*
 * Checks rules whose mistakes would be easy to miss: which consent counts for payment texts, when
 * an opt-out ends, and how an address is escaped in a mail link.
 */
import { expect, test } from 'vitest'

import { consentRow } from './about/consentRow.ts'
import { optOutState } from './about/languageAccess.ts'
import { mailtoOf } from './lineOnly/cardRules.ts'
import { TEST_PHONE, testContact } from './testContacts.ts'

// Each record is laid over a sound v2 consent, so it shows the effect of its own fields alone. The
// verbal one keeps the v2 wording and still reads as older.
test.each([
  { record: { wording_version: 'consent_text_v2' }, title: /^Got consent on Mar 4, 2026/, canAsk: undefined },
  { record: { wording_version: 'consent_text_v1' }, title: /before payment texts/, canAsk: true },
  { record: { kind: 'staff_attested_verbal', source: 'verbal' }, title: /before payment texts/, canAsk: true },
  { record: { number: '5035550142' }, title: /^Texted you first/, canAsk: true },
])('the consent $record reads $title', ({ record, title, canAsk }) => {
  const sound = { v: 1, number: TEST_PHONE, kind: 'recorded_consent', source: 'consent_form', date: '2026-03-04T12:00' }
  const contact = testContact({ texting_consent: [{ ...sound, wording_version: 'consent_text_v2', ...record }] })
  // `textedFirst` is true throughout, so the first three rows also show that a stored consent goes
  // before it.
  const row = consentRow(contact, TEST_PHONE, true, () => null)
  expect([row.title, row.canAsk]).toEqual([expect.stringMatching(title), canAsk])
})

test('an opt-out from 29 February ends on a real day, which still counts', () => {
  // 2025-02-29 doesn't exist, so the end moves to the 28th, which is still included.
  expect(optOutState('2024-02-29', '2025-02-28')).toMatchObject({ state: 'active', endsOn: '2025-02-28' })
  expect(optOutState('2024-02-29', '2025-03-01').state).toBe('expired')
})

test('an address can’t add fields or recipients to the mail', () => {
  // Unescaped, “?” would start the mail's fields and a comma would separate recipients. The
  // address's own @ stays.
  expect(mailtoOf('a@example.com?bcc=b@example.org,c')).toBe('mailto:a@example.com%3Fbcc%3Db%40example.org%2Cc')
})
