/*
 * Checks the rows and the heading shown for a transfer that was sent back, going through `fixRows`
 * so that the choice of guide and `fixHelp` are tested along with it. Small builders make a
 * neutral correction and a port with just the fields that are read, and each test overrides what
 * it is about. The clock is passed in where days are counted, so the results don't depend on
 * today.
 */
import { expect, test } from 'vitest'

import type { PortCorrection, PortRecord } from '#shared/lines/porting.ts'

import { daysLeft, fixHead, fixRows } from './fixRows.ts'

/**
 * The defaults name no step and no action, so a test sees the effect of just what it passes in
 * `more`.
 */
const correction = (code: string, more: Partial<PortCorrection> = {}): PortCorrection => ({
  code,
  title: 'The carrier’s title.',
  fix: 'The service’s advice.',
  step: null,
  carrier_action: false,
  no_action: false,
  detail: null,
  ...more,
})

/** Only what the rows read. */
const port = (more: Partial<Record<keyof PortRecord, unknown>>) =>
  ({
    phone_number: '+15125550134',
    source: null,
    source_variant: null,
    exception_at: '2026-10-26T15:00:00Z',
    details: { pin_saved_at: '2026-10-20T15:00:00Z' },
    loa: null,
    corrections: [],
    changes_since_exception: [],
    ...more,
  }) as unknown as PortRecord

const PIN = 'PASSCODE_PIN_INVALID'

// `gives` lists only the keys that matter to a case, since `toMatchObject` ignores the rest. A key
// given as null, such as `goTo`, is still checked.
test.each([
  {
    why: 'a mobile PIN that ran out',
    source: 'att',
    given: correction(PIN),
    gives: {
      how: 'AT&T PINs last 4 days, and yours was made on Oct 20. Get a new one: Profile › Settings › Transfer phone number › Request new PIN, or dial *PORT from the phone.',
      item: { shots: ['att-1-transfer-pin'] },
      inline: { field: 'pin', label: 'New transfer PIN', placeholder: '6 digits' },
      goTo: null,
      reason: 'Acme replied Oct 26',
    },
  },
  {
    why: 'a landline’s PIN, for which no code can be dialled',
    source: 'att',
    variant: 'landline',
    given: correction(PIN),
    gives: { how: 'The service’s advice.', inline: { field: 'pin', label: 'PIN', placeholder: 'PIN' } },
  },
  {
    why: 'no company was ever chosen',
    source: null,
    given: correction(PIN),
    gives: { how: 'The service’s advice.', item: null, inline: { label: 'PIN' } },
  },
  {
    why: 'the name on a Google Workspace account isn’t its location',
    source: 'google_voice',
    variant: 'workspace',
    given: correction('ENTITY_NAME_MISMATCH'),
    gives: {
      how: 'Ask Acme for the name on the account (they may call it the customer service record), then change it in Address and signer. You’ll sign the letter again.',
      goTo: { step: 'address', label: 'Change the name' },
    },
  },
  {
    why: 'an unknown code that names a step',
    source: 'att',
    given: correction('SOMETHING_NEW', { step: 'bill' }),
    gives: { how: 'The service’s advice.', goTo: { step: 'bill', label: 'Upload new proof' } },
  },
  {
    why: 'an unknown code that needs a call',
    source: 'att',
    given: correction('SOMETHING_NEW', { carrier_action: true }),
    gives: { goTo: null, reason: 'Needs a call to Acme' },
  },
])('$why', ({ source, variant = null, given, gives }) => {
  // The label "Acme" differs from every source on purpose: texts with "Acme" come from the
  // `carrier` argument, while "AT&T PINs last 4 days" can only come from the guide chosen by
  // `source`.
  const rows = fixRows(port({ source, source_variant: variant, corrections: [given] }), 'Acme')
  expect(rows).toHaveLength(1)
  expect(rows[0]?.help).toMatchObject(gives)
})

test('a stale letter is signed again once, and corrections without an action get no row', () => {
  const codes = (corrections: PortCorrection[], stale: boolean) =>
    fixRows(port({ corrections, loa: { stale } }), 'Acme').map((row) => row.correction.code)
  // The step matters here: `fixRows` looks for `step: 'loa'`, not for the code, when it decides
  // whether the stale letter needs a row of its own.
  const letter = correction('INVALID_OR_MISSING_LOA', { step: 'loa' })
  // The PIN correction names no step, so the stale letter is added after it. In the next line the
  // carrier already asks for a new letter, and a second row would repeat that.
  expect(codes([correction(PIN)], true)).toEqual([PIN, 'LOA_STALE'])
  expect(codes([letter], true)).toEqual(['INVALID_OR_MISSING_LOA'])
  expect(codes([correction(PIN, { no_action: true })], false)).toEqual([])
})

test('a correction that the practice has made no longer waits for it', () => {
  const corrections = [correction(PIN), correction('LOCATION_MISMATCH'), correction('ENTITY_NAME_MISMATCH')]
  const rows = fixRows(port({ corrections, changes_since_exception: ['pin', 'service_address'] }), 'Acme')
  // The first row matches through its inline field `pin`, the second through `service_address` in
  // its `goTo`. The third waits for `entity_name`, which isn't among the changes.
  expect(rows.map(({ changed }) => changed)).toEqual([true, true, false])
})

test('the heading counts what to fix and the days left', () => {
  const back = Date.parse('2026-10-26T15:00:00Z')
  // Moves the clock a number of hours past the moment the request came back; 3,600,000 is the
  // milliseconds in an hour.
  const days = (hours: number) => daysLeft('2026-10-26T15:00:00Z', back + hours * 3_600_000)
  // After 13 days and 1 hour, just under one day of the 14 is left, which rounds up to 1. After 15
  // days the result would be −1 and is held at 0. A date that can't be read gives null, not 0.
  expect([days(0), days(13 * 24 + 1), days(15 * 24), daysLeft('soon')]).toEqual([14, 1, 0, null])

  const rows = fixRows(port({ corrections: [correction(PIN), correction('LOCATION_MISMATCH')] }), 'AT&T')
  // Slicing the same two rows gives each count, including none, where the intro drops both the
  // request to fix and the deadline.
  const intro = (count: number, left: number | null) =>
    fixHead(rows.slice(0, count), { carrier: 'AT&T', fax: false, days: left }).intro
  expect(intro(2, 12)).toBe(
    'Fix the two things below and send it again. You have 12 days, then the request closes. Your number still works at AT&T.',
  )
  expect(intro(1, null)).toBe('Fix the thing below and send it again. Your number still works at AT&T.')
  expect(intro(0, 12)).toBe('Your number still works at AT&T.')
})
