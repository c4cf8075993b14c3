/*
 * Tables of input and expected output pin down how phone text is shown, read, compared and
 * labelled. Many rows sit on a boundary, such as a missing digit or a country code, where a small
 * change to a pattern would turn one person's number into another's.
 */
import { expect, test } from 'vitest'

import {
  faxE164,
  formatLineNumber,
  formatPhone,
  formatPhoneInput,
  formatPhoneTyping,
  isTollFreeE164,
  readDialled,
  samePhone,
  senderKey,
  senderLabel,
  toE164,
  toE164Number,
} from './phone.ts'

// A leading 1 counts as the country code only if ten digits follow it, so "1555123456" keeps its 1
// as part of the area code. Fewer than seven digits come back as typed.
test.each([
  [undefined, ''],
  ['+1 (555) 123-4567', '(555) 123-4567'],
  ['5551234567', '(555) 123-4567'],
  ['1555123456', '(155) 512-3456'],
  ['+44 5551 234567', '+44 5551 234567'],
  ['+47 55 51 23 45', '+47 5551 2345'],
  ['+33 5551 23456', '+33 5551 2345 6'],
  ['+123 4567', '+12 3456 7'],
  ['555 1234', '5551 234'],
  ['555-123-4567 x89', '5551 2345 6789'],
  ['555-123', '555-123'],
])('formatPhone(%j)', (phone, shown) => expect(formatPhone(phone)).toBe(shown))

// One leading 1 is dropped, unless it is the only digit so far; "115551234" therefore still starts
// with a 1. Digits after the tenth are cut.
test.each([
  ['', '', ''],
  ['1', '+1 (1', '(1'],
  ['(15', '+1 (5', '(5'],
  ['5551', '+1 (555) 1', '(555) 1'],
  ['+1 555 123 4567', '+1 (555) 123-4567', '(555) 123-4567'],
  ['115551234', '+1 (155) 512-34', '(155) 512-34'],
  ['555123456789', '+1 (555) 123-4567', '(555) 123-4567'],
])('a field that holds %j', (text, input, typing) => {
  expect(formatPhoneInput(text)).toBe(input)
  expect(formatPhoneTyping(text)).toBe(typing)
})

// The order of checks matters. In "1 555 123 456 x7" the digits alone would make a whole US
// number, so a letter after a digit rules it out before the digits are counted.
test.each([
  { why: 'ten digits', raw: '(555) 123-4567', is: { kind: 'us', number: '+15551234567' } },
  { why: 'marks that copying leaves', raw: '\u202a+1 555 123 4567\u202c', is: { kind: 'us', number: '+15551234567' } },
  { why: 'a word in front', raw: 'Tel. 555-123-4567', is: { kind: 'us', number: '+15551234567' } },
  { why: 'an emergency call is never a short number', raw: ' 1-911 ', is: { kind: 'emergency', code: '911' } },
  { why: 'abroad', raw: '+44 20 7946 0958', is: { kind: 'abroad', number: '+442079460958' } },
  { why: 'abroad, as dialled here', raw: '011 44 20 7946 0958', is: { kind: 'abroad', number: '+442079460958' } },
  { why: 'ten digits with the country code lack one', raw: '+1 555 123 456', is: { kind: 'short' } },
  { why: 'seven digits', raw: '555 0100', is: { kind: 'short' } },
  { why: 'no digits', raw: 'Unknown', is: { kind: 'short' } },
  { why: 'an extension would join the number', raw: '1 555 123 456 x7', is: { kind: 'invalid' } },
  { why: 'no area code begins with 0', raw: '0551234567', is: { kind: 'invalid' } },
  { why: 'two numbers', raw: '555 123 4567 / 555 123 4568', is: { kind: 'invalid' } },
])('readDialled: $why', ({ raw, is }) => expect(readDialled(raw)).toEqual(is))

test('each reading of a typed number', () => {
  // `toE164` checks nothing: "911" just gets a plus.
  expect(['5551234567', '+44 20 7946 0958', '911'].map(toE164)).toEqual(['+15551234567', '+442079460958', '+911'])
  // The second is null because its exchange, 155, begins with 1, which `readDialled` alone would
  // let through.
  expect(['212-555-0100', '1 212 155 0100', '+44 20 7946 0958'].map(faxE164)).toEqual(['+12125550100', null, null])
  expect(['+44 20 7946 0958', '+1 212 555 010', '+1 212 555 0100 ext 22'].map(toE164Number)).toEqual([
    '+442079460958',
    null,
    null,
  ])
  // Without the leading 1, even an 888 number doesn't count as toll-free.
  expect(['+1 (888) 555-0100', '+1 822 555 0100', '888 555 0100'].map(isTollFreeE164)).toEqual([true, false, false])
  expect(['+1 212-555-0100', ' 555-0100 ', null].map(formatLineNumber)).toEqual(['(212) 555-0100', '555-0100', ''])
})

// The last ten digits must agree first; full numbers are compared only if both sides carry a
// country code.
test.each([
  { why: 'spelled differently', one: '+12075550100', other: '(207) 555-0100', same: true },
  { why: 'two countries, the same ten last digits', one: '+442079460958', other: '+12079460958', same: false },
  { why: 'a caller without a number is no one', one: '', other: null, same: false },
  { why: 'a short code is not a person', one: '12345', other: '12345', same: false },
  { why: 'an e-mail address with a client’s digits', one: '+12075550100', other: 'a2075550100@b.org', same: false },
  { why: 'a sender’s name with a client’s digits', one: '+12075550100', other: 'A2075550100', same: false },
])('samePhone: $why', ({ one, other, same }) => expect(samePhone(one, other)).toBe(same))

// Any letter or @ makes the sender a name, kept whole as the key; otherwise the key loses its
// separators.
test.each([
  { sender: '+1 (207) 555-0100', key: '+12075550100', label: '(207) 555-0100' },
  { sender: '72975', key: '72975', label: '72975' },
  { sender: 'ana1@example.com', key: 'ana1@example.com', label: 'ana1@example.com' },
  { sender: 'Maya Chen', key: 'Maya Chen', label: 'Sender “Maya Chen”' },
  { sender: '', key: '', label: 'Unknown sender' },
])('a text from "$sender"', ({ sender, key, label }) =>
  expect([senderKey(sender), senderLabel(sender)]).toEqual([key, label]),
)
