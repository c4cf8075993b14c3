/*
 * Checks that a name gets its number added only when it stands for different phones, and that the
 * same number with and without +1 doesn't count as two.
 */
import { expect, test } from 'vitest'

import { tellApart } from './tellApart.ts'

test('clients with the same name are told apart, and one number written in two ways is one client', () => {
  const names = {
    '+15035550142': 'Maya Chen',
    '5035550142': 'Maya Chen',
    '+15035550157': 'Jo Ellis',
    '+15035550158': 'Jo Ellis',
  }
  const named = tellApart(names)
  expect(Object.entries(names).map(([phone, name]) => named(name, phone))).toEqual([
    'Maya Chen',
    'Maya Chen',
    'Jo Ellis · (503) 555-0157',
    'Jo Ellis · (503) 555-0158',
  ])
})
