/*
 * Checks that a typed name may differ in case, spacing and apostrophes but can't be partial or
 * blank, and pins both closing dates.
 */
import { expect, test } from 'vitest'

import { closeDates, sameName } from './closingRules.ts'

test.each([
  [" st. anne's   CLINIC ", 'St. Anne’s Clinic', true],
  ['St. Anne’s', 'St. Anne’s Clinic', false],
  ['', ' ', false],
])('typing "%s" confirms "%s": %s', (typed, name, confirms) => expect(sameName(typed, name)).toBe(confirms))

test('the dates count calendar days, also across a change of the clocks', () => {
  expect(closeDates(new Date(2027, 0, 31, 23, 30))).toEqual({ released: 'Mar 2', exportUntil: 'May 1' })
})
