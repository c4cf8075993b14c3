/*
 * Pins down what searchAll returns for typed queries, mostly as the exact labels in their exact
 * order, so a change to a score or a group shows up here. One shared set of data serves most
 * tests, and each overrides just the fields it is about. The spoken summary is checked on the same
 * results.
 */
import { expect, test } from 'vitest'

import { visibleRoutes } from '#renderer/frame/shell/navRoutes.ts'

import { searchAll } from './searchAll.ts'
import { resultsAnnouncement, type Searched } from './searchResult.ts'

/**
 * Amaya Cole and Maya Chen share a number and have no path, so they get the same result id and
 * just one of them can appear. "maya" keeps Maya Chen, whose name starts with it; the full number
 * matches both equally and keeps Amaya Cole, who is first in the list.
 */
const DATA: Searched = {
  routes: visibleRoutes(true, true),
  contacts: [
    { phone: '+15035550142', name: 'Amaya Cole' },
    { phone: '+15035550142', name: 'Maya Chen' },
    { phone: '+15039885550', name: 'Noah Bergström' },
    { phone: '+15035550911', name: '911' },
  ],
  conversations: [{ id: 'l1::+15415550139', phone: '+15415550139', line: '', name: null }],
  forms: [{ id: 'a/b', name: 'Intake', live: true }],
  settings: [{ key: 'sounds', label: 'Sounds', group: 'This computer', terms: 'ringtone volume', path: '/settings' }],
  fax: null,
  newNewsletterPath: null,
  canAddLine: true,
  canMoveNumber: true,
  canSendNewsletter: false,
}
const labels = (query: string, data: Partial<Searched> = {}) =>
  searchAll(query, { ...DATA, ...data }).map(({ label }) => label)

// The rows mark limits as well as matches. "ergst" lies inside a name and scores 50, too little
// for the call and text actions. Nine digits are too few to offer a call. "text 988" still offers
// a call and no text, and Noah appears because his number contains 988.
test.each<[query: string, labels: string[]]>([
  ['call 911', ['Call 911', '911']],
  ['1 911', ['Call 911']],
  ['text 988', ['Call 988', 'Noah Bergström']],
  ['  MAYA ', ['Maya Chen', 'Call Maya Chen', 'Text Maya Chen']],
  ['message chen maya', ['Text Maya Chen', 'Call Maya Chen', 'Maya Chen']],
  ['bergstrom', ['Noah Bergström', 'Call Noah Bergström', 'Text Noah Bergström']],
  ['ergst', ['Noah Bergström']],
  ['(503) 555-0142', ['Amaya Cole', 'Call (503) 555-0142', 'Text (503) 555-0142']],
  ['text 5551234567', ['Text (555) 123-4567', 'Call (555) 123-4567']],
  ['555123456', []],
  ['442079460958', []],
  ['0139', ['(541) 555-0139']],
  ['ringtone', ['Sounds']],
  ['intake', ['Intake', 'Inbox']],
  ['port out', ['Move a number to another provider']],
  ['.*(', []],
])('"%s" finds %j', (query, found) => expect(labels(query)).toEqual(found))

// Both twins keep their own rows because their numbers differ, but the actions are offered for the
// first contact alone.
test('of two clients with one name, each result says whose number it leads to', () => {
  const twins = ['+15035550142', '+15035550143'].map((phone) => ({ phone, name: 'Maya Chen' }))
  const conversations = twins.map((twin) => ({ ...twin, id: `l1::${twin.phone}`, line: '' }))
  const found = searchAll('maya chen', { ...DATA, contacts: twins, conversations })
  expect(found.map(({ label, detail }) => `${label}: ${detail}`)).toEqual([
    'Maya Chen: (503) 555-0142',
    'Maya Chen: (503) 555-0143',
    'Maya Chen: Messages · (503) 555-0142',
    'Maya Chen: Messages · (503) 555-0143',
    'Call Maya Chen: (503) 555-0142',
    'Text Maya Chen: (503) 555-0142',
  ])
})

// The plus sign decides: the same digits without it find nothing in the table above.
test('a number abroad keeps its country code', () => {
  expect(searchAll('+44 20 7946 0958', DATA)[0]).toMatchObject({ kind: 'call', phone: '+442079460958' })
})

test('an empty query lists the actions that the person may take, then every page', () => {
  const pages = DATA.routes.map(({ label }) => label)
  expect(labels(' ')).toEqual(['Start a call', 'Add a line', ...pages])
  const member = { canAddLine: false, canMoveNumber: false }
  expect(labels('', member)).toEqual(['Start a call', ...pages])
  // Without the right, an action can't be found by its name or by its keywords either.
  expect([...labels('add a line', member), ...labels('port out', member)]).toEqual([])
})

test('the best five of many contacts are kept, wherever they stand in the list', () => {
  // The exact name stands last and scores 95, the other nine score 65. It takes the first of five
  // places, and the rest go in list order.
  const names = [...Array.from({ length: 9 }, (_, index) => `Zed Quill ${index}`), 'Quill']
  const contacts = names.map((name, index) => ({ name, phone: `+1503555010${index}` }))
  expect(labels('quill', { contacts })).toEqual(['Quill', ...names.slice(0, 4), 'Call Quill', 'Text Quill'])
})

test('a query about faxes brings their links and two offices; of matching faxes only the newest five', () => {
  const fax: Searched['fax'] = {
    newCount: 2,
    contacts: ['North', 'South', 'West'].map((name) => ({ id: name, name, faxNumber: '+15035550100', kind: 'Lab' })),
    number: { name: 'Fax line', phone: '+15035550101' },
    canSend: true,
    openSendFax: () => {},
    faxes: Array.from({ length: 8 }, (_, id) => ({
      id: `${id}`,
      title: `Dr. Yu ${id}`,
      label: '',
      when: '',
      path: '',
    })),
  }
  // None of the three offices matches "referral", so North and South are the two samples and West
  // is left out.
  expect(labels('referral', { fax })).toEqual(['Fax contacts', 'Fax number', 'Faxes', 'Send a fax…', 'North', 'South'])
  expect(labels('yu dr', { fax })).toEqual([0, 1, 2, 3, 4].map((id) => `Dr. Yu ${id}`))
})

// The 22 are two actions and the 20 visible pages, so the number changes with the routes.
test.each([
  ['Ringtone ', '1 result for Ringtone. First: Sounds, Settings.'],
  ['', '22 results. First: Start a call, Actions.'],
  ['zzz', 'No matches for zzz. Try a name, a number or a page.'],
])('the results for "%s" are announced', (query, words) =>
  expect(resultsAnnouncement(query, searchAll(query, DATA))).toBe(words),
)
