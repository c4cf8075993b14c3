/*
 * Exercises the path of a practice's business record: reading the service's answer, filling the
 * form, finding its errors and working out what a save sends. The two tables vary one filed record
 * row by row, and the last test covers the reading.
 */
import { expect, test } from 'vitest'

import {
  businessDetailsErrors,
  businessDetailsOf,
  businessFormOf,
  changedBusinessInfo,
  type BusinessDetails,
} from './businessDetails.ts'

/**
 * Holds only the EIN's last four digits, which count as an EIN on file. The state is spelled out,
 * so the form passes only because "Texas" becomes "TX".
 */
const FILED: BusinessDetails = {
  legal_name: 'Willow Counseling PLLC',
  entity_type: 'pllc',
  ein_last4: '6789',
  street: '1 Main St',
  city: 'Austin',
  state: 'Texas',
  postal_code: '78704-1234',
}

// A row's `loaded` replaces the filed record instead of merging with it.
test.each([
  { why: 'blanks are no change', edited: { legal_name: '  Willow Counseling PLLC ' }, sends: {} },
  { why: 'letter case is', edited: { city: 'AUSTIN' }, sends: { city: 'AUSTIN' } },
  { why: 'an emptied field is sent', edited: { street: ' ' }, sends: { street: '' } },
  { why: 'an empty field never erases the EIN on file', edited: { ein: '' }, sends: {} },
  { why: 'a missing country is the US', edited: { country: 'US' }, sends: {} },
  {
    why: 'null clears a name',
    loaded: { display_name: 'Willow' },
    edited: { display_name: null },
    sends: { display_name: null },
  },
  { why: 'null where there is no name', edited: { display_name: null }, sends: {} },
  {
    why: 'registration fixes who the business is, not what clients see',
    edited: { legal_name: 'Oak', display_name: 'Oak' },
    brandRegistered: true,
    sends: { display_name: 'Oak' },
  },
])('changedBusinessInfo: $why', ({ loaded, edited, brandRegistered = false, sends }) =>
  expect(changedBusinessInfo(loaded ?? FILED, edited, { brandRegistered })).toEqual(sends),
)

// "Texsa" is longer than two letters and matches no state, so the form holds an empty state, which
// fails.
test.each([
  { why: 'a filed EIN needn’t be typed again', change: {}, says: {} },
  { why: 'three digits file nothing', change: { ein_last4: '678' }, says: { ein: 'Enter the 9-digit EIN' } },
  { why: 'eight digits', change: { ein: '12-345678' }, says: { ein: 'Enter the 9-digit EIN' } },
  { why: 'a short ZIP', change: { postal_code: '78701-12' }, says: { postal_code: 'ZIP code, e.g. 78701' } },
  { why: 'no state’s name', change: { state: 'Texsa' }, says: { state: 'Two-letter state, e.g. TX' } },
  {
    why: 'a website without a dot',
    change: { website: 'https://willow/a.b' },
    says: { website: expect.stringMatching(/^Your/) },
  },
])('businessDetailsErrors: $why', ({ change, says }) => {
  // The filed record has no website, which would add an error to each row. `change` comes last to
  // override it.
  const form = businessFormOf({ ...FILED, website: 'https://willow.example/team', ...change })
  expect(businessDetailsErrors(form, { requireWebsite: true })).toEqual(says)
})

test('a refused read never passes for a practice without details', () => {
  expect(() => businessDetailsOf({ error: { code: 'ADMIN_REQUIRED' } })).toThrow('business_info_failed')
  // Only the boolean true counts as registered, and a text field that isn't a string is dropped.
  expect(businessDetailsOf({ brand_registered: 'true', city: 7 })).toEqual({
    brand_registered: false,
    display_name: null,
  })
})
