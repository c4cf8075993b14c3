/*
 * Checks which sentence `pinProblem` gives for a weak transfer PIN and what `copyAllText` writes
 * in place of a PIN.
 */
import { expect, test } from 'vitest'

import type { MoveDetails } from '#shared/lines/portOut.ts'

import { copyAllText, pinProblem } from './transferPin.ts'

// The number's digits are 15035550110, which contain 150355. Runs wrap past 9 and 0, so 890123 and
// 321098 fail too.
test.each([
  ['12345', 'Use exactly 6 digits.'],
  ['444444', 'Don’t use the same digit six times.'],
  ['890123', 'Don’t use digits in a row, like 123456.'],
  ['321098', 'Don’t use digits in a row, like 123456.'],
  ['150355', 'Don’t use digits from the phone number.'],
  ['402817', null],
])('the PIN %s: %s', (pin, problem) => expect(pinProblem(pin, '+1 (503) 555-0110')).toBe(problem))

test('copying everything never reveals a hidden PIN', () => {
  const pin = { enabled: true, isSet: true }
  const details = { accountNumber: '7', billingNumber: '+15035550110', pin } as MoveDetails
  expect(copyAllText(details, null)).toContain('Transfer PIN: (shown in Kivo after you sign in again)\n')
  expect(copyAllText(details, '402817')).toContain('Transfer PIN: 402817\n')
  const without = { ...details, pin: { ...details.pin, isSet: false } }
  // `details` has no name, so the label stands with nothing after it.
  expect(copyAllText(without, null)).toContain('Name on the account: \n')
  expect(copyAllText(without, null)).toContain('Transfer PIN: None\n')
})
