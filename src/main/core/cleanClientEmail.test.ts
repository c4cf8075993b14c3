/*
 * Checks that `cleanClientEmail` trims an address without changing its letters, and gives
 * undefined for everything it refuses.
 */
import { expect, test } from 'vitest'

import { cleanClientEmail } from './cleanClientEmail.ts'

test('a valid address keeps its case; anything else is dropped', () => {
  expect(cleanClientEmail(' Ada.L+x@Mail.Example.org ')).toBe('Ada.L+x@Mail.Example.org')
  // The long address has 250 + 6 = 256 characters, over the limit of 254.
  const refused = [
    '',
    'a@b@c.org',
    'a b@c.org',
    'a\u200b@c.org',
    '<a@c.org>',
    'a@c.o',
    '@c.org',
    `${'a'.repeat(250)}@c.org`,
    5,
  ]
  expect(refused.filter(cleanClientEmail)).toEqual([])
})
