/*
 * Checks the rules for who goes on a new line and for what a business identity lacks or sends. The
 * two tables name each test by its "why". An identity row runs through identityFrom first, and the
 * result goes to both isIdentityComplete and identityChanges, so the two are checked against the
 * same merged values. The EIN format has a test of its own.
 */
import { expect, test } from 'vitest'

import type { BusinessDetails } from '#shared/practice/businessDetails.ts'

import {
  formatEin,
  identityChanges,
  identityFrom,
  isIdentityComplete,
  type BusinessIdentity,
} from './businessIdentity.ts'
import { membersOf, NOBODY } from './numberRules.ts'

// The order within assignedMembers counts, as toEqual compares arrays by position: the owner, then
// the others, then the signed-in person. In these rows that person is dana, unless a row has its
// own "me".
test.each([
  {
    why: 'the owner who also adds themself is on the line once',
    people: { owner: 'dana', others: [], addSelf: true },
    gives: { assignedMembers: [{ userId: 'dana', role: 'owner' }], addSelf: false },
  },
  {
    why: 'someone who only adds themself goes by user id',
    people: { ...NOBODY, others: ['sam'], addSelf: true },
    gives: {
      assignedMembers: [
        { userId: 'sam', role: 'member' },
        { userId: 'dana', role: 'admin' },
      ],
      addSelf: false,
    },
  },
  {
    why: 'while the user id is unknown the main process adds them',
    people: { ...NOBODY, addSelf: true },
    me: undefined,
    gives: { assignedMembers: [], addSelf: true },
  },
  {
    why: 'a member who became the owner is sent as the owner',
    people: { owner: 'sam', others: ['kim', 'sam'], addSelf: false },
    gives: {
      assignedMembers: [
        { userId: 'sam', role: 'owner' },
        { userId: 'kim', role: 'member' },
      ],
      addSelf: false,
    },
  },
])('membersOf: $why', ({ people, gives, ...given }) => {
  // Asks whether the key is there, not whether it has a value. A default in the destructuring
  // would turn the row with an undefined "me" back into dana, and the case of an unknown user id
  // would go untested.
  expect(membersOf(people, 'me' in given ? given.me : 'dana')).toEqual(gives)
})

/**
 * Has the last four digits but no ein, so the merged ein is empty. Rows built on it are complete
 * only because an EIN on file counts.
 */
const STORED = {
  legal_name: 'Willow Counseling PLLC',
  entity_type: 'pllc',
  ein_last4: '4821',
  website: 'willow.example',
}

test.each<{
  why: string
  typed?: Partial<BusinessIdentity>
  stored?: BusinessDetails
  complete: boolean
  /**
   * Independent of complete: the row with eight digits isn't complete, and its "12-345678" is
   * still among the changes.
   */
  sends: Partial<BusinessDetails>
}>([
  { why: 'what is on file is neither asked for nor sent again', stored: STORED, complete: true, sends: {} },
  {
    why: 'an emptied field erases nothing',
    typed: { ein: '', website: '' },
    stored: STORED,
    complete: true,
    sends: {},
  },
  {
    why: 'what was typed before the record arrived stays',
    typed: { legal_name: 'Willow Group LLC', entity_type: 'llc' },
    stored: STORED,
    complete: true,
    sends: { legal_name: 'Willow Group LLC', entity_type: 'llc' },
  },
  {
    why: 'a new practice starts with its own name and lacks the rest',
    complete: false,
    sends: { legal_name: 'Willow' },
  },
  {
    why: 'eight digits are no EIN',
    typed: { entity_type: 'llc', ein: '12-345678' },
    complete: false,
    sends: { legal_name: 'Willow', entity_type: 'llc', ein: '12-345678' },
  },
  {
    why: 'a registered business can’t be changed',
    typed: { legal_name: 'W' },
    stored: { ...STORED, brand_registered: true },
    complete: true,
    sends: {},
  },
  {
    why: 'a type that isn’t offered has to be chosen anew',
    stored: { ...STORED, entity_type: 'sole_proprietor' },
    complete: false,
    sends: {},
  },
])('business identity: $why', ({ typed = {}, stored = {}, complete, sends }) => {
  // A row without stored gets an empty record, not undefined, since identityChanges needs one to
  // compare with. The practice's name then fills the legal name and counts as a change, which is
  // why "Willow" is sent.
  const identity = identityFrom(typed, stored, 'Willow')
  expect(isIdentityComplete(identity, stored)).toBe(complete)
  expect(identityChanges(identity, stored)).toEqual(sends)
})

// The last input has ten digits. Letters and spaces go, the tenth digit is cut off, and the dash
// lands after the second. A single digit gets no dash.
test('formatEin keeps the digits that are typed or pasted', () => {
  expect(['1', '123', '12-3456789', 'EIN 12 3456789 0'].map(formatEin)).toEqual([
    '1',
    '12-3',
    '12-3456789',
    '12-3456789',
  ])
})
