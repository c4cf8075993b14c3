import { expect, test } from 'vitest'

import { matchPeopleByName, searchPeople } from './nameSearch.ts'

const people = ['Mary O’Brien', 'José Álvarez', "Ana O'Brien", 'Álvaro Jones', 'Li Ana'].map((name, at) => {
  const [first_name = '', last_name = ''] = name.split(' ')
  return { person_id: String(at), first_name, last_name }
})

test.each([
  { typed: 'jose', finds: ['1'] },
  { typed: 'al jo', finds: ['3', '1'] },
  { typed: "o'b", finds: ['2', '0'] },
  { typed: 'ana', finds: ['2', '4'] },
  { typed: 'rien', finds: [] },
  { typed: ' - ', finds: [] },
])('“$typed” finds $finds', ({ typed, finds }) => {
  expect(matchPeopleByName([{ first_name: 'Ana' }, ...people], typed, 5)).toEqual(finds)
})

test('payments from before a merge are found under the merged contact', () =>
  expect(matchPeopleByName([{ person_id: 'a', merged_ids: ['b'], first_name: 'Ana' }], 'ana', 5)).toEqual(['a', 'b']))

test.each([
  { typed: 'ana', finds: ["Ana O'Brien", 'Li Ana', 'Susana Diaz'] },
  { typed: '0142', finds: ['Li Ana'] },
  { typed: '', finds: ['Susana Diaz', 'Li Ana', "Ana O'Brien"] },
])('Enter after “$typed” takes whose name begins like that', ({ typed, finds }) => {
  const listed = ['Susana Diaz', 'Li Ana', "Ana O'Brien"]
  const shown = (name: string) => ({ name, phones: name === 'Li Ana' ? ['+15035550142'] : [] })
  expect(searchPeople(listed, typed, shown)).toEqual(finds)
})
