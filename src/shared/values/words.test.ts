import { expect, test } from 'vitest'

import { andList, fileSize, firstName, fmtClock, plural, searchFor } from './words.ts'

test('wording holds at its boundaries', () => {
  const names = ['Ana Ruiz', 'Dr. Ana Ruiz ', 'Ana Ruiz or Ben Ruiz', 'Ana & Ben Ruiz', 'Ana (Leo and Mia’s mom) Ruiz']
  expect([...names, ' ', null].map(firstName)).toEqual([
    'Ana',
    'Dr. Ana Ruiz',
    'Ana or Ben',
    'Ana & Ben',
    'Ana',
    undefined,
    undefined,
  ])
  expect([0, 59.6, 605, Infinity, null].map(fmtClock)).toEqual(['0:00', '1:00', '10:05', '', ''])
  expect([[], ['a'], ['a', 'b'], ['a', 'b', 'c']].map(andList)).toEqual(['', 'a', 'a and b', 'a, b and c'])
  expect([0, 1, 1200].map((count) => plural(count, 'call'))).toEqual(['0 calls', '1 call', '1,200 calls'])
  expect([1536, 1024 * 1024].map(fileSize)).toEqual(['2 KB', '1.0 MB'])
})

test.each([
  { query: '  ', matches: true },
  { query: ' RUIZ', matches: true },
  { query: '(555) 01', matches: true },
  { query: '55', matches: false },
  { query: 'ben555@example.com', matches: false },
  { query: 'ben', matches: false },
  { query: 'ruiz  an', matches: true },
])('searching for "$query" matches: $matches', ({ query, matches }) => {
  expect(searchFor(query)([null, 'Ana Ruiz'], ['+15550102030'])).toBe(matches)
})

test.each(['munoz', 'MUÑOZ', "o'brien", 'O’Brien', 'obrien munoz'])(
  '“%s” finds a name however it is typed',
  (query) => {
    expect(searchFor(query)(['José Muñoz O’Brien'])).toBe(true)
  },
)
