/*
 * Checks the rules of the contact form without rendering anything. Most tests take a form from
 * formOf as the baseline, change a copy, and compare what checkForm, inputOf or replacedPhone
 * makes of the two. Where a third record appears, it stands for the contact as it is now, after a
 * colleague's changes.
 */
import { expect, test } from 'vitest'

import { TEST_PHONE, testContact } from '#renderer/contacts/testContacts.ts'

import { checkForm, formOf, inputOf, replacedPhone } from './contactForm.ts'

const SECOND = '+15035550199'
const blank = formOf(undefined)

// A null stands for a form that can't be saved, even though name and email are fine. The foreign
// numbers fail because they were typed: the baseline's phone is empty, and only a number that the
// form opened with may be foreign.
test.each([
  { phone: '1 (512) 555-0100', saved: ['+15125550100'] },
  { phone: '+44 20 7946 0958', saved: null },
  { phone: '+47 22 12 34 56', saved: null },
  { phone: '555-0100', saved: null },
  { phone: '512 555 0100 x12', saved: null },
])('the typed number $phone is saved as $saved', ({ phone, saved }) => {
  const form = { ...blank, first_name: 'Ana', email: 'ana@example.com', phone }
  expect(checkForm(form, blank, []).canSave ? inputOf(form, blank, undefined).phones : null).toEqual(saved)
})

// The last word becomes the last name and whatever stands before it the first name. A single word
// is a first name.
test.each([
  ['Maria del Carmen Ortiz', 'Maria del Carmen', 'Ortiz'],
  ['Ana ', 'Ana', ''],
  [null, '', ''],
])('whoever wrote as %s becomes a contact without being typed again', (name, first_name, last_name) => {
  const known = { name, phone: '+15125550100', email: 'ana@example.com' }
  expect(formOf(undefined, known)).toMatchObject({ first_name, last_name, phone: known.phone, email: known.email })
})

test('a wrong number that somebody booked with is given up, unless the contact becomes another person', () => {
  const opened = formOf(undefined, { name: 'Hana Ito', phone: TEST_PHONE })
  const saved = (change: object) => inputOf({ ...opened, phone: '503 555 0199', ...change }, opened, undefined)
  expect(saved({})).toMatchObject({ phones: [SECOND], corrected_phone: TEST_PHONE })
  // Ken can't be the Hana who booked, and with the phone left as it was no number is replaced.
  for (const other of [{ first_name: 'Ken' }, { phone: TEST_PHONE }]) expect(saved(other).corrected_phone).toBeFalsy()
})

test('an edit sends only what was changed, and keeps numbers that a colleague added meanwhile', () => {
  const opened = formOf(testContact({ phones: ['+442079460958'], notes: 'Old' }))
  const now = testContact({ phones: ['+442079460958', SECOND], notes: 'A colleague’s', status: 'closed' })
  const renamed = { ...opened, last_name: 'Park' }
  expect(checkForm(renamed, opened, []).canSave).toBe(true)
  expect(inputOf(renamed, opened, now)).toEqual({ last_name: 'Park' })
  // The number from opening is replaced by the typed one, and the colleague's follows.
  expect(inputOf({ ...opened, phone: '503 555 0142' }, opened, now)).toEqual({ phones: [TEST_PHONE, SECOND] })
  // Here the typed number is the one that the colleague added, so it appears once rather than
  // twice.
  expect(inputOf({ ...opened, phone: '503 555 0199' }, opened, now)).toEqual({ phones: [SECOND] })
})

test('the phone of a partner who has left can be taken off a couple’s contact', () => {
  const couple = testContact({ phones: [TEST_PHONE, SECOND] })
  const opened = formOf(couple)
  const left = { ...opened, first_name: 'Anna', lostPhones: [SECOND] }
  // `no_new_phone` is set because the remaining number was already there at opening. Above, the
  // typed numbers were not, so the flag is missing.
  expect(inputOf(left, opened, couple)).toEqual({ first_name: 'Anna', phones: [TEST_PHONE], no_new_phone: true })
})

test('a number is given up once it is taken away or wholly replaced, and not while somebody types', () => {
  const opened = formOf(testContact())
  const seen = ['', '503 555', '503 555 0199', TEST_PHONE].map((phone) => replacedPhone({ ...opened, phone }, opened))
  // In turn: emptied, half typed, replaced by another, and the same number again.
  expect(seen).toEqual([TEST_PHONE, null, TEST_PHONE, null])
})

test('a number or address of another contact can’t be saved unless they share the phone, and the number’s owner is named first', () => {
  // The holder of the address stands first in the list, so naming Maya below shows that the number
  // counts before the address, not the order.
  const others = [testContact({ person_id: 'email', phones: [], emails: ['a@example.com'] }), testContact()]
  const form = { ...blank, first_name: 'Ana', email: 'A@example.com' }
  expect(checkForm(form, blank, others)).toMatchObject({ canSave: false, taken: { what: 'email' } })
  expect(checkForm({ ...form, phone: '5035550142' }, blank, others).taken?.owner.person_id).toBe('maya')

  const shared = { ...blank, first_name: 'Ben', phone: '5035550142', sharedPhone: '5035550142' }
  expect(checkForm(shared, blank, others)).toMatchObject({ canSave: true, sharesWith: { person_id: 'maya' } })
  const mailed = { ...shared, email: 'a@example.com' }
  // Sharing the phone doesn't cover the address, which needs its own consent. Upper and lower case
  // make no difference to it.
  expect(checkForm(mailed, blank, others)).toMatchObject({ canSave: false })
  expect(checkForm({ ...mailed, sharedEmail: 'A@example.com' }, blank, others)).toMatchObject({ canSave: true })

  // A daughter on her mother's phone can still be renamed.
  const daughter = testContact({ person_id: 'lena' })
  const renamed = { ...formOf(daughter), first_name: 'Lena' }
  expect(checkForm(renamed, formOf(daughter), others, daughter).canSave).toBe(true)
})
