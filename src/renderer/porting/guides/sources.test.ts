/*
 * Checks how a carrier name becomes a company, a network or nothing, and what the picker, its note
 * and the reopened step make of that. The tables hold names that fit several rules or just miss
 * one, so they guard the order of the rules and their word boundaries.
 */
import { expect, test } from 'vitest'

import { guideResumeStep } from './guideSteps.ts'
import { detectionNote, detectSource, preselect } from './sources.ts'

// Some rows are there for what they must not match. 'GOOMARK' contains “ooma” and 'NUCLECTIC'
// contains “clec”, but neither as a whole word. The Bell row also fits the local companies'
// “telephone co”, and the Google row also names Bandwidth; in both the earlier rule has to win.
test.each([
  { name: 'SOUTHWESTERN BELL TELEPHONE CO - TX', gives: 'att landline' },
  { name: 'AT&T MOBILITY', wireless: true, gives: 'att mobile' },
  { name: 'T-MOBILE USA, INC.', wireless: true, gives: 't_mobile' },
  { name: 'GOOGLE (GRAND CENTRAL) BWI - BANDWIDTH.COM', gives: 'google_voice personal' },
  { name: 'VERIZON NEW YORK INC. - NY', gives: 'verizon landline' },
  { name: 'WorldCom MCI', gives: 'verizon landline' },
  { name: 'MCIMETRO', gives: 'unknown' },
  { name: 'GOOMARK TELEPHONE COMPANY', gives: 'local_phone_company' },
  { name: 'Ooma, Inc.', gives: 'ooma' },
  { name: 'BANDWIDTH.COM CLEC, LLC - TX', gives: 'network Bandwidth' },
  { name: 'LEVEL3 COMMUNICATIONS', gives: 'network Level 3' },
  { name: 'BRIGHT VOICE CLEC, LLC - TX', gives: 'network Bright Voice Clec, Llc' },
  { name: 'NUCLECTIC', gives: 'unknown' },
  { name: '  ', gives: 'unknown' },
  { name: null, gives: 'unknown' },
])('$name is $gives', ({ name, wireless = false, gives }) => {
  const found = detectSource(name, wireless)
  // Flattens the result to words for comparison: a company gives its source and variant, a network
  // its kind and name.
  const words =
    found.kind === 'company' ? [found.source, found.variant] : [found.kind, found.kind === 'network' && found.network]
  // Drops the null variant of a company like Ooma and the `false` that an unknown result leaves in
  // second place.
  expect(words.filter(Boolean).join(' ')).toBe(gives)
})

test('the note of a network tells people to pick the company they pay', () => {
  const note = (name: string | null, fax = false) => {
    // Joins the three parts as they are read on screen, so missing spaces or commas between them
    // show up here.
    const { lead, strong, rest } = detectionNote(detectSource(name, false), { wireless: false, fax })
    return `${lead}${strong ?? ''}${rest}`
  }
  // The check isn't wireless here, which is why the kind reads “landline or VoIP”.
  expect(note('TWILIO')).toBe(
    'Our check found the network it runs on: Twilio, landline or VoIP. Apps like Google Voice run on networks like this, so pick the company you actually use.',
  )
  expect(note(null, true)).toBe('Our check couldn’t tell who it’s with. Pick the company you pay for this fax number.')
})

/**
 * A draft with nothing chosen or detected. The rows of the two tables below override just what
 * they test.
 */
const port = {
  stage: 'draft' as const,
  source: null,
  source_variant: null,
  carrier_name_detected: null,
  wireless: false,
}

test.each([
  { why: 'a saved source without its variant', port: { source: 'att', wireless: true }, gives: ['att', 'mobile'] },
  {
    why: 'a saved source over the detected one',
    port: { source: 'google_voice', source_variant: 'workspace', carrier_name_detected: 'AT&T' },
    gives: ['google_voice', 'workspace'],
  },
  { why: 'the detected company', port: { carrier_name_detected: 'QWEST' }, gives: ['local_phone_company', null] },
  { why: 'nothing for a network', port: { carrier_name_detected: 'TELNYX' }, gives: [null, null] },
])('the picker starts with $why', ({ port: given, gives }) => {
  // Compares by position, so it relies on preselect listing the source before the variant.
  expect(Object.values(preselect({ ...port, ...given }))).toEqual(gives)
})

// The first row has a finished form but no source, and goes back to the choice all the same. The
// other two keep their step, one for its source and one for its stage.
test.each([
  { why: 'a complete draft without a source', port: {}, at: 'review', gives: 'where' },
  { why: 'a draft with a source', port: { source: 'att' }, at: 'address', gives: 'address' },
  { why: 'one that was sent back', port: { stage: 'needs_corrections' as const }, at: 'account', gives: 'account' },
])('$why reopens at $gives', ({ port: given, at, gives }) => {
  expect(guideResumeStep({ ...port, ...given }, at)).toBe(gives)
})
