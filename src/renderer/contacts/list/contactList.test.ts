/*
 * Pins down the rules of the contact list: order and letters, filtering, duplicates and the words
 * in a row. The tests call the plain functions with made-up contacts and render nothing. Several
 * cases lean on the defaults of testContact, such as its phone number.
 */
import { expect, test } from 'vitest'

import { TEST_PHONE, testContact } from '#renderer/contacts/testContacts.ts'
import { withChanges } from '#renderer/data/clients/directory.ts'
import { testConversation } from '#renderer/messages/testTexts.ts'

import { contactFilter, NO_FILTER, possibleDuplicates } from './contactRules.ts'
import { latestByPhone, listSubtitle, listWhen } from './listWords.ts'

/**
 * The first name doubles as the id, so two contacts made with the same name are copies of one
 * person, and `rev` tells which is newer.
 */
const named = (first_name: string, rev = 1) => testContact({ person_id: first_name, first_name, last_name: '', rev })

test('the list stays A to Z with numbers last, and an older copy never replaces a newer one', () => {
  const first = withChanges([], [named('zoe'), named(''), named('Élodie', 5), named('Ed'), named('Øystein')])
  // Élodie's copy with rev 4 loses to the one with rev 5, Ana is added and Ed is removed.
  const next = withChanges(first, [{ ...named('Élodie', 4), first_name: 'Old' }, named('Ana')], ['Ed'])
  expect(next.map(({ letter, name }) => `${letter} ${name}`)).toEqual([
    'A Ana',
    'E Élodie',
    'Z zoe',
    '# (503) 555-0142',
    '# Øystein',
  ])
})

// A search finds "Weekly" by its part "week", but a chosen tag has to match as a whole, whatever
// its case. Two digits are too few to find a number.
test.each([
  { filter: { query: ' CHEN' }, passes: true },
  { filter: { query: '(503) 55' }, passes: true },
  { filter: { query: '50' }, passes: false },
  { filter: { query: 'week' }, passes: true },
  { filter: { tags: ['weekly'] }, passes: true },
  { filter: { tags: ['week'] }, passes: false },
  { filter: { query: 'maya', tab: 'new' as const }, passes: false },
])('the filter $filter passes: $passes', ({ filter, passes }) => {
  expect(contactFilter({ ...NO_FILTER, ...filter })(testContact({ tags: ['Weekly'] }))).toBe(passes)
})

test('a duplicate shares a whole number or an address', () => {
  const maya = testContact({ emails: ['maya@example.com'] })
  // The first shares the default phone, the second only the address. The third ends in the same
  // ten digits but has another country code, so it doesn't count.
  const others = [
    testContact({ person_id: 'phone' }),
    testContact({ person_id: 'email', phones: [], emails: maya.emails }),
    testContact({ person_id: 'abroad', phones: ['+445035550142'] }),
  ]
  expect(possibleDuplicates(maya, [maya, ...others]).map(({ person_id }) => person_id)).toEqual(['phone', 'email'])
})

test('a row tells the latest activity, and an open crisis before all', () => {
  const at = new Date(2026, 2, 10, 9, 5).getTime()
  const latest = latestByPhone({
    latestCalls: [{ phone: TEST_PHONE, at, kind: 'missed', line_id: 'front' }],
    // A text that waits for its time, or was refused, is nothing that was said.
    convs: [testConversation({ contact_phone: TEST_PHONE, last_message_at: at + 5, said_at: null })],
  })
  const subtitle = (fields = {}, crisisAt?: number) =>
    listSubtitle(testContact(fields), latest, () => 'Front desk line', crisisAt).text
  expect(subtitle({ status: 'new' })).toBe('Not contacted · Missed call · Front desk line')
  expect(subtitle({}, at)).toBe('Crisis flag · 9:05 am')
  expect(subtitle({ phones: [], source: { kind: 'webchat' } })).toBe('Added from website chat')
  // Six days later the weekday is still clear, after seven the date takes over, and in another
  // year the year is added.
  const later = [at, new Date(2026, 2, 16), new Date(2026, 2, 17), new Date(2027, 0, 1)]
  expect(later.map((now) => listWhen(at, +now))).toEqual(['9:05', 'Tue', 'Mar 10', 'Mar 10, 2026'])
})
