import { expect, test } from 'vitest'

import { cleanClientEmail } from './cleanClientEmail.ts'

test('an address that can be written to keeps its letters; anything else is left out', () => {
  expect(cleanClientEmail(' Ada.L+x@Mail.Example.org ')).toBe('Ada.L+x@Mail.Example.org')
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
