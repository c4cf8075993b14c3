/*
 * Pins down how a line's record turns into 911 wording, how a retry treats the line's address and
 * how address text is tidied and checked. The state tests go through tables of records against a
 * fixed time, so that the limits are exact and don't depend on the clock.
 */
import { expect, test } from 'vitest'

import type { ServerLine } from '#shared/lines/lines.ts'

import { EMPTY_FORM, isCompleteAddress, normalCase } from './addressForm.ts'
import { e911AddressWords, e911Rows, e911State } from './e911State.ts'
import { saveE911Address } from './saveE911Address.ts'

/**
 * Passed in as `now`; ages from `ago` are counted back from it.
 */
const NOW = Date.parse('2026-03-04T18:00:00Z')
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()
/**
 * The phone number is empty, so a line with a blank name has nothing left to be called by and
 * reads 'a line'.
 */
const line = (fields: object): ServerLine => ({ id: 'l1', display_name: 'Main', telnyx_number: '', ...fields })
const VIA = { line_id: 'l2', number: '+15125550100', display_name: ' Front desk ' }

// A missing status gives no state, while null means unconfirmed. Thirty minutes is still within
// the wait and 31 is over it; an unreadable time never counts as over. The name `$& Co` must
// appear literally in the reminder, and a released line has a state but no reminder.
test.each<[fields: object, label: string | undefined, canRetry: boolean | undefined, reminder: string | undefined]>([
  [{}, undefined, undefined, undefined],
  [{ emergency_status: null }, 'Not confirmed', true, '911 isn’t confirmed on Main'],
  [{ emergency_status: 'ACTIVE' }, 'Active', false, undefined],
  [{ emergency_status: 'pending', emergency_updated_at: ago(30) }, 'Turning on', false, undefined],
  [{ emergency_status: 'pending', emergency_updated_at: ago(31) }, 'Turning on', true, '911 is turning on for Main'],
  [{ emergency_status: 'pending', emergency_updated_at: 'soon' }, 'Turning on', false, undefined],
  [{ emergency_status: 'disabled', display_name: '$& Co' }, 'Off', true, '911 is off for $& Co'],
  [{ emergency_status: 'disabled', status: 'released' }, 'Off', true, undefined],
  [{ emergency_status: 'rejected', display_name: ' ' }, 'Not working', true, '911 isn’t working on a line'],
  [{ emergency_status: 'via_local_line', emergency_via: VIA }, 'Uses (512) 555-0100 (Front desk)', false, undefined],
  [{ emergency_status: 'via_local_line' }, 'No local number', false, 'Emergency calls from Main have no local number'],
])('a line with %j reads %s', (fields, label, canRetry, reminder) => {
  // The title is undefined when `e911Rows` returns no row, which is how the table says that no
  // reminder is due.
  const state = e911State(line(fields), NOW)
  expect([state?.label, state?.canRetry, e911Rows([line(fields)], NOW)[0]?.title]).toEqual([label, canRetry, reminder])
})

const LIST = { addresses: [{ id: 'a', text: '1 Elm St' }], default_id: 'a', suggested: null, acknowledged: true }

// Undefined is a list still loading, null is one that isn't there. An own address missing from the
// list is still called the line's own and doesn't fall back to the default.
test.each([
  [null, undefined, 'Loading…'],
  [null, null, 'Not set'],
  [null, LIST, 'Practice default · 1 Elm St'],
  ['a', LIST, '1 Elm St'],
  ['gone', LIST, 'This line’s own address'],
])('own address %s with the list %j reads "%s"', (emergency_address_id, list, words) =>
  expect(e911AddressWords(line({ emergency_address_id }), list)).toBe(words),
)

// The fake answers 'pending' only when it gets an id. Had the retry sent null, the status would be
// null and the test would fail. The rejected read must not turn a successful change into an error.
test('a retry keeps the line’s own address and succeeds although the read afterwards fails', async () => {
  const operations = {
    setLineEmergency: async (_line: string, id: string | null) => ({ emergency_status: id && 'pending' }),
    all: () => Promise.reject(new Error('offline')),
  }
  const retried = await saveE911Address(line({ emergency_address_id: 'a', emergency_status: 'disabled' }), operations)
  expect(retried).toMatchObject({ emergency_address_id: 'a', emergency_status: 'pending' })
})

// The first text has small letters and stays untouched. The last keeps its double space, since
// only the words are replaced.
test.each([
  ['123 mcDonald St', '123 mcDonald St'],
  ['100 N 1ST AVE', '100 N 1st Ave'],
  ['P.O. BOX 12B', 'P.O. Box 12B'],
  ['O’NEIL  LAKE-VIEW ST. (REAR)', 'O’Neil  Lake-View St. (Rear)'],
])('normalCase turns "%s" into "%s"', (given, normal) => expect(normalCase(given)).toBe(normal))

// Spaces around the code are forgiven, but a half-typed extension is not.
test('a form is complete only with a whole ZIP code', () => {
  const form = { ...EMPTY_FORM, street_address: '1 Elm St', locality: 'Salem', administrative_area: 'OR' }
  const zips = [' 12345 ', '12345-6789', '12345-678', '1234']
  expect(zips.map((postal_code) => isCompleteAddress({ ...form, postal_code }))).toEqual([true, true, false, false])
})
