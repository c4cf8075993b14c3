/*
 * Checks the functions that turn a stored routing rule into what the dialog edits, refuse what
 * would leave callers without an answer, and turn the edited state back into a rule. The cases
 * build a state with routingOf, replace some of its fields, and hand it to refusalOf or ruleOf. A
 * last table checks when a line's AI stays silent. Time is passed in, so no result hangs on the
 * clock.
 */
import { expect, test } from 'vitest'

import { aiSilence } from '#shared/practice/receptionist.ts'

import { newSlot, newTemporaryForward, refusalOf, routingOf, ruleOf, type Routing } from './routingRule.ts'

const NOW = Date.parse('2026-03-04T12:00:00Z')
const TO = '+15552234567'
/**
 * Runs from NOW to 2026-03-06T12:00Z, so at NOW it counts as active and its empty number gets
 * checked.
 */
const away = newTemporaryForward(NOW)

// Each `of` is laid over the state of a line without a rule, which rings and has no slots. That is
// why the half number in the second row passes: only forwarding looks at it. Slot times compare as
// text, so '08:00' comes before the '09:00' start and '24:00' after it. An empty `ends_at` parses
// to NaN and counts as expired, which skips the checks of the number and of the order.
test.each<{ why: string; of: Partial<Routing>; refused: RegExp | null }>([
  { why: 'a forward to half a number', of: { default_mode: 'forward', default_forward_to: '555223' }, refused: /full/ },
  { why: 'a number that a ringing line keeps', of: { default_forward_to: '555223' }, refused: null },
  {
    why: 'a time slot overnight',
    of: { schedule: [{ ...newSlot(), end_time: '08:00' }] },
    refused: /before it starts/,
  },
  { why: 'a time slot until midnight', of: { schedule: [{ ...newSlot(), end_time: '24:00' }] }, refused: null },
  { why: 'a time slot that forwards nowhere', of: { schedule: [{ ...newSlot(), mode: 'forward' }] }, refused: /full/ },
  { why: 'a temporary forward to nobody', of: { temporary_forward: away }, refused: /full/ },
  { why: 'one that is over', of: { temporary_forward: { ...away, ends_at: '' } }, refused: null },
  {
    why: 'one that ends before it starts',
    of: { temporary_forward: { ...away, forward_to: TO, starts_at: '2027-01-01T00:00:00Z' } },
    refused: /before it starts/,
  },
])('saving $why', ({ of, refused }) => {
  const refusal = refusalOf({ ...routingOf(null), ...of }, NOW)
  // Null becomes 'saved', and the anchored pattern then fails on any refusal text, so one matcher
  // serves both outcomes.
  expect(refusal ?? 'saved').toMatch(refused ?? /^saved$/)
})

test('a line without a rule rings everywhere, and a rule that says nothing takes voicemail', () => {
  expect([null, {}, { default_mode: 'ai' }].map(routingOf)).toMatchObject([
    { default_mode: 'ring', ring_targets: 'both' },
    { default_mode: 'voicemail', ring_targets: 'mobile' },
    { default_mode: 'ai' },
  ])
})

test('typed numbers are stored whole, and a line without a phone rings the computer, and later its phone', () => {
  const typed = { ...newSlot(), mode: 'forward' as const, forward_to: '1 (555) 223-4567' }
  // The empty `default_forward_to` must be missing from the result, not stored as an empty text.
  const routing = { ...routingOf({ default_mode: 'ring', ring_targets: 'mobile' }), schedule: [typed] }
  expect(ruleOf(routing, false)).toEqual({
    default_mode: 'ring',
    ring_targets: 'both',
    schedule: [{ ...typed, forward_to: TO }],
    temporary_forward: null,
  })
  // Null means that it isn't known whether a phone is linked. Only a plain false widens the
  // targets to 'both'.
  expect(ruleOf(routing, null).ring_targets).toBe('mobile')
})

test('a line on practice hours stays on them, unless its mode is chosen anew', () => {
  const stored = {
    hours: 'practice',
    default_mode: 'ring',
    open_mode: 'ring',
    closed_mode: 'forward',
    closed_forward_to: TO,
  }
  const routing = routingOf(stored)
  // `open_mode` and the closed fields have no place in the dialog's state. They survive because
  // ruleOf spreads `practice_hours` first and lays the edited fields over it.
  expect(ruleOf({ ...routing, ring_targets: 'both' }, null)).toMatchObject({ ...stored, ring_targets: 'both' })
  expect(ruleOf({ ...routing, default_mode: 'ai', practice_hours: null }, null)).not.toHaveProperty('hours')
})

// The third record has no `enabled` at all and still answers: only an explicit false counts as
// off.
test.each([
  { why: 'a line without one', record: null, silence: 'missing' },
  { why: 'one that was saved without being turned on', record: { enabled: false, knowledge_base: {} }, silence: 'off' },
  { why: 'one that only knows the practice', record: { knowledge_base: { practice_name: 'Willow' } }, silence: null },
])('whether the AI answers: $why', ({ record, silence }) => expect(aiSilence(record)).toBe(silence))
