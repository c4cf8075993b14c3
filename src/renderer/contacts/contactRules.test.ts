import { expect, test } from 'vitest'

import { consentRow } from './about/consentRow.ts'
import { optOutState } from './about/languageAccess.ts'
import { mailtoOf } from './lineOnly/cardRules.ts'
import { TEST_PHONE, testContact } from './testContacts.ts'
import { reachActions, textConsentFrom } from './useReach.ts'

const CLEAR = { opted_out: [], blocked: [] }
const OPTED_OUT = { ...CLEAR, opted_out: ['5035550142'] }
const BLOCKED = { ...CLEAR, blocked: [TEST_PHONE] }

test.each([
  { checks: [], consent: 'unknown', canText: true },
  { checks: [OPTED_OUT, null], consent: 'unknown', canText: true },
  { checks: [OPTED_OUT, CLEAR], consent: 'ok', canText: true },
  { checks: [OPTED_OUT, OPTED_OUT], consent: 'opted_out', canText: false },
  { checks: [OPTED_OUT, BLOCKED], consent: 'blocked', canText: false },
])('recipient checks that give "$consent" leave Text enabled: $canText', ({ checks, consent, canText }) => {
  const found = textConsentFrom(TEST_PHONE, checks)
  expect([found, reachActions({ raw: TEST_PHONE, consent: found }).text.enabled]).toEqual([consent, canText])
})

test('an emergency code is neither called nor texted, and a number abroad keeps its country code', () => {
  expect(reachActions({ raw: '911', consent: 'ok' })).toMatchObject({ phone: null, hint: expect.any(String) })
  expect(reachActions({ raw: '+47 22 12 34 56', consent: 'ok' }).phone).toBe('+4722123456')
})

test.each([
  { record: { wording_version: 'consent_text_v2' }, title: /^Got consent on Mar 4, 2026/, canAsk: undefined },
  { record: { wording_version: 'consent_text_v1' }, title: /before payment texts/, canAsk: true },
  { record: { kind: 'staff_attested_verbal', source: 'verbal' }, title: /before payment texts/, canAsk: true },
  { record: { number: '5035550142' }, title: /^Texted you first/, canAsk: true },
])('the consent $record reads $title', ({ record, title, canAsk }) => {
  const sound = { v: 1, number: TEST_PHONE, kind: 'recorded_consent', source: 'consent_form', date: '2026-03-04T12:00' }
  const contact = testContact({ texting_consent: [{ ...sound, wording_version: 'consent_text_v2', ...record }] })
  const row = consentRow(contact, TEST_PHONE, true, () => null)
  expect([row.title, row.canAsk]).toEqual([expect.stringMatching(title), canAsk])
})

test('an opt-out from 29 February ends on a real day, which still counts', () => {
  expect(optOutState('2024-02-29', '2025-02-28')).toMatchObject({ state: 'active', endsOn: '2025-02-28' })
  expect(optOutState('2024-02-29', '2025-03-01').state).toBe('expired')
})

test('an address can’t add fields or recipients to the mail', () => {
  expect(mailtoOf('a@example.com?bcc=b@example.org,c')).toBe('mailto:a@example.com%3Fbcc%3Db%40example.org%2Cc')
})
