/*
 * Pins down how a transfer request is turned into a step to reopen, a sentence, a list row and a
 * place in the lists. The requests come from `testPort` with a few fields overridden, and
 * `correction` and `sentBack` build those that the carrier returned. Expected texts are written
 * out in full, so a change of wording in `portStages.ts` shows up here.
 */
import { expect, test } from 'vitest'

import { testPort } from '#shared/account/testPort.ts'
import type { PortCorrection, PortRecord } from '#shared/lines/porting.ts'

import {
  carrierLabel,
  hasOpenTransfer,
  openTransfers,
  resumeStep,
  stageSentence,
  stepsNeedingFix,
  transferRow,
  visibleTransfers,
} from './portStages.ts'

const correction = (fields: Partial<PortCorrection>): PortCorrection => ({
  code: 'X',
  title: 'The PIN doesn’t match.',
  fix: '',
  step: null,
  carrier_action: false,
  no_action: false,
  detail: null,
  ...fields,
})
const sentBack = (...corrections: PortCorrection[]) => testPort({ stage: 'needs_corrections', corrections })

// Missing fields follow the wizard's order, so an expired letter comes before a missing bill.
// Corrections follow their own order instead: the one without a step is skipped and `bill` wins,
// even though it has `no_action`. The unknown step `later` ends at `review`, and the missing `pin`
// isn't looked at.
test.each<[string, PortRecord]>([
  ['account', testPort({ missing: ['bill', 'service_address', 'btn'] })],
  ['address', testPort({ missing: ['loa', 'auth_person_name'] })],
  ['loa', testPort({ missing: ['bill', 'loa_expired'] })],
  ['bill', testPort({ missing: ['bill'] })],
  ['review', testPort()],
  ['bill', sentBack(correction({}), correction({ step: 'bill', no_action: true }), correction({ step: 'address' }))],
  ['review', { ...sentBack(correction({ step: 'later' })), missing: ['pin'] }],
])('a request reopens at its first open step: %s', (step, port) => expect(resumeStep(port)).toBe(step))

test('a letter that became void needs a fix too, once the carrier sent the request back', () => {
  const loa = { signed: true, stale: true, typed_name: null, signed_at: null, signed_by_email: null }
  const port = { ...sentBack(correction({ step: 'account' })), loa }
  expect([...stepsNeedingFix(port)]).toEqual(['account', 'loa'])
  // The same corrections and stale letter count for nothing in a draft.
  expect(stepsNeedingFix({ ...port, stage: 'draft' }).size).toBe(0)
})

test.each([
  {
    why: 'nothing to fix offers no fix',
    port: sentBack(correction({ no_action: true })),
    text: 'Needs a fix · Verizon needs a correction',
    action: 'Track',
  },
  {
    why: 'a correction reads as part of the sentence',
    port: sentBack(correction({ title: 'The PIN or Passcode is wrong.' })),
    text: 'Needs a fix · Verizon says the PIN or Passcode is wrong',
    action: 'Fix it',
  },
  {
    why: 'a move date is the same day in every time zone',
    port: testPort({ stage: 'date_set', foc_date: '2026-11-03T00:00:00Z' }),
    text: 'Moving from Verizon · expected Nov 3 · calls still ring at Verizon until then',
    action: 'Track',
  },
])('transferRow: $why', ({ port, text, action }) => expect(transferRow(port)).toMatchObject({ text, action }))

test('the sentence counts only what the practice can correct', () => {
  // `String` only fills the date formatter's place; this stage never calls it.
  const sentence = (port: PortRecord) => stageSentence(port, String)
  const team = correction({ no_action: true })
  expect(sentence(sentBack(team))).toContain('Nothing to do yet')
  expect(sentence(sentBack(team, correction({})))).toContain('Verizon needs one correction.')
  expect(sentence(sentBack(correction({}), correction({})))).toContain('Verizon needs 2 corrections.')
})

// A known pattern wins over the raw name. Otherwise the state suffix goes and each word gets one
// capital, which turns LLC into Llc.
test.each([
  ['SOUTHWESTERN BELL TELEPHONE CO - TX', 'AT&T'],
  ['ONVOY SPECTRE, LLC - OR', 'Onvoy Spectre, Llc'],
  [null, 'your carrier'],
])('carrierLabel of %s is %s', (carrier_name_detected, label) =>
  expect(carrierLabel({ carrier_name: null, carrier_name_detected })).toBe(label),
)

test('which requests count as open, and which are still listed', () => {
  // Two weeks before this is March 6, so March 7 is still listed and March 5 isn't. An empty date
  // can't be compared and hides a finished request, while a draft stays however old it is.
  const now = Date.parse('2026-03-20T00:00:00Z')
  const draft = testPort({ updated_at: '2025-01-01T00:00:00Z' })
  const finishing = testPort({ stage: 'finishing', line_id: 'l1' })
  const recent = testPort({ stage: 'done', updated_at: '2026-03-07T00:00:00Z' })
  const old = testPort({ stage: 'done', updated_at: '2026-03-05T00:00:00Z' })
  expect(visibleTransfers([draft, recent, old, { ...old, updated_at: '' }], now)).toEqual([draft, recent])
  expect(openTransfers([draft, finishing, recent])).toEqual([draft])
  expect([hasOpenTransfer([draft, recent]), hasOpenTransfer([finishing])]).toEqual([false, true])
})
