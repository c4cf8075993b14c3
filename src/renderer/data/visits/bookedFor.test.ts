/*
 * Checks in which cases `bookedFor` names somebody other than the number's owner, and in which it
 * returns null.
 */
import { expect, test } from 'vitest'

import { bookedFor } from './bookedFor.ts'

// Case and spacing don't count: ` rosa  diaz` and `Rosa Diaz` both become `rosa diaz`, hence null.
// Rows without `former` use the function's default, an empty list.
test.each([
  {
    why: 'a daughter’s visit, booked from her mother’s phone',
    name: 'Elena Diaz',
    owner: 'Rosa Diaz',
    is: 'Elena Diaz',
  },
  { why: 'one that a caller without a contact booked', name: 'Elena Diaz', owner: undefined, is: 'Elena Diaz' },
  { why: 'the client’s own', name: ' rosa  diaz', owner: 'Rosa Diaz', is: null },
  {
    why: 'one of a family that shares the number',
    name: ['Rosa Diaz', 'Elena Diaz'],
    owner: 'Elena Diaz',
    is: 'Rosa Diaz or Elena Diaz',
  },
  { why: 'the same, for a call of that family', name: ['Ana', 'Ben'], owner: 'Ana or Ben', is: null },
  {
    why: 'one booked before she changed her name',
    name: 'Rosa Vega',
    owner: 'Rosa Diaz',
    former: ['Rosa Vega'],
    is: null,
  },
])('a visit booked from a client’s number is for $is: $why', ({ name, owner, former, is }) =>
  expect(bookedFor(name, owner, former)).toBe(is),
)
