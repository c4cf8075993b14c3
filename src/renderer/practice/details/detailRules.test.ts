/*
 * Pins down the rules for form links and mailing addresses with worked cases; none of them needs a
 * rendered page or the service.
 */
import { expect, test } from 'vitest'

import { formLinkProblem, formLinkStep, normalizeFormLink } from './formLink.ts'
import { mailingAddressProblems, sameAddress } from './mailingAddressRules.ts'

test('a form link is tidied while it is typed, and checked without the dash at its end', () => {
  // “My Practice!” keeps the dash made from its “!”, the two leading dashes of the second collapse
  // to one that is then removed, and “ééé” becomes a single dash, which leaves nothing.
  expect(['My Practice!', '--a  b', 'é'.repeat(3)].map(normalizeFormLink)).toEqual(['my-practice-', 'a-b', ''])
  expect(['ab', 'api-', 'a-b'].map(formLinkProblem)).toEqual([
    'At least 3 letters or numbers.',
    'That link is reserved. Try another.',
    null,
  ])
  // The current link is “willow”, so “willow-” counts as the same once its dash is dropped. “oak”
  // is just long enough, and only `confirming` decides between its two steps.
  const step = (typed: string, confirming = true) => formLinkStep('willow', typed, confirming)
  expect([step(''), step('willow-'), step('w'), step('oak', false), step('oak')]).toEqual([
    'same',
    'same',
    'invalid',
    'edit',
    'confirm',
  ])
})

const ADDRESS = { line1: 'PO Box 7', line2: '', city: 'Austin', state: 'tx', postal_code: '78704' }

// Each case changes the sound address above and names the fields that must be reported, in form
// order. “St., Bldg.” passes because a space or comma follows each dot, while “spa.health” reads
// as a domain.
test.each([
  { why: 'military mail', change: { state: 'AE' }, problems: [] },
  { why: 'no state', change: { state: 'ZZ' }, problems: ['state'] },
  { why: 'an unfinished ZIP', change: { postal_code: '78704-' }, problems: ['postal_code'] },
  {
    why: 'a link in every disguise',
    change: { line1: 'see WWW.x', line2: 'a@b', city: 'spa.health' },
    problems: ['line1', 'line2', 'city'],
  },
  { why: 'an abbreviated street', change: { line1: '12 N. Main St., Bldg. C' }, problems: [] },
])('mailingAddressProblems: $why', ({ change, problems }) =>
  expect(Object.keys(mailingAddressProblems({ ...ADDRESS, ...change }))).toEqual(problems),
)

test('blanks and the case of the state change no address', () =>
  expect(sameAddress(ADDRESS, { ...ADDRESS, city: ' Austin ', state: 'TX' })).toBe(true))
