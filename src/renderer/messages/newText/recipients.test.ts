/*
 * Pins the rules for who ends up on a new text: which typed or pasted digits count as a phone,
 * when two entries are the same person, and who is reported as left out and why. The tests call
 * the functions directly with literal data, and most compare whole lists, so the order of a result
 * matters too.
 */
import { expect, test } from 'vitest'

import { MAX_RECIPIENTS } from '#shared/messages/bulkTexts.ts'

import { bulkCheckText, skippedNotice } from './newTextWords.ts'
import { addRecipients, parseNumberList, skippedPeople, typedPhone, unclearNames, unreadRows } from './recipients.ts'

// Seven digits without an area code give null. So do an extension and a run of twelve digits,
// although both begin with a complete US number.
test.each([
  ['(503) 555-0142', '+15035550142'],
  ['+44 20 7946 0958', '+442079460958'],
  ['9-1-1', '911'],
  ['555-0142', null],
  ['503 555 0142 x12', null],
  ['503555014212', null],
])('typing %s adds %s', (typed, phone) => expect(typedPhone(typed)).toBe(phone))

test('a pasted list gives its US numbers, never ten digits of a longer one, and what it can’t read', () => {
  // The second comma entry holds two numbers and gives both. The entries that start with +44 or
  // 011 are dropped as foreign, and the last row has eleven digits, so no ten of them are taken.
  const pasted = 'Maya\t503.555.0142, +1 (971) 555-0163 3605550184\n+44 207 946 0958; 011 44 2079460958\n50355501429'
  expect(parseNumberList(pasted)).toEqual(['+15035550142', '+19715550163', '+13605550184'])
  expect(unreadRows(pasted)).toEqual(['+44 207 946 0958; 011 44 2079460958', '50355501429'])
  // Without a line break the commas separate the rows. With one, as below, a whole line is a row,
  // so Maya's birth date does no harm beside a number that was read.
  expect(unreadRows('503 555 0142, 503 555 014')).toEqual(['503 555 014'])
  expect(unreadRows('Maya, 1980-02-12, 503 555 0142\nTom, 1980-02-12, 503 555 014')).toEqual([
    'Tom, 1980-02-12, 503 555 014',
  ])
})

test('a number is added once, a foreign one with the same last digits is someone else, and the limit holds', () => {
  // The first two are one US number in two spellings. The British one ends in the same ten digits,
  // 2079460958, yet stays separate, and "Unknown" has no digit to add.
  const added = ['(207) 946-0958', '+12079460958', '+442079460958', 'Unknown'].map((phone) => ({ phone }))
  expect(addRecipients([], added).recipients).toEqual([{ phone: '+12079460958' }, { phone: '+442079460958' }])
  const crowd = Array.from({ length: MAX_RECIPIENTS + 1 }, (_, at) => ({ phone: `+1503555${1000 + at}` }))
  expect(addRecipients([], crowd)).toEqual({ recipients: crowd.slice(0, -1), overLimit: true })
})

test('everyone left out is named once, with the service’s own reason first', () => {
  const [ana, ben, cleo, dev] = ['+15035550101', '+15035550102', '+15035550103', '+15035550104']
  // Ben is on the opted_out list, but the service skipped him as blocked, and that wins. Ana is on
  // two lists, and opted_out is tested before not_sent. Dev can be texted and 911 is never
  // reported, so neither appears.
  const server = { opted_out: [ana, ben], blocked: [cleo], not_sent: [ana], skipped: [{ to: ben, reason: 'blocked' }] }
  const skipped = skippedPeople([ana, ben, cleo, dev, '911', '+5550100'], server)
  expect(skipped.map(({ reason }) => reason)).toEqual(['opted_out', 'blocked', 'blocked', 'invalid'])
  expect(skippedNotice(5, skipped, (phone) => (phone === ana ? 'Ana' : phone))).toBe(
    'Ana asked not to be texted, 2 numbers are blocked and +5550100 isn’t a full phone number, so they won’t get this. 1 person will.',
  )
})

test('the confirmation says how many of the numbers were pasted', () => {
  const bodyOf = (people: number, pasted: number) => bulkCheckText({ people, pasted, line: 'Desk', when: null }).body
  expect([bodyOf(1, 1), bodyOf(3, 1), bodyOf(3, 3)]).toEqual([
    'They get it from Desk. The number was pasted from a list.',
    'Each person gets their own copy from Desk. 1 of them was pasted from a list.',
    'Each person gets their own copy from Desk. All of them were pasted from a list.',
  ])
})

test('a name doesn’t say which number gets the text if namesakes have it, or the client has several', () => {
  const contact = (name: string, phone: string) => ({ name, phone: `+1503555010${phone}` })
  const contacts = [
    contact('Maria Garcia', '1'),
    contact('Maria Garcia', '2'),
    contact('Rosa Diaz', '3'),
    contact('Rosa Diaz', '9'),
    contact('Ana Diaz', '4'),
  ]
  expect([...unclearNames(contacts)]).toEqual(['Maria Garcia', 'Rosa Diaz'])
})
